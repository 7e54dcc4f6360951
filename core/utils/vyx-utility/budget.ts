/**
 * Firms write rules, and a server that works for many of them runs them. So all that an evaluation makes or reads is counted, also
 * inside of the functions that it calls. Outside of evaluations nothing is.
 */

/** The steps that are left for an evaluation, or for everything that one request evaluates. */
export interface Budget {
  steps: number
  written?: Written[]
}

/** A list or an object that an evaluation wrote into another, and what stood there before. */
interface Written {
  target: object
  key: string | number
  value: object
  before: unknown
}

const mostElements = 5_000_000
export const stepsOfElement = 4
const longestText = 1_000_000
/** Who stores and sends a record reads it several times. */
const timesRead = 5

const mostSteps = mostElements * stepsOfElement

const unlimited: Budget = { steps: Number.POSITIVE_INFINITY }
let running = unlimited

/** Does one evaluation, which has its own limit beside the one around it. It comes with the steps that it takes in any case. */
export function evaluateCounted<Own extends Budget, Result>(own: Own, work: (own: Own) => Result): Result {
  const outer = running
  const steps = Math.min(outer.steps, mostSteps)
  own.steps = steps - own.steps
  running = own
  try {
    return work(own)
  } finally {
    running = outer
    outer.steps -= steps - Math.max(own.steps, 0)
    if (own.written) refuseEndless(own.written)
  }
}

/** Does evaluations that share what is left of a budget. */
export function withBudget<Result>(budget: Budget, work: () => Result): Result {
  const outer = running
  running = budget
  try {
    return work()
  } finally {
    running = outer
  }
}

export function spend(steps: number): void {
  running.steps -= steps
  if (running.steps < 0) throw tooMuch()
}

function tooMuch(): Error {
  return new Error(`an expression may do the work of reading ${mostElements} list elements at most`)
}

export function spendElements(count: number): void {
  spend(count * stepsOfElement)
}

/** Characters are read many at a time, and few cost nothing. */
export function spendText(characters: number): void {
  if (characters > 15) spend(characters >> 2)
}

/** Stands around every text that is made from others. */
export function madeText(text: string): string {
  spendText(text.length)
  if (text.length > longestText) throw new Error(`an expression may make texts of ${longestText} characters at most`)
  return text
}

/** Stands before everything that is written into a list or an object. */
export function noteWritten(target: object, key: string | number, value: unknown): void {
  if (running === unlimited) return
  if (typeof value === 'string') spend(value.length)
  else if (typeof value === 'object' && value !== null) {
    running.written ??= []
    running.written.push({ target, key, value, before: (target as Record<string | number, unknown>)[key] })
  }
}

/** Counts all that is in a list or an object, as often as it stands there. */
export function spendContent(value: object): void {
  spend(stepsToRead([value], Math.min(running.steps, mostSteps)))
}

/** A few lists that hold each other many times have no end for whoever stores or sends the record, so they are taken back. */
function refuseEndless(written: Written[]): void {
  const steps = stepsToRead(new Set(written.map(({ value }) => value)), mostSteps)
  if (steps > mostSteps) {
    for (const { target, key, before } of written.reverse()) (target as Record<string | number, unknown>)[key] = before
    throw tooMuch()
  }
  spend(steps * timesRead)
}

/** Lists may hold each other, so it stops counting behind `most`. */
function stepsToRead(values: Iterable<object>, most: number): number {
  let steps = 0
  const open = [...values]
  for (let container = open.pop(); container && steps <= most; container = open.pop()) {
    const members: unknown[] = Array.isArray(container) ? container : Object.values(container)
    steps += members.length * stepsOfElement
    for (const member of members) {
      if (typeof member === 'string') steps += member.length >> 2
      else if (typeof member === 'object' && member !== null) open.push(member)
    }
  }
  return steps
}
