/** What the server counted, as the points of a chart. */
import type { ChartRow } from 'core/utils/vyx-reports-core'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { DateLike } from 'core/utils/vyx-utility/date-values'

export interface ChartPoint {
  time: number
  values: Record<string, number>
}

/** A value as it is, its difference from the one before, or the sum of all up to it. */
export type ReportType = 'rate' | 'deltaRate' | 'cumulative'

const nextValues: Record<ReportType, (value: number, before: number | undefined, sum: number) => number> = {
  rate: (value) => value,
  deltaRate: (value, before = value) => value - before,
  cumulative: (value, _before, sum) => sum + value,
}

export function chartPoints(rows: ChartRow[], type: ReportType): ChartPoint[] {
  const ids = Object.keys(rows[0] ?? {}).filter((id) => id !== 'date')
  const points: ChartPoint[] = []
  for (const [index, row] of rows.entries()) {
    const next = (id: string) => {
      const before = index > 0 ? countIn(rows[index - 1]!, id) : undefined
      return tidy(nextValues[type](countIn(row, id), before, points[index - 1]?.values[id] ?? 0))
    }
    points.push({ time: Date.parse(String(row.date)), values: Object.fromEntries(ids.map((id) => [id, next(id)])) })
  }
  return points
}

const countIn = (row: ChartRow, id: string) => Number((row[id] as { value: number }).value) || 0

/** 0.1 and 0.2 are 0.3. */
const tidy = (value: number) => Math.round(value * 1e6) / 1e6

/** Messages as rows, each at its time. Nothing here calls it yet. */
export function parseConvIdData<Row extends { msgDate: DateLike }>(rows: Row[]): (Row & { date: string })[] {
  return rows.map((row) => Object.assign(row, { date: getStringFromDate(row.msgDate) }))
}

/** "2017-03-05 09:04:00" on the clock of the device. */
const getStringFromDate = (date: DateLike): string => vyxUtility.formatDate(date, 'yyyy-MM-dd HH:mm:ss')
