/** The time of a chart in parts: hours, days, weeks, months or quarters of the business clock. */
import { timezoneToOffset } from 'core/utils/vyx-utility/business-time'
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import { type TimeInterval, utcDay, utcHour, utcMonday, utcMonth } from 'd3-time'
import { Refusal, unreadable } from 'server/refusal'

/** From one moment up to another, which does not belong to it. */
export interface Period {
  from: number
  to: number
}

const units: Record<string, TimeInterval> = {
  '1D': utcHour,
  '1W': utcDay,
  '1M': utcDay,
  '3Md': utcDay,
  '3Mw': utcMonday,
  '6M': utcMonth,
  '1Ym': utcMonth,
  '1Yq': utcMonth.every(3)!,
}

const mostPeriods = 750
const longest = 20 * 366 * oneDayInMS

/** The first one may be cut by the beginning of the window. */
export function periodsOf(range: unknown, window: Period, timezone: string): Period[] {
  const unit = typeof range === 'string' && Object.hasOwn(units, range) ? units[range] : undefined
  if (!unit || !(window.from < window.to)) throw unreadable()
  const offset = timezoneToOffset(timezone, 0) * 60_000
  const shown = (time: number) => new Date(time - offset)
  const starts = window.to - window.from > longest ? [] : unit.range(unit.floor(shown(window.from)), shown(window.to))
  if (!starts.length || starts.length > mostPeriods) throw new Refusal(422, 'Choose a shorter time or a longer interval.')
  return starts.map((start, index) => ({
    from: Math.max(start.getTime() + offset, window.from),
    to: index + 1 < starts.length ? starts[index + 1].getTime() + offset : window.to,
  }))
}

/** The position of the period in which a moment lies, or -1. */
export const periodAt = (periods: Period[], time: number) => periods.findIndex(({ from, to }) => from <= time && time < to)
