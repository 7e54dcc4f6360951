/** The functions that every text can name: `_` for lists and records, `ext` for formats, and a few of the language's own. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { amountInWords } from './amount-in-words'
import { formatBusinessDate } from './business-date'
import { caller, compareValues, reduceList, replaceText, splitText } from './methods'
import { Pattern } from './patterns'
import type { Run } from './run'
import { TemplateError } from './template-error'
import {
  Builtin,
  chargeContent,
  comparable,
  isFunction,
  isMissing,
  isRecord,
  joinTexts,
  readMember,
  textOf,
  withoutForbiddenKeys,
} from './values'

type Implementation = (run: Run, ...args: any[]) => unknown

/** `steps`: what one call costs, beside what it counts itself. */
const members = (steps: number, table: Record<string, Implementation>): Record<string, Builtin> =>
  Object.fromEntries(Object.entries(table).map(([name, implementation]) => [name, builtin(steps, implementation)]))

const builtin = (steps: number, implementation: Implementation): Builtin =>
  new Builtin((run, args) => {
    run.charge(steps)
    return implementation(run, ...args)
  })

/** `_`. Lists and records are both walked; a missing one counts as empty. */
const collection = members(8, {
  forEach: (run, target, each) => {
    const call = caller(run, each)
    for (const [key, value] of entriesOf(run, target)) if (call(value, key, target) === false) break
    return target
  },
  isEmpty: (_run, value) =>
    isMissing(value) ||
    value === '' ||
    (Array.isArray(value) && value.length === 0) ||
    (isRecord(value) && Object.keys(value).length === 0),
  isUndefined: (_run, value) => value === undefined,
  isNull: (_run, value) => value === null,
  isObject: (_run, value) => (typeof value === 'object' && value !== null) || typeof value === 'function',
  isString: (_run, value) => typeof value === 'string',
  isNumber: (_run, value) => typeof value === 'number',
  isArray: (_run, value) => Array.isArray(value),
  isFunction: (_run, value) => isFunction(value),
  join: (run, list, separator) =>
    isMissing(list) ? '' : joinTexts(run, valuesOf(run, list), separator === undefined ? ',' : textOf(run, separator)),
  split: (run, text, separator, limit) => (isMissing(text) || text === '' ? [] : splitText(run, textOf(run, text), separator, limit)),
  reverse: (run, list) => {
    if (!Array.isArray(list)) return list
    run.beforeChange()
    run.charge(list.length)
    return list.reverse()
  },
  some: (run, target, test) => {
    const passes = chooser(run, test)
    return entriesOf(run, target).some(([key, value]) => passes(value, key, target))
  },
  filter: (run, target, test) => {
    const passes = chooser(run, test)
    return entriesOf(run, target).flatMap(([key, value]) => (passes(value, key, target) ? [value] : []))
  },
  sort: (run, target, ...keys) => {
    const readers = (keys.length > 0 ? keys.flat() : [undefined]).map((key) => chooser(run, key))
    const entries = valuesOf(run, target).map((value) => ({ value, keys: readers.map((read) => read(value)) }))
    const difference = (a: unknown[], b: unknown[]) => a.reduce<number>((found, key, at) => found || compareValues(run, key, b[at]), 0)
    return entries.sort((a, b) => difference(a.keys, b.keys)).map(({ value }) => value)
  },
  map: (run, target, each) => {
    const read = chooser(run, each)
    return entriesOf(run, target).map(([key, value]) => read(value, key, target))
  },
  reduce: (run, target, each, ...start) => {
    if (Array.isArray(target)) return target.length === 0 && start.length === 0 ? undefined : reduceList(run, target, [each, ...start])
    const call = caller(run, each)
    const entries = entriesOf(run, target)
    const first = start.length > 0 ? start[0] : entries.shift()?.[1]
    return entries.reduce((result, [key, value]) => call(result, value, key, target), first)
  },
  replace: (run, text, search, replacement) =>
    isMissing(text) ? '' : replaceText(run, textOf(run, text), search instanceof Pattern ? search : textOf(run, search), replacement),
})

