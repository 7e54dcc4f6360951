/** The cells of a report as SQL over a row of `rowSource`: shown, added up, grouped and sorted. */
import type { AggregateOperation, ReportColumn } from 'core/utils/vyx-reports-core'
import { isEmpty } from 'server/records/values'
import type { CompiledText } from './columns'

export interface Cell {
  column: ReportColumn
  /** Missing where a column has nothing to compute. */
  value?: CompiledText
  /** The same as rows show it and totals add it up. */
  counted?: CompiledText
  /** The columns of a group share its total. */
  groupBy?: CompiledText[]
}

/** A record counts once, however many lines it has. */
export const onFirstLine = (value: CompiledText): CompiledText => ({ ...value, sql: `(case when "at" = 1 then ${value.sql} end)` })

const aggregates: Record<AggregateOperation, (value: string) => string> = {
  sum: (value) => `sum(${value})`,
  avg: (value) => `avg(${value})`,
  count: (value) => `count(${value})`,
  min: (value) => `min(${value})`,
  max: (value) => `max(${value})`,
}

/** Only numbers can be added up, whatever type the column says it has. */
export function aggregate(op: AggregateOperation, { sql, type }: CompiledText): string {
  const addsUp = op === 'sum' || op === 'avg'
  if (!addsUp) return aggregates[op](type === 'boolean' && op !== 'count' ? `(${sql})::text` : sql)
  return aggregates[op](asNumber({ sql, type }))
}

export const asNumber = ({ sql, type }: Pick<CompiledText, 'sql' | 'type'>) => (type === 'number' ? sql : `vyx_number((${sql})::text)`)

export const sortKey = ({ sql, type }: CompiledText): string => (type === 'string' ? `lower(${sql})` : sql)

export const groupKey = (texts: CompiledText[]): string => `jsonb_build_array(${texts.map(asJson).join(', ')})::text`

/** A text constant has no type of its own. */
export const asJson = ({ sql, type }: CompiledText): string =>
  `to_jsonb(${type === 'string' || type === 'null' || !type ? `(${sql})::text` : sql})`

/** A stored value that no field declares, as it is. */
export function storedValue(path: string[]): CompiledText {
  const steps = path.slice(1).map((step) => `'${step.replaceAll("'", "''")}'`)
  return { sql: `attributes -> ${steps.join(' -> ')}`, type: 'json', reads: [], fields: [], lists: [] }
}

/** Moments come on the clock of the business. They are sent like those of records. */
export function sentValue({ type }: CompiledText, value: unknown): unknown {
  const isMoment = (type === 'date' || type === 'variable') && typeof value === 'string' && /^\d{4}-\d\d-\d\dT.*[+-]\d\d:\d\d$/.test(value)
  return isMoment ? new Date(value).toISOString() : isEmpty(value) ? null : value
}
