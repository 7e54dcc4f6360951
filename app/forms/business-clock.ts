/** Between the ISO texts of a record and what the browser's date boxes show: the clock of the business. */
import { formatBusinessDate } from 'core/utils/vyx-template'
import { vyxUtility } from 'core/utils/vyx-utility'

const formats: Record<string, string> = {
  date: 'yyyy-MM-dd',
  'datetime-local': 'yyyy-MM-ddTHH:mm',
  time: 'HH:mm',
  month: 'yyyy-MM',
}

/** The instant as a box of the type shows it; empty for no date. */
export function toBox(type: string, value: unknown, timezone?: string): string {
  if (type === 'week') {
    const week = formatBusinessDate(value, 'ww', timezone)
    return week && `${isoWeekYear(value, timezone)}-W${week}`
  }
  return formatBusinessDate(value, formats[type] ?? formats.date!, timezone)
}

/** The instant at which the business clock shows what the box shows. Null for an empty box. */
export function fromBox(type: string, text: string, timezone?: string): string | null {
  const reading = readingOf(type, text)
  if (Number.isNaN(reading)) return null
  const offset = vyxUtility.timezoneToOffset(timezone, new Date(reading).getTimezoneOffset())
  return new Date(reading + offset * 60_000).toISOString()
}

/** As if the box showed UTC. */
function readingOf(type: string, text: string): number {
  if (!text) return Number.NaN
  if (type === 'time') return Date.parse(`1970-01-01T${text.padEnd(8, ':00')}Z`)
  if (type === 'datetime-local') return Date.parse(`${text}Z`)
  if (type !== 'week') return Date.parse(text)
  const [year, week] = text.split('-W').map(Number) as [number, number]
  const fourth = new Date(Date.UTC(year, 0, 4))
  return Date.UTC(year, 0, 4 - ((fourth.getUTCDay() + 6) % 7) + (week - 1) * 7)
}

/** The year of the week's Thursday. */
function isoWeekYear(value: unknown, timezone?: string): string {
  const day = new Date(formatBusinessDate(value, 'yyyy-MM-dd', timezone))
  day.setUTCDate(day.getUTCDate() + 3 - ((day.getUTCDay() + 6) % 7))
  return String(day.getUTCFullYear())
}

const hour = 3_600_000

/** How long a time range lasts by the clock, whatever dates its ends carry. One that ends no later than it begins ends on the next day. */
export function timeSpan(range: unknown, timezone?: string): { hours: number; isNextDay: boolean } | undefined {
  const { min, max } = (range ?? {}) as { min?: unknown; max?: unknown }
  const [from, to] = [min, max].map((end) => readingOf('time', toBox('time', end, timezone))) as [number, number]
  if (Number.isNaN(from) || Number.isNaN(to)) return undefined
  const isNextDay = from >= to
  return { hours: (to - from) / hour + (isNextDay ? 24 : 0), isNextDay }
}
