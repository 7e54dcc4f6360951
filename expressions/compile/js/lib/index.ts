import { spendContent } from 'core/utils/vyx-utility/budget'
import { isObject } from 'core/utils/vyx-utility/objects'
import type { RuntimeTable } from '../transpiled-fn'
import { toNumber } from '../values'
import { addIntervalToDate, areTimestampsEqual, areTimestampsNotEqual, getIntervalTimestamp, subtractIntervalFromDate } from './date-times'

/** Functions that texts call by name. Each takes the written arguments; the record that follows them does no harm. */
export const lib: RuntimeTable = {
  square,
  round,
  lengthList,
  copy,
  getIntervalTimestamp,
  addIntervalToDate,
  subtractIntervalFromDate,
  areTimestampsEqual,
  areTimestampsNotEqual,
}

function square(value: unknown): number {
  return toNumber(value) ** 2
}

/** Halves go away from zero. Without places the record stands in their position, which counts as none. */
function round(value: number, places: unknown): number {
  if (typeof value !== 'number') throw new Error('only a number can be rounded')
  return Number(value.toFixed(toNumber(places)))
}

function lengthList(list: unknown[] | string | null | undefined): number {
  return list ? list.length : 0
}

/** Through JSON: dates become texts, missing members are left out. */
function copy(value: unknown): unknown {
  if (isObject(value)) spendContent(value)
  try {
    return JSON.parse(JSON.stringify(value))
  } catch {
    return value
  }
}
