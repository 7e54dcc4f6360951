import type { Asker } from 'server/at-most'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { askingFor, takeTurns } from './turns'

beforeEach(() => void vi.useFakeTimers({ toFake: ['performance', 'setTimeout', 'clearTimeout'] }))
afterEach(() => void vi.useRealTimers())

const [guard, colleague, stranger] = [
  { userId: 11, businessId: 1 },
  { userId: 12, businessId: 1 },
  { userId: 21, businessId: 2 },
]

it('many long searches of one person keep nobody else waiting for more than the first', async () => {
  const inTurn = takeTurns()
  const done: string[] = []
  const ask = (who: Asker, name: string, takes: number, meanwhile?: () => void) =>
    new Promise<void>((end) => {
      askingFor(who, () => {
        inTurn(async () => {
          done.push(name)
          meanwhile?.()
          vi.advanceTimersByTime(takes)
        }).then(end)
      })
    })
  /** A list takes several questions, one after the other. */
  const comeOthers = async () => {
    ask(colleague, 'colleague', 2)
    for (const name of ['session', 'folder', 'rows']) await ask(stranger, name, 2)
  }
  ask(guard, 'first', 5000, comeOthers)
  for (const name of ['second', 'third']) ask(guard, name, 5000)
  await vi.runAllTimersAsync()
  expect(done).toEqual(['first', 'session', 'colleague', 'folder', 'rows', 'second', 'third'])
})
