import { expect, test } from 'vitest'
import { toldApart } from './told-apart'

test('two people of one name have their numbers in a list, and nobody else has', () => {
  const named = [
    { id: 1, text: 'Ravi Rao' },
    { id: 1, text: 'Ravi Rao' },
    { id: 2, text: 'Ravi Khan' },
    { id: 2, text: 'Ravi Khan' },
    { id: 3, text: 'Ravi Rao' },
  ]
  expect(toldApart(named)).toEqual(['Ravi Rao [1]', 'Ravi Rao [1]', 'Ravi Khan', 'Ravi Khan', 'Ravi Rao [3]'])
})
