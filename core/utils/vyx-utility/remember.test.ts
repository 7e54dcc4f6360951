import { expect, it, vi } from 'vitest'
import { remember } from './remember'

it('keeps the latest texts, and few of those that weigh much', () => {
  const make = vi.fn((text: string) => text.length)
  const lengthOf = remember(10, make, (text) => text.length)
  const madeAnew = (text: string) => {
    make.mockClear()
    lengthOf(text)
    return make.mock.calls.length === 1
  }
  expect([madeAnew('short'), madeAnew('short')]).toEqual([true, false])
  for (const letter of ['x', 'y', 'z']) madeAnew(letter.repeat(10))
  expect([madeAnew('z'.repeat(10)), madeAnew('short')]).toEqual([false, true])
})
