import { RequestError } from 'app/data/http'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { whenServed } from './when-served'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Asks until the answer comes or is given up. Every refusal stands for one try. */
async function outcomeOf(refusals: number[]) {
  const begun = Date.now()
  let tries = 0
  const asked = whenServed(async () => {
    const status = refusals[tries++]
    if (status) throw new RequestError(`refused with ${status}`, status)
    return 'signed in'
  }).catch(({ message }: Error) => message)
  await vi.runAllTimersAsync()
  return { outcome: await asked, tries, seconds: (Date.now() - begun) / 1000 }
}

test.each([
  ['is served at last', [503, 503, 503], { outcome: 'signed in', tries: 4 }],
  ['reads at once that a password is wrong', [422], { outcome: 'refused with 422', tries: 1, seconds: 0 }],
  ['reads at once that too many were wrong', [503, 429], { outcome: 'refused with 429', tries: 2 }],
])('who comes in a crowd %s', async (_, refusals, expected) => {
  expect(await outcomeOf(refusals)).toMatchObject(expected)
})

test('nobody is kept waiting for much longer than half a minute', async () => {
  const { outcome, seconds } = await outcomeOf(Array(100).fill(503))
  expect(outcome).toBe('refused with 503')
  expect(seconds).toBeGreaterThan(29)
  expect(seconds).toBeLessThan(33)
})
