import type { Services } from 'app/services'
import { displayFilters, escapeHtml, type Filter, ShownHtml, vyxTemplate } from 'core/utils/vyx-template'
import { formatBusinessDate, toBusinessClock } from 'core/utils/vyx-template/business-date'
import { summaryText } from 'core/utils/vyx-template/display-text'
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import { getObjectValueByKey } from 'core/utils/vyx-utility/record-paths'

/** The filters that pages and stored layouts apply to a value, with those that need more than the core has. */
export function createFilters({ config, vyxShell }: Pick<Services, 'config' | 'vyxShell'>): Record<string, Filter> {
  const { timezone } = vyxShell.getEnv()
  return {
    ...displayFilters(timezone),
    vyxAddressLine: (row) => new ShownHtml(addressLines(row).map(escapeHtml).join('<br>')),
    vyxMobileNumber: (number, dialCode, prefix) => `${prefix ?? (dialCode ? `+${dialCode}` : '')}${number ?? ''}`,
    // "A" and "U" are days on and off duty.
    vyxAllocationStatus: (value) =>
      (value ?? false) === false || value === 'U' ? '&nbsp;' : value === true || value === 'A' ? '&#x2714;' : value,
    vyxCompile: (message) => fillMessage(message, config.webServerBaseUrl),
    vyxDate: (date, range) => dateInRange(date, String(range), timezone),
    vyxOrderObjectBy: (entries, path, reverse) => orderedValues(entries, String(path), reverse === true),
    vyxPrettyPrint: summaryText,
    vyxSidebarFilter: entriesInState,
  }
}

/** How the tables of charts write a date, by the code of the range that they show. */
const datesInRange: Record<string, string> = {
  '1D': 'MMM dd HH:mm',
  '1W': 'MMM dd, ddd',
  '1M': 'MMMM dd',
  '3Md': 'MMMM dd',
  '6M': 'yyyy, MMMM',
  '1Ym': 'yyyy, MMMM',
  '1Yq': 'yyyy, MMMM',
}

function dateInRange(value: unknown, range: string, timezone?: string): string | undefined {
  const shown = toBusinessClock(value, timezone)
  if (!shown) return undefined
  return range === '3Mw' ? `Week #${weekOf(shown)}` : formatBusinessDate(value, datesInRange[range], timezone)
}

/** Weeks begin on Monday. The days before the first one are in week 00. */
function weekOf(date: Date): string {
  const dayOfYear = Math.round(
    (Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) - Date.UTC(date.getFullYear(), 0)) / oneDayInMS,
  )
  return String(Math.floor((dayOfYear + 7 - ((date.getDay() + 6) % 7)) / 7)).padStart(2, '0')
}

/** The values of a record, by what each has at the path. */
function orderedValues(entries: Record<string, unknown> | null | undefined, path: string, reverse: boolean): unknown[] {
  const keyOf = (value: unknown) => getObjectValueByKey<string | number>(value, path) as string
  const ordered = Object.values(entries ?? {}).sort((one, other) => (keyOf(one) > keyOf(other) ? 1 : keyOf(one) < keyOf(other) ? -1 : 0))
  return reverse ? ordered.reverse() : ordered
}

type Marker = { display?: { active?: unknown } } | null | undefined

/** The markers that are as active as the side bar asks for. Without a wish all of them. */
function entriesInState(markers: Record<string, Marker>, sideBar: Marker): Record<string, Marker> {
  const wanted = sideBar?.display?.active ?? undefined
  if (wanted === undefined) return markers
  const isWanted = (marker: Marker) => typeof wanted === 'boolean' && marker?.display?.active === wanted
  return Object.fromEntries(Object.entries(markers).filter(([, marker]) => isWanted(marker)))
}

/** The house, and below it the place with its country in capitals. */
function addressLines(row: Record<string, unknown> | undefined): string[] {
  const { address1, address2, city, state, country } = row ?? {}
  const lines = [
    [address1, address2],
    [city, state, country && String(country).toUpperCase()],
  ]
  return lines.map((parts) => parts.flatMap((part) => (part ? String(part).trim() : [])).join(', ')).filter(Boolean)
}

/** Fills the `msgTemplate` of a message with the message's other values. A plain text is a template itself. */
function fillMessage(message: unknown, webServerBaseUrl: string): string | undefined {
  if (message === undefined || message === null) return undefined
  const { msgTemplate, ...values } = typeof message === 'string' ? readMessage(message) : (message as Message)
  return msgTemplate === undefined ? undefined : vyxTemplate.processTemplate(msgTemplate, { ...values, webServerBaseUrl })
}

type Message = { msgTemplate?: string; [key: string]: unknown }

function readMessage(text: string): Message {
  try {
    const message: unknown = JSON.parse(text)
    if (typeof message === 'object' && message !== null) return message as Message
  } catch {
    // A text that is no record is the template.
  }
  return { msgTemplate: text }
}
