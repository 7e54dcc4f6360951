/**
 * What a firm's rules may use up in one request. Whoever runs them on many records allows for these first, and looks afterwards
 * whether it is used up: from then on every rule gives null.
 */
import { setImmediate } from 'node:timers/promises'
import type { Budget, DoctypeArgs } from 'core/lib/vyx-doctypes'

const stepsOfRequest = 20_000_000

/** Rights ask little of a record. A form computes each of its lines several times. */
const stepsOfRecord = { read: 100_000, changed: 1_000_000 }

export const ruleBudget = (): Budget => ({ steps: stepsOfRequest })

export function allowFor({ budget }: DoctypeArgs, records: number, use: keyof typeof stepsOfRecord) {
  if (budget) budget.steps += records * stepsOfRecord[use]
}

export const isUsedUp = ({ budget }: DoctypeArgs): boolean => budget !== undefined && budget.steps <= 0

const longestTurn = 5

/** The elements with their positions. After some milliseconds of work other requests have their turn. */
export async function* inTurns<Element>(list: Element[]): AsyncGenerator<[index: number, element: Element]> {
  let begun = performance.now()
  for (const entry of list.entries()) {
    if (performance.now() - begun > longestTurn) {
      await setImmediate()
      begun = performance.now()
    }
    yield entry
  }
}
