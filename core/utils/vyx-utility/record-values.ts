/** Reading a record: its own fields, the records that it picked, the ids of its choices. */
import { isPlainObject, isPresent } from './members'
import { getObjectValueByKey } from './record-paths'
import { type FieldDef, fieldPath } from './records'

type Values = Record<string, unknown>
type One<Row> = Row | readonly Row[] | null | undefined
type Holding<Own> = { attributes?: { customFields?: Own | null } | null }

/** The folder's own fields of a record, empty when it has none. */
export function valuesOf<Own extends object>(record: Holding<Own> | null | undefined): Own
export function valuesOf(record: unknown): Values
export function valuesOf(record: unknown): Values {
  return (record as Holding<Values> | null | undefined)?.attributes?.customFields ?? {}
}

/** What a record has in one of its fields, wherever that lies. */
export const valueOfField = <Value = unknown>(record: unknown, field: FieldDef) => getObjectValueByKey<Value>(record, fieldPath(field))

/** What somebody is called. The name of his record may be his login. */
export function personName(person: { name?: unknown } | null | undefined): string {
  return String(valuesOf(person).employeeName || person?.name || '')
}

/** The first of the records that a picker holds. One that stands alone counts as well, ids alone do not. */
export function firstPicked<Row extends object>(value: One<Row | string | number>): Row | undefined
export function firstPicked(value: unknown): Values | undefined
export function firstPicked(value: unknown): Values | undefined {
  return [value].flat().find(isPlainObject)
}

/** The id of a choice or of the first picked record, also where only the id is there. */
export function idOf<Id>(value: One<Id | { id?: Id }>): Id | undefined {
  const first = ([value].flat() as unknown[]).find(isPresent)
  return (isPlainObject(first) ? first.id : first) as Id | undefined
}

/** The lines of a list, whatever else may stand in its place. */
export function linesOf<Line extends object = Values>(value: readonly Line[] | null | undefined): Line[]
export function linesOf(value: unknown): Values[]
export function linesOf(value: unknown): Values[] {
  return Array.isArray(value) ? value.filter(isPlainObject) : []
}
