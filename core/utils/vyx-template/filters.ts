/** Turns values into what a reader sees. Stored texts name these filters after a bar: `{{ row.name | vyxTruncate:30 }}`. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { remember } from 'core/utils/vyx-utility/remember'
import { formatBusinessDate, toBusinessClock } from './business-date'
import { escapeHtml } from './escape'
import { assertReplacementFits, longestSearchedText, readPattern } from './patterns'
import { TemplateError } from './template-error'

export type Filter = (value: any, ...args: any[]) => unknown

/** Text in which character references and line breaks count as markup, and nothing else. */
export class ShownHtml {
  constructor(readonly html: string) {}
}

/** Filters that need more than the core has; the app adds them. */
export const filtersOfTheApp = [
  'vyxAddressLine',
  'vyxAllocationStatus',
  'vyxCompile',
  'vyxDate',
  'vyxField',
  'vyxHeading',
  'vyxMobileNumber',
  'vyxOrderObjectBy',
  'vyxPrettyPrint',
  'vyxSidebarFilter',
  'vyxTells',
]

/** The filters for a business whose clock shows `timezone`. */
export const displayFilters: (timezone?: string) => Record<string, Filter> = (timezone = '') => filtersIn(timezone)

const filtersIn = remember(50, (timezone: string): Record<string, Filter> => {
  return {
    date: (value, format = 'dd-MM-yyyy') => writeDate(value, String(format), timezone),
    number: (value, decimals) => writeNumber(value, decimals),
    vyxBoolean: (value) => (value === true ? '&#x2714;' : '&#x1F5F6;'),
    vyxDateToLocalTimezone: (value) => (isInstant(value) ? (toBusinessClock(value, timezone)?.toISOString() ?? value) : value),
    vyxDueDate: (time, interval) => {
      if (isEmpty(time) || isEmpty(interval)) return ''
      return formatBusinessDate(Number.parseInt(time, 10) + Number.parseInt(interval, 10), 'ddd MMM dd yyyy', timezone)
    },
    vyxFormat: (value, format) => writeFormatted(value, format),
    vyxFormatRange: (value) => (isInstant(value) ? formatBusinessDate(value, 'yyyy-MM-dd', timezone) || value : value),
    vyxParseMessageText: (text) => writeMessage(String(text ?? '')),
    vyxRelativeTimeFromNow: (date, maxDays, maxTokens) => writeAge(date, atLeastOne(maxDays, 5), atLeastOne(maxTokens, 2), timezone),
    vyxReplace: (text, pattern, replacement = '') => replaceFirst(text, String(pattern), String(replacement)),
    vyxShowHtml: (text) => new ShownHtml(showReferences(String(text ?? ''))),
    vyxSingularize: (text) => (isEmpty(text) ? undefined : String(text).replace(/es$/, '').replace(/s$/, '')),
    vyxStripHtml: (html) => (isEmpty(html) ? undefined : String(html).replace(/<[^>]+>/g, '')),
    vyxTruncate: (value, length) => truncate(value, length),
    vyxUcase: (text) => (isEmpty(text) ? undefined : String(text).charAt(0).toUpperCase() + String(text).slice(1)),
  }
})

const isEmpty = (value: unknown): boolean => value === null || value === undefined || value === ''

const isInstant = (value: unknown): boolean => typeof value === 'string' && value.endsWith('Z')

/** `h` and `hh` count to 12 here; names of days and months are written out by EEEE and MMMM. */
function writeDate(value: unknown, format: string, timezone: string): string {
  const shown = toBusinessClock(value, timezone)
  if (!shown) return ''
  const hour = String(shown.getHours() % 12 || 12)
  const pattern = format
    .replace(/E{1,4}/g, (found) => (found.length === 4 ? 'dddd' : 'ddd'))
    .replace(/hh/g, hour.padStart(2, '0'))
    .replace(/h/g, hour)
  return vyxUtility.formatDate(shown, pattern)
}

function writeNumber(value: unknown, decimals?: unknown): string {
  const number = isEmpty(value) ? Number.NaN : Number(value)
  if (!Number.isFinite(number)) return ''
  const places = isEmpty(decimals) ? undefined : Math.min(20, Math.max(0, Number(decimals) || 0))
  const [whole, fraction] = (places === undefined ? String(Number(number.toFixed(3))) : number.toFixed(places)).split('.')
  return whole.replace(/\B(?=(\d{3})+$)/g, ',') + (fraction ? `.${fraction}` : '')
}

function writeFormatted(value: unknown, format: unknown): unknown {
  try {
    return vyxUtility.applyFormat(format as string, value)
  } catch {
    return value // a row shows its value, however the format was written
  }
}

function truncate(value: unknown, length: unknown): string {
  const text = isEmpty(value) ? '' : String(value)
  if (isEmpty(length)) return text
  const kept = Math.max(0, Number(length) || 0)
  return text.length > kept || Number(length) < 0 ? `${text.slice(0, kept)}..` : text
}

function writeMessage(text: string): string {
  if (/<img/i.test(text)) return text.replace(/onload[^"\n]*"[^"\n]*"/i, '')
  return truncate(text.replace(/<[^>]*>/g, ' ').replace(/\s+/, ' '), 30)
}

function replaceFirst(value: unknown, source: string, replacement: string): string {
  const text = isEmpty(value) ? '' : String(value)
  if (text.length > longestSearchedText) return text
  try {
    assertReplacementFits(text, replacement, false)
    return text.replace(readPattern(source).regexp, replacement)
  } catch (failure) {
    if (failure instanceof TemplateError) return text
    throw failure
  }
}

function showReferences(text: string): string {
  return escapeHtml(text)
    .replace(/&amp;(#\d+|#x[\da-f]+|\w+);/gi, '&$1;')
    .replace(/&lt;br\s*\/?&gt;/gi, '<br>')
}

const second = 1000
const ageUnits = [
  { size: 365 * 24 * 3600 * second, one: 'yr', more: 'yrs', fromDays: 365 },
  { size: 30 * 24 * 3600 * second, one: 'mth', more: 'mths', fromDays: 30 },
  { size: 24 * 3600 * second, one: 'd', more: 'd', fromDays: 0 },
  { size: 3600 * second, one: 'h', more: 'h', fromDays: 0 },
  { size: 60 * second, one: 'm', more: 'm', fromDays: 0 },
  { size: second, one: 's', more: 's', fromDays: 0 },
]

const atLeastOne = (value: unknown, otherwise: number): number => Math.max(1, Number(value) || otherwise)

/** '2 d, 3 h ago' for the last `maxDays` days, else the date. What is no date stays as it is. */
function writeAge(date: unknown, maxDays: number, maxTokens: number, timezone: string): unknown {
  if (isEmpty(date)) return undefined
  let rest = Date.now() - new Date(date as string).getTime()
  if (rest >= 0 && rest <= second) return 'just now'
  if (!(rest > 0 && rest <= maxDays * 24 * 3600 * second)) return formatBusinessDate(date, 'dd-MM-yyyy', timezone) || date
  const tokens: string[] = []
  for (const { size, one, more, fromDays } of ageUnits) {
    if (rest <= size) continue
    const count = Math.floor(rest / size)
    rest -= count * size
    if (maxDays > fromDays) tokens.push(`${count} ${count === 1 ? one : more}`)
  }
  return `${tokens.slice(0, maxTokens).join(', ')} ago`
}
