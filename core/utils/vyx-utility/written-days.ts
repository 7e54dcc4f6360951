/** Days as people read them on every screen, on the machine's own clock. */
import { type DateLike, type DateRange, timeOf } from './date-values'
import { formatDate } from './format-date'

/** "04 Mar 2027", with its time "04 Mar 2027, 09:00". No date gives an empty text. */
export const writeDay = (day: DateLike | null | undefined, withTime = false) =>
  formatDate(day, withTime ? 'dd MMM yyyy, HH:mm' : 'dd MMM yyyy')

/** What both ends share stands once: "22 Dec – 24 Dec 2026", "22 Dec 2026, 09:00 – 18:00". An open end stays empty. */
export function writePeriod({ min, max }: DateRange, withTime = false): string {
  const isOpen = Number.isNaN(timeOf(min)) || Number.isNaN(timeOf(max))
  const shares = (part: string) => !isOpen && formatDate(min, part) === formatDate(max, part)
  if (shares('dd MM yyyy')) return withTime ? `${writeDay(min, true)} – ${formatDate(max, 'HH:mm')}` : writeDay(min)
  const from = shares('yyyy') ? formatDate(min, withTime ? 'dd MMM, HH:mm' : 'dd MMM') : writeDay(min, withTime)
  const to = writeDay(max, withTime)
  return from || to ? `${from} – ${to}`.trim() : ''
}
