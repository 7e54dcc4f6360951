import { expect, it } from 'vitest'
import { fairTurns } from './at-most'

it('a firm works on one thing at a time, and many of one person come after the first of a colleague', async () => {
  const inFairTurn = fairTurns()
  const begun: string[] = []
  const ends: (() => void)[] = []
  const ask = (asker: { userId: number; businessId: number }, name: string) =>
    inFairTurn(asker, async () => {
      begun.push(name)
      await new Promise<void>((end) => ends.push(end))
    })
  const [busy, colleague, stranger] = [
    { userId: 11, businessId: 1 },
    { userId: 12, businessId: 1 },
    { userId: 21, businessId: 2 },
  ]
  const all = [ask(busy, 'one'), ask(busy, 'two'), ask(busy, 'three'), ask(colleague, 'colleague'), ask(stranger, 'stranger')]
  for (let count = 0; count < all.length; count++) {
    await expect.poll(() => ends.length).toBeGreaterThan(count)
    ends[count]()
  }
  await Promise.all(all)
  expect(begun).toEqual(['one', 'stranger', 'colleague', 'two', 'three'])
})
