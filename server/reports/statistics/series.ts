/** What a chart draws: a value for each period and person. */
import type { ChartAnswer, ChartRow } from 'core/utils/vyx-reports-core'
import type { Period } from './periods'

export interface Series {
  id: number | string
  name: string
  /** One for each period. */
  values: number[]
}

export const mostSeries = 50
/** Guard 2 comes before Guard 10. */
const byName = new Intl.Collator('en', { numeric: true })

export function chartOf(periods: Period[], all: Series[], picked: number[] = []): ChartAnswer {
  const shown = chosen(all, picked).sort((one, other) => byName.compare(one.name, other.name) || Number(one.id) - Number(other.id))
  const rows = periods.map(({ from }, index): ChartRow => {
    const values = shown.map(({ id, values }) => [id, { value: roundTo2(values[index]) }])
    return { ...Object.fromEntries(values), date: new Date(from).toISOString() }
  })
  return { result: [{ vyx_get_employees_report: rows }], series: shown.map(({ id, name }) => ({ id, name })), of: all.length }
}

/** Of too many: those who were picked, else those with the most. */
function chosen(all: Series[], picked: number[]): Series[] {
  if (all.length <= mostSeries) return [...all]
  const wanted = all.filter(({ id }) => picked.includes(Number(id)))
  if (wanted.length) return wanted.slice(0, mostSeries)
  const total = ({ values }: Series) => values.reduce((sum, value) => sum + value, 0)
  const totals = new Map(all.map((series) => [series, total(series)]))
  return [...all].sort((one, other) => totals.get(other)! - totals.get(one)!).slice(0, mostSeries)
}

const roundTo2 = (value: number) => Math.round(value * 100) / 100
