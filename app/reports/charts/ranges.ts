/** The times that a chart can show, with how it names the parts of each. */
import { timezoneToOffset } from 'core/utils/vyx-utility/business-time'
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import { utcDay } from 'd3-time'
import { utcFormat } from 'd3-time-format'

export type RangeCode = '1D' | '1W' | '1M' | '3Md' | '3Mw' | '6M' | '1Ym' | '1Yq'

interface Range {
  title: string
  days: number
  /** The most labels on the axis, and the room that each needs. */
  maxTicks: number
  labelWidth: number
  axisFormat: string
}

const range = (title: string, days: number, [maxTicks, labelWidth]: [number, number], axisFormat: string): Range => ({
  ...{ title, days, maxTicks, labelWidth, axisFormat },
})

export const ranges: Record<RangeCode, Range> = {
  '1D': range('1 Day (aggregated by hours)', 1, [24, 50], '%H:%M'),
  '1W': range('1 Week (aggregated by days)', 7, [8, 85], '%a,%b%d'),
  '1M': range('1 Month (aggregated by days)', 30, [32, 60], '%b%d'),
  '3Md': range('3 Months (aggregated by days)', 90, [15, 60], '%b %d'),
  '3Mw': range('3 Months (aggregated by weeks)', 90, [15, 60], 'W#%-W'),
  '6M': range('6 Months (aggregated by months)', 180, [7, 70], "%b'%y"),
  '1Ym': range('1 Year (aggregated by months)', 365, [13, 50], "%b'%y"),
  '1Yq': range('1 Year (aggregated by quarters)', 365, [5, 50], "%b'%y"),
}

/** What own dates can be divided into. */
export const intervals: { id: RangeCode; label: string }[] = [
  { id: '1M', label: 'Day' },
  { id: '3Mw', label: 'Week' },
  { id: '6M', label: 'Month' },
  { id: '1Yq', label: 'Quarter' },
]

/** The clock of a business, whatever the device's own says. */
export interface BusinessClock {
  /** Writes a moment by a pattern such as "%b %d". */
  format(time: number, pattern: string): string
  startOfDay(time: number): number
}

export function businessClock(timezone: string | undefined): BusinessClock {
  const offset = timezoneToOffset(timezone, 0) * 60_000
  return {
    format: (time, pattern) => utcFormat(pattern)(new Date(time - offset)),
    startOfDay: (time) => utcDay.floor(new Date(time - offset)).getTime() + offset,
  }
}

export interface Window {
  from: number
  to: number
}

/** A day is today so far. Longer times end with yesterday. */
export function windowOf(code: RangeCode, { startOfDay }: BusinessClock, now = Date.now()): Window {
  const today = startOfDay(now)
  return code === '1D' ? { from: today, to: now } : { from: today - ranges[code].days * oneDayInMS, to: today }
}

/** What was chosen for a map, else the last 24 hours. */
export function mapWindow({ _start, _end }: { _start?: unknown; _end?: unknown } = {}, now = Date.now()): Window {
  const momentIn = (value: unknown) =>
    value instanceof Date || /Z$/.test(String(value)) ? new Date(value as string).getTime() : Number.NaN
  const to = momentIn(_end) || now
  return { from: momentIn(_start) || to - oneDayInMS, to }
}

/** "29 July to 4 August" */
export function windowText({ from, to }: Window, { format }: BusinessClock, now = Date.now()): string {
  const [first, last] = [from, Math.max(from, to - 1)].map((time) => ({ day: format(time, '%-d %B'), year: format(time, '%Y') }))
  const end = last!.year === format(now, '%Y') && first!.year === last!.year ? last!.day : `${last!.day} ${last!.year}`
  if (first!.day === last!.day && first!.year === last!.year) return end
  return `${first!.year === last!.year ? first!.day : `${first!.day} ${first!.year}`} to ${end}`
}

/** The parts that get a label, at even distances and as many as fit. The last one always does. */
export function tickedParts(count: number, width: number, code: RangeCode): number[] {
  const { maxTicks, labelWidth } = ranges[code]
  const last = count - 1
  const step = Math.max(1, Math.ceil((labelWidth * count) / width), Math.ceil(last / (maxTicks - 1)))
  const ticked = count > 0 ? [last] : []
  for (let part = 0; part <= last - step; part += step) ticked.push(part)
  return ticked
}

/** Where larger parts of the calendar begin, their names: "Mar 05", "Week #09", "Q2'17". The first weeks of a month may be two. */
export function marksAt(times: number[], code: RangeCode, clock: BusinessClock): (string | undefined)[] {
  const marks = times.map((time) => markOf(time, code, clock))
  return marks.map((mark, part) => (mark === marks[part - 1] ? undefined : mark))
}

function markOf(time: number, code: RangeCode, { format }: BusinessClock): string | undefined {
  const [day, month] = [format(time, '%d'), Number(format(time, '%m')) - 1]
  const quarter = month % 3 === 0 ? `Q${month / 3 + 1}` : undefined
  const ofMonth = () => format(time, "%b'%y") + (quarter ? `(${quarter})` : '')
  const marks: Record<RangeCode, () => string | false | undefined> = {
    '1D': () => format(time, '%H') === '00' && format(time, '%b %d'),
    '1W': () => format(time, '%a') === 'Mon' && format(time, 'Week #%W'),
    '1M': () => day === '01' && ofMonth(),
    '3Md': () => day === '01' && ofMonth(),
    '3Mw': () => Number(day) < 8 && ofMonth(),
    '6M': () => quarter && quarter + format(time, "'%y"),
    '1Ym': () => quarter && quarter + format(time, "'%y"),
    '1Yq': () => quarter && quarter + format(time, "'%y"),
  }
  return marks[code]() || undefined
}
