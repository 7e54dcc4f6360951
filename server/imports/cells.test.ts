import { expect, it } from 'vitest'
import { cellText, findChoice } from './cells'

it.each([
  ['08', '08'],
  ['8', '08'],
  ['aug', '08'],
  ['August', '08'],
  ['Augu', undefined],
])('a month is understood as %s', (text, id) => {
  const choices = [
    { id: '04', label: 'Apr' },
    { id: '08', label: 'Aug' },
  ]
  expect(findChoice(choices, text)).toBe(id)
})

it('a time alone has no day', () => {
  expect(cellText(new Date('1899-12-30T21:59:59.999Z'))).toBe('22:00')
  expect(cellText(new Date('2026-08-05T00:00:00Z'))).toBe('05-08-2026')
})
