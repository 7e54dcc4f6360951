/** Reading a record: its own fields, the records that it picked, the ids of its choices. */
import { isPlainObject, isPresent } from './members'

type Values = Record<string, unknown>
type One<Row> = Row | readonly Row[] | null | undefined

/** The folder's own fields of a record, empty when it has none. */
export function valuesOf<Own extends object = Values>(record: { attributes?: { customFields?: Own } } | null | undefined): Own {
  return record?.attributes?.customFields ?? ({} as Own)
}

/** The first of the records that a picker holds. One that stands alone counts as well. */
export function firstPicked<Row>(value: One<Row>): Row | undefined {
  return ([value].flat() as (Row | null | undefined)[]).find(isPresent)
}

/** The id of a choice or of the first picked record, also where only the id is there. */
export function idOf<Id>(value: One<{ id?: Id }>): Id | undefined
export function idOf(value: unknown): unknown
export function idOf(value: unknown): unknown {
  const first = firstPicked(value)
  return isPlainObject(first) ? first.id : first
}

/** The lines of a list, whatever else may stand in its place. */
export function linesOf<Line extends object = Values>(value: readonly Line[] | null | undefined): Line[]
export function linesOf(value: unknown): Values[]
export function linesOf(value: unknown): Values[] {
  return Array.isArray(value) ? value.filter(isPlainObject) : []
}