const monthForms: Record<string, (month: number) => string | undefined> = {
  month: vyxUtility.getMonthName,
  mon: (month) => vyxUtility.getMonthName(month)?.slice(0, 3),
}

/** `ext`. A missing value inserts nothing. */
const formats = members(60, {
  applyFormat: (run, format, value) => vyxUtility.applyFormat(textOf(run, format), value),
  today: () => new Date().toISOString(),
  formatDate: (run, date, format) => formatBusinessDate(date, format, run.timezone),
  toMonthStr: (_run, month, form) => {
    if (typeof form !== 'string') throw new TemplateError('toMonthStr needs the form “Month” or “Mon”.')
    if (isMissing(month) || month === '') return ''
    const write = monthForms[form.toLowerCase()]
    return write ? write(Number.parseInt(String(month), 10)) : month
  },
  getDayToDate: (run, date) => formatBusinessDate(date, 'dddd', run.timezone),
  amountToWords: (_run, amount) => {
    const number = isMissing(amount) || amount === '' ? Number.NaN : Number(amount)
    return Number.isNaN(number) ? '' : amountInWords(number)
  },
  toUpperCase: (run, text) => (isMissing(text) ? '' : textOf(run, text).toUpperCase()),
})

const numbers = (name: 'abs' | 'ceil' | 'floor' | 'max' | 'min' | 'round'): Implementation => {
  return (run, ...args) => Math[name](...(args.map((value) => comparable(run, value)) as [number]))
}

/** Names that stand before a dot. */
export const namespaces: Record<string, Record<string, Builtin>> = {
  _: collection,
  ext: formats,
  Object: members(5, {
    keys: (run, record) => entriesOf(run, record).map(([key]) => String(key)),
    values: (run, record) => valuesOf(run, record),
    entries: (run, record) => entriesOf(run, record).map(([key, value]) => [String(key), value]),
  }),
  Array: members(5, { isArray: (_run, value) => Array.isArray(value) }),
  JSON: members(30, {
    parse: (run, text) => {
      const source = textOf(run, text)
      run.charge(source.length)
      return JSON.parse(source, withoutForbiddenKeys)
    },
    stringify: (run, value, _members, indent) => {
      chargeContent(run, value)
      const text = JSON.stringify(value, withoutFunctions, Math.min(10, Number(indent ?? 0)))
      return text === undefined ? undefined : run.checkText(text)
    },
  }),
  Math: members(5, {
    abs: numbers('abs'),
    ceil: numbers('ceil'),
    floor: numbers('floor'),
    max: numbers('max'),
    min: numbers('min'),
    round: numbers('round'),
  }),
}

/** Names that stand alone. */
export const plainFunctions: Record<string, Builtin> = members(5, {
  parseInt: (run, value, base) => Number.parseInt(String(comparable(run, value)), base),
  parseFloat: (run, value) => Number.parseFloat(String(comparable(run, value))),
  isNaN: (run, value) => Number.isNaN(Number(comparable(run, value))),
  Number: (run, ...value) => (value.length === 0 ? 0 : Number(comparable(run, value[0]))),
  String: (run, ...value) => (value.length === 0 ? '' : textOf(run, value[0])),
})

function entriesOf(run: Run, target: unknown): [string | number, unknown][] {
  if (Array.isArray(target)) {
    run.charge(target.length)
    return target.map((value, at) => [at, value])
  }
  if (!isRecord(target)) return []
  const names = Object.keys(target)
  run.charge(names.length)
  return names.map((name) => [name, target[name]])
}

function valuesOf(run: Run, target: unknown): unknown[] {
  return entriesOf(run, target).map(([, value]) => value)
}

/** What decides about an element: a function, the name of a member, or the element itself. */
function chooser(run: Run, by: unknown): (value: unknown, key?: unknown, target?: unknown) => unknown {
  if (by === undefined) return (value) => value
  return typeof by === 'string' || typeof by === 'number' ? (value) => readMember(run, value, by) : caller(run, by)
}

function withoutFunctions(_key: string, value: unknown): unknown {
  return value instanceof Builtin ? undefined : value
}
