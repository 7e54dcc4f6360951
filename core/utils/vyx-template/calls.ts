/**
 * Calling functions: those of the language, those that a text has written, and those that came with its data. The last do
 * not count their own work, so it is counted for them: a small text must not ask for every day of a million years.
 */
import { vyxUtility } from 'core/utils/vyx-utility'
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import type { AnyFunction, Run } from './run'
import { TemplateError } from './template-error'
import { Builtin, chargeContent, ownFunctions } from './values'

const days = (from: unknown, to: unknown): number =>
  Math.max(0, Number(new Date(to as string)) - Number(new Date(from as string))) / oneDayInMS

const ranges = (list: unknown, size: (range: { min?: unknown; max?: unknown }) => number): number =>
  Array.isArray(list) ? list.reduce((sum, range) => sum + size(range ?? {}), 0) : 0

/** A line of the log costs as much as so many entries: it is written at once, and stays. */
const line = () => 5000

/** How many entries a function makes of its arguments, for those that make many and those that make none. */
const known = new Map<unknown, (...args: any[]) => number>([
  [vyxUtility.getObjectValueByKey, () => 0],
  [vyxUtility.log, line],
  [vyxUtility.printTimers, line],
  [vyxUtility.getDatesFromDateRange, days],
  [vyxUtility.getMonthsFromDateRange, days],
  [vyxUtility.rangesToDates, (list) => ranges(list, ({ min, max }) => days(min, max))],
  [vyxUtility.rangesToIntegers, (list, interval) => ranges(list, ({ min, max }) => (Number(max) - Number(min)) / Number(interval))],
])

const stepsForCall = 40
/** Steps for one entry that a function makes: it is a record with a date and a text. */
const stepsForEntry = 16

export function callFunction(run: Run, fn: unknown, args: unknown[], owner?: unknown): unknown {
  if (fn instanceof Builtin) return fn.call(run, args)
  if (typeof fn !== 'function') throw new TemplateError('Something is called here that is no function.')
  if (!ownFunctions.has(fn as AnyFunction)) beforeDataFunction(run, fn, args)
  return fn.apply(owner, args)
}

function beforeDataFunction(run: Run, fn: unknown, args: unknown[]): void {
  const { access } = run
  if (access.to === 'screen') return
  run.beforeChange()
  // Anything else that is callable was reached through a function's answer, and may lead out of the data.
  if (access.to === 'copy' && !access.functions.has(fn)) throw new TemplateError('This function cannot be called from a text.')
  run.charge(stepsForCall)
  const entries = known.get(fn)?.(...args)
  if (entries === undefined) {
    for (const argument of args) chargeContent(run, argument)
  } else if (entries > 0) {
    run.checkList(entries)
    run.charge(Math.ceil(entries) * stepsForEntry)
  }
}
