/** What can be called on texts, lists and numbers. */
import { callFunction } from './calls'
import { assertReplacementFits, Pattern } from './patterns'
import { limits, type Run } from './run'
import { TemplateError } from './template-error'
import { add, comparable, equals, isFunction, isMissing, joinTexts, textOf } from './values'

type Method<Target> = (run: Run, target: Target, args: unknown[]) => unknown

const text = (run: Run, value: unknown): string => textOf(run, value)
const whole = (run: Run, value: unknown): number | undefined => (value === undefined ? undefined : Number(comparable(run, value)))

export const textMethods: Record<string, Method<string>> = {
  charAt: (run, target, [at]) => target.charAt(whole(run, at) ?? 0),
  concat: (run, target, args) => args.reduce((joined, part) => add(run, joined, text(run, part)), target),
  endsWith: (run, target, [end]) => target.endsWith(text(run, end)),
  includes: (run, target, [part]) => findText(run, target, part) >= 0,
  indexOf: (run, target, [part, from]) => findText(run, target, part, whole(run, from)),
  padEnd: (run, target, [length, fill]) => target.padEnd(padLength(run, length), fill === undefined ? ' ' : text(run, fill)),
  padStart: (run, target, [length, fill]) => target.padStart(padLength(run, length), fill === undefined ? ' ' : text(run, fill)),
  replace: (run, target, [search, replacement]) => replaceText(run, target, text(run, search), replacement),
  slice: (run, target, [start, end]) => target.slice(whole(run, start), whole(run, end)),
  split: (run, target, [separator, limit]) => splitText(run, target, separator, whole(run, limit)),
  startsWith: (run, target, [start]) => target.startsWith(text(run, start)),
  substring: (run, target, [start, end]) => target.substring(whole(run, start) ?? 0, whole(run, end)),
  toLowerCase: (_run, target) => target.toLowerCase(),
  toString: (_run: Run, target: string) => target,
  toUpperCase: (_run, target) => target.toUpperCase(),
  trim: (_run, target) => target.trim(),
}

export const numberMethods: Record<string, Method<number>> = {
  toFixed: (run, target, [digits]) => {
    const count = whole(run, digits) ?? 0
    if (!(count >= 0 && count <= 100)) throw new TemplateError('toFixed takes a number of decimals from 0 to 100.')
    return target.toFixed(count)
  },
  toString: (_run: Run, target: number) => String(target),
}

export const listMethods: Record<string, Method<unknown[]>> = {
  concat: (run, target, args) => {
    const joined = target.concat(...args)
    run.checkList(joined.length)
    run.charge(joined.length)
    return joined
  },
  every: (run, target, [test]) => findPlace(run, target, test, false) < 0,
  filter: (run, target, [test]) => target.filter(caller(run, test)),
  find: (run, target, [test]) => target[findPlace(run, target, test, true)],
  findIndex: (run, target, [test]) => findPlace(run, target, test, true),
  forEach: (run, target, [each]) => target.forEach(caller(run, each)),
  includes: (run, target, [value]) => placeOf(run, target, value) >= 0,
  indexOf: (run, target, [value, from]) => placeOf(run, target, value, whole(run, from)),
  join: (run, target, [separator]) => joinTexts(run, target, separator === undefined ? ',' : text(run, separator)),
  map: (run, target, [each]) => target.map(caller(run, each)),
  reduce: (run, target, args) => reduceList(run, target, args),
  slice: (run, target, [start, end]) => {
    const part = target.slice(whole(run, start), whole(run, end))
    run.charge(part.length)
    return part
  },
  some: (run, target, [test]) => findPlace(run, target, test, true) >= 0,
}

/** These change the list itself. */
export const changingMethods: Record<string, Method<unknown[]>> = {
  pop: (_run, target) => target.pop(),
  push: (run, target, args) => {
    run.checkList(target.length + args.length)
    return target.push(...args)
  },
  reverse: (run, target) => {
    run.charge(target.length)
    return target.reverse()
  },
  shift: (run, target) => {
    run.chargeText(target.length)
    return target.shift()
  },
  sort: (run, target, [compare]) => target.sort(isMissing(compare) ? byText(run, target) : (a, b) => Number(caller(run, compare)(a, b))),
  splice: (run, target, [start, count, ...inserted]) => {
    run.checkList(target.length + inserted.length)
    run.charge(target.length)
    const from = whole(run, start) ?? 0
    return target.splice(from, count === undefined ? target.length : Number(count), ...inserted)
  },
  unshift: (run, target, args) => {
    run.checkList(target.length + args.length)
    run.chargeText(target.length)
    return target.unshift(...args)
  },
}

