import { expect, it } from 'vitest'
import { findChoice } from './cells'

it.each([
  ['08', '08'],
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
