import { isPlainObject } from 'core/utils/vyx-utility/members'
import { unreadable } from 'server/refusal'

/** The body as a record. */
export function recordIn(body: unknown): Record<string, unknown> {
  if (!isPlainObject(body)) throw unreadable()
  return body
}

/** The named texts of a body. A number counts as its digits, a missing one as empty; anything else is no text. */
export function textsIn<Name extends string>(body: unknown, ...names: Name[]): Record<Name, string> {
  const record = recordIn(body)
  return Object.fromEntries(names.map((name) => [name, textOf(record[name])])) as Record<Name, string>
}

function textOf(value: unknown): string {
  if (value === undefined || value === null) return ''
  if (typeof value !== 'string' && typeof value !== 'number') throw unreadable()
  return String(value).slice(0, 1000)
}

/** A business or record id as clients send it: a number or its digits. Nothing when it is missing. */
export function idIn(value: unknown): number | undefined {
  if (value === undefined || value === null || value === '') return undefined
  const id = typeof value === 'object' ? Number.NaN : Number(value)
  if (!Number.isSafeInteger(id) || id < 0) throw unreadable()
  return id
}

/** The answer of a list route that sends everything at once. */
export const wholeList = <Row extends object>(rows: Row[]) => ({
  result: rows.map((row) => ({ ...row, rowCount: rows.length })),
  rowCount: rows.length,
})