/** A value of the language as a function that built-in operations can call. Each call counts. */
export function caller(run: Run, fn: unknown): (...args: unknown[]) => unknown {
  if (!isFunction(fn)) throw new TemplateError('A function is missing here.')
  return (...args) => {
    run.step()
    return callFunction(run, fn, args)
  }
}

export function reduceList(run: Run, list: unknown[], [each, ...start]: unknown[]): unknown {
  const fold = caller(run, each)
  if (list.length === 0 && start.length === 0) throw new TemplateError('reduce needs a start value for an empty list.')
  return start.length > 0
    ? list.reduce((result, ...rest) => fold(result, ...rest), start[0])
    : list.reduce((result, ...rest) => fold(result, ...rest))
}

export function splitText(run: Run, target: string, separator: unknown, limit?: number): string[] {
  run.chargeText(target.length)
  if (separator === undefined) return [target]
  if (separator instanceof Pattern) run.charge(separator.cost(target))
  // One more than allowed, so that a longer list is noticed without being made.
  const parts = target.split(separator instanceof Pattern ? separator.regexp : text(run, separator), limit ?? limits.list + 1)
  run.checkList(parts.length)
  run.charge(parts.length)
  return parts
}

export function replaceText(run: Run, target: string, search: string | Pattern, replacement: unknown): string {
  const made = isFunction(replacement) ? (...args: unknown[]) => text(run, caller(run, replacement)(...args)) : text(run, replacement)
  const everywhere = typeof search !== 'string' && search.regexp.global
  if (typeof made === 'string') assertReplacementFits(target, made, everywhere)
  if (typeof search === 'string') chargeSearch(run, target, search)
  else run.charge(search.cost(target))
  return run.checkText(target.replace(typeof search === 'string' ? search : search.regexp, made as string))
}

function findText(run: Run, target: string, part: unknown, from?: number): number {
  const sought = text(run, part)
  chargeSearch(run, target, sought)
  return target.indexOf(sought, from)
}

/** Searching can compare each character of one text with each of the other. */
function chargeSearch(run: Run, target: string, sought: string): void {
  run.charge(Math.ceil((target.length * sought.length) / 32))
}

function padLength(run: Run, length: unknown): number {
  const characters = whole(run, length) ?? 0
  if (characters > 10_000) throw new TemplateError('A text can be filled up to 10,000 characters.')
  run.chargeText(characters)
  return characters
}

function findPlace(run: Run, list: unknown[], test: unknown, wanted: boolean): number {
  const passes = caller(run, test)
  return list.findIndex((...args) => Boolean(passes(...args)) === wanted)
}

function placeOf(run: Run, list: unknown[], value: unknown, from = 0): number {
  run.charge(list.length)
  for (let at = from < 0 ? Math.max(0, list.length + from) : from; at < list.length; at++) if (equals(run, list[at], value)) return at
  return -1
}

/** The language sorts by text unless told otherwise: 10 comes before 9. */
function byText(run: Run, list: unknown[]): (a: unknown, b: unknown) => number {
  const texts = new Map(list.map((value) => [value, text(run, value)]))
  return (a, b) => compareTexts(run, texts.get(a) as string, texts.get(b) as string)
}

function compareTexts(run: Run, a: string, b: string): number {
  // Most of it is to find the texts among those of a long list.
  run.charge(10)
  run.chargeText(Math.min(a.length, b.length))
  if (a === b) return 0
  return a < b ? -1 : 1
}

/** Ascending; what is missing comes last. */
export function compareValues(run: Run, a: unknown, b: unknown): number {
  if (isMissing(a) || isMissing(b)) return Number(isMissing(a)) - Number(isMissing(b))
  const [left, right] = [comparable(run, a), comparable(run, b)]
  run.charge(1)
  if (left < right) return -1
  return left > right ? 1 : 0
}
