/** Dates as text, on the machine's own clock. */
import { getMonthName } from './calendar'
import { type DateLike, oneDayInMS, timeOf } from './date-values'

const weekdays = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']

const token = /yyyy|yy|M+|d+|HH|H|hh|h|mm|m|ss|s|a|ww|w/g

const writers: Record<string, (date: Date, twelveHours: boolean) => string | number> = {
  yyyy: (date) => date.getFullYear(),
  yy: (date) => twoDigits(date.getFullYear() % 100),
  MMM: (date) => monthName(date).slice(0, 3),
  MM: (date) => twoDigits(date.getMonth() + 1),
  M: (date) => date.getMonth() + 1,
  ddd: (date) => weekdays[date.getDay()].slice(0, 3),
  dd: (date) => twoDigits(date.getDate()),
  d: (date) => date.getDate(),
  HH: writeHours,
  hh: writeHours,
  H: (date) => date.getHours(),
  h: (date) => date.getHours(),
  mm: (date) => twoDigits(date.getMinutes()),
  m: (date) => date.getMinutes(),
  ss: (date) => twoDigits(date.getSeconds()),
  s: (date) => date.getSeconds(),
  a: (date) => (date.getHours() < 12 ? 'AM' : 'PM'),
  ww: (date) => twoDigits(isoWeek(date)),
  w: (date) => isoWeek(date),
}

/**
 * Replaces the tokens of the format: `dd-MMM-yyyy` gives 05-Mar-2017. A format that begins with "!" counts `hh` to 11. There
 * is no escape, so a token letter in other text is replaced too. No date gives an empty text.
 */
export function formatDate(date: DateLike | null | undefined, format?: string | null): string {
  const shown = new Date(timeOf(date))
  if (Number.isNaN(shown.getTime())) return ''
  const twelveHours = typeof format === 'string' && format.startsWith('!')
  const pattern = twelveHours ? format.slice(1) : format
  if (!pattern || typeof pattern !== 'string') return localTimestamp(shown)
  return pattern.replace(token, (found) => String(writerOf(found)(shown, twelveHours)))
}

function writerOf(found: string): (date: Date, twelveHours: boolean) => string | number {
  if (found.startsWith('MMMM')) return monthName
  if (found.startsWith('dddd')) return (date) => weekdays[date.getDay()]
  return writers[found]
}

/** Shows local time, although it ends in "Z": stored texts and their readers rely on it. */
function localTimestamp(date: Date): string {
  const milliseconds = String(date.getMilliseconds()).padStart(3, '0')
  return `${formatDate(date, 'yyyy-MM-dd')}T${formatDate(date, 'HH:mm:ss')}.${milliseconds}Z`
}

function writeHours(date: Date, twelveHours: boolean): string {
  const hours = date.getHours()
  return twoDigits(twelveHours && hours >= 12 ? hours - 12 : hours)
}

function monthName(date: Date): string {
  return getMonthName(date.getMonth() + 1) ?? ''
}

function twoDigits(value: number): string {
  return String(value).padStart(2, '0')
}

/** The week belongs to the year of its Thursday. */
function isoWeek(date: Date): number {
  const thursday = new Date(Date.UTC(date.getFullYear(), date.getMonth(), date.getDate() + 4 - (date.getDay() || 7)))
  const dayOfYear = (thursday.getTime() - Date.UTC(thursday.getUTCFullYear(), 0, 1)) / oneDayInMS
  return Math.floor(dayOfYear / 7) + 1
}
