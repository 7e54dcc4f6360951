/** The library's one log, and named timers that measure how long consecutive steps take. */

import { spend } from './budget'

/** Texts can write entries too, and writing is slow. */
const stepsOfEntry = 100_000

interface Timer {
  start: number
  end: number | null
  diff?: number
}

declare const console: { log(entry: unknown): void }

let timers = new Map<string, Timer>()

/** The record on which a text of a firm failed, as far as there is one. */
export interface LogSubject {
  id?: unknown
  type?: unknown
  ownerBusinessId?: unknown
}

type LogWriter = (values: unknown[], subject?: LogSubject) => void

let write: LogWriter = (values) => console.log(values)

/** Gives the log to whoever runs the library. */
export function writeLogWith(writer: LogWriter): void {
  write = writer
}

/** Writes all values as one entry. */
export function log(...values: unknown[]): void {
  logAbout(undefined, ...values)
}

export function logAbout(subject: LogSubject | undefined, ...values: unknown[]): void {
  spend(stepsOfEntry)
  write(values, subject)
}

export function initTimer(): void {
  timers = new Map()
}

/** Ends the timers that run, so that consecutive calls measure consecutive steps. A known tag is not started again. */
export function startTimer(tag: string): void {
  endRunningTimers()
  if (!timers.has(tag)) timers.set(tag, { start: Date.now(), end: null })
}

/** Ending a timer again moves its end. */
export function endTimer(tag: string): void {
  const timer = timers.get(tag)
  if (!timer) return
  timer.end = Date.now()
  timer.diff = timer.end - timer.start
}

/** Logs the timer of the tag, or all of them where the tag has none. */
export function printTimers(tag?: string): void {
  endRunningTimers()
  if (tag !== undefined && timers.has(tag)) {
    printTimer(tag)
    return
  }
  log('======= dumping all timers ======= ')
  for (const each of timers.keys()) printTimer(each)
}

function endRunningTimers(): void {
  for (const [tag, timer] of timers) if (timer.end === null) endTimer(tag)
}

function printTimer(tag: string): void {
  log(`${tag} : ${(timers.get(tag)?.diff ?? 0) / 1000} secs`)
}
