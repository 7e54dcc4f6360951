import { expect, it } from 'vitest'
import { inTurns } from './rule-budget'

it('long work on many records lets other requests through', async () => {
  const done: unknown[] = []
  setImmediate(() => done.push('another request'))
  for await (const [index] of inTurns(['a', 'b'])) {
    const begun = performance.now()
    while (performance.now() - begun < 10);
    done.push(index)
  }
  expect(done).toEqual([0, 'another request', 1])
})
