/** The library's one log, and named timers that measure how long consecutive steps take. */

import { logAbout } from './log-writer'

interface Timer {
  start: number
  end: number | null
  diff?: number
}

/** Texts name timers too, and those of a server belong to all its firms. */
const mostTimers = 100
const longestTag = 100

let timers = new Map<string, Timer>()
/** Starting one ends the one before it. */
let running: string | undefined

/** Writes all values as one entry. */
export function log(...values: unknown[]): void {
  logAbout(undefined, ...values)
}

export function initTimer(): void {
  timers = new Map()
}

/** Ends the timers that run, so that consecutive calls measure consecutive steps. A known tag is not started again. */
export function startTimer(tag: string): void {
  endRunningTimer()
  if (timers.has(tag) || timers.size >= mostTimers || String(tag).length > longestTag) return
  timers.set(tag, { start: Date.now(), end: null })
  running = tag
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
  endRunningTimer()
  if (tag !== undefined && timers.has(tag)) {
    printTimer(tag)
    return
  }
  log('======= dumping all timers ======= ')
  for (const each of timers.keys()) printTimer(each)
}

function endRunningTimer(): void {
  if (running !== undefined && timers.get(running)?.end === null) endTimer(running)
}

function printTimer(tag: string): void {
  log(`${tag} : ${(timers.get(tag)?.diff ?? 0) / 1000} secs`)
}
