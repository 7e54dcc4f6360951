/** The values of a chart as one question to the database: a row for each period and group. */

import { asNumber } from '../cell-sql'
import type { CompiledText } from '../columns'
import type { RowQuestion } from '../part-reader'
import type { Period } from './periods'
import { mostSeries } from './series'

interface Sums {
  /** The columns that are added up or counted. */
  measures: { column: string; operation: string }[]
  periods: Period[]
  /** The column by whose values the records are told apart, and the one that names them. */
  group?: { key: string; name: string }
  /** Of these columns only some values count. */
  picks: { column: string; values: string[] }[]
  /** The records are those of their month and year, whatever their date says. */
  months?: MonthColumns
}

interface MonthColumns {
  month: string
  year: string
  /** The first month counts as a whole, though the window cuts it. */
  areWhole: boolean
}

/** `v0` is the value of the first measure. */
export interface SumRow extends Record<`v${number}`, number | null> {
  /** The period, counted from 1. */
  part: number
  /** Empty where the record has no such value, and where there are no groups. */
  key: string
  name: string | null
  /** How many groups there are. Of very many those with the most are read. */
  of: number
}

export const operations: Record<string, (value: CompiledText) => string> = {
  sum: (value) => `sum(${asNumber(value)})`,
  avg: (value) => `avg(${asNumber(value)})`,
  count: ({ sql }) => `count(${sql})`,
  wff: (value) => valueAtEnd(value, 'asc'),
  wfl: (value) => valueAtEnd(value, 'desc'),
}

const valueAtEnd = (value: CompiledText, order: 'asc' | 'desc') =>
  `(array_agg(${asNumber(value)} order by "txnDate" ${order}, id ${order}, at ${order}) filter (where ${asNumber(value)} is not null))[1]`

export function sumsOverTime({ measures, periods, group, picks, months }: Sums): RowQuestion {
  return {
    where(param) {
      const [from, to] = [periods[0].from, periods.at(-1)!.to].map((time) => `${param(new Date(time).toISOString())}::timestamptz`)
      const date = months ? monthDate(storedText('month'), storedText('year')) : 'txn_date'
      return `${date} >= ${months?.areWhole ? `date_trunc('month', ${from})` : from} and ${date} < ${to}`
    },
    write(columns, param) {
      const text = (column: string) => `(${columns[column].sql})::text`
      const date = months ? monthDate(text(months.month), text(months.year)) : '"txnDate"'
      const starts = param(periods.map(({ from }) => new Date(from).toISOString()))
      const values = measures.map(({ column, operation }, at) => `${operations[operation](columns[column])}::float8 as v${at}`)
      const chosen = picks.map(({ column, values }) => `${text(column)} = any(${param(values)}::text[])`)
      const [key, name] = group ? [`coalesce(${text(group.key)}, '')`, text(group.name)] : [`''::text`, 'null::text']
      return {
        before: `with found as (
          select greatest(1, width_bucket(${date}, ${starts}::timestamptz[])) as part, ${key} as key, min(${name}) as name, ${values}`,
        after: `where ${['true', ...chosen].join(' and ')} group by 1, 2)
          select found.*, "of" from found
          join (select key, (count(*) over ())::int as "of", row_number() over (order by sum(v0) desc nulls last, key) as place
            from found group by key) as ranked using (key)
          where place <= ${mostSeries} order by part`,
      }
    },
  }
}

const storedText = (id: string) => `attributes #>> '{customFields,${id}}'`

/** Nothing where somebody has stored a month that no calendar has: the chart shows the others. */
const monthDate = (month: string, year: string) =>
  `case when vyx_number(${month}) between 1 and 12 and vyx_number(${year}) between 1 and 9999
    then make_timestamptz(trunc(vyx_number(${year}))::int, trunc(vyx_number(${month}))::int, 1, 0, 0, 0) end`
