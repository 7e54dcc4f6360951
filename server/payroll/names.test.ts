import { expect, test } from 'vitest'
import { toldApart } from './names'

test('two people of one name have their numbers in a list, and nobody else has', () => {
  const line = (employee: number, title: string): [number, { title: string }] => [employee, { title }]
  const lines = [line(1, 'Ravi Rao'), line(1, 'Ravi Rao'), line(2, 'Asha'), line(2, 'Asha'), line(3, 'Ravi Rao')]
  expect(toldApart(lines).map(({ title }) => title)).toEqual(['Ravi Rao [1]', 'Ravi Rao [1]', 'Asha', 'Asha', 'Ravi Rao [3]'])
})
