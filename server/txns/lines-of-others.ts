/** A form sends a list whole. What colleagues have changed in it since the form was opened stays. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { linesOf, valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldId } from 'server/records/folder-plan'
import type { RecordRow } from 'server/records/tables'
import { labelOf, storedValue } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { type Changes, openRow, readValue, writeValue } from './input'
import type { RecordRun } from './txn-run'

type Line = Record<string, unknown>

/** Forms tell under `before` what their lists were like, and from when that is. */
export function withLinesOfOthers({ folder, input }: RecordRun, row: RecordRow, fields: FieldDef[], changes: Changes): Changes {
  const { before } = input
  if (!isPlainObject(before) || before.lastModified === row.lastModified) return changes
  const lists = fields.filter((field) => field.type === 'recordset' && changes.posted.has(fieldId(field)))
  const merged = { ...changes, attributes: openRow({ ...row, attributes: changes.attributes }).attributes }
  for (const field of lists) {
    const known = linesOf(storedValue(field, valueOfField(before, field), folder.values))
    const ours = linesOf(readValue({ ...row, attributes: changes.attributes }, field))
    const lines = mergedLines(known, ours, linesOf(readValue(row, field)))
    if (!lines) {
      throw new Refusal(422, `Somebody else has changed "${labelOf(field)}" meanwhile. Open this once more and repeat your change.`)
    }
    writeValue(merged, field, lines.length ? lines : null)
  }
  return merged
}

/** Nothing where both sides changed the list and one of them took lines out: nobody knows any more which line is which. */
export function mergedLines(known: Line[], ours: Line[], theirs: Line[]): Line[] | undefined {
  if (areSame(ours, known)) return theirs
  if (areSame(theirs, known)) return ours
  if (ours.length < known.length || theirs.length < known.length) return undefined
  const both = known.map((line, at) => mergedLine(line, ours[at], theirs[at]))
  return [...both, ...theirs.slice(known.length), ...ours.slice(known.length)]
}

function mergedLine(known: Line, ours: Line, theirs: Line): Line {
  const own = Object.keys({ ...known, ...ours }).filter((column) => !isSame(ours[column], known[column]))
  return { ...theirs, ...Object.fromEntries(own.map((column) => [column, ours[column]])) }
}

const isSame = (one: unknown, other: unknown) => vyxUtility.isEqual(one ?? null, other ?? null)

const areSame = (some: Line[], others: Line[]) =>
  some.length === others.length &&
  some.every((line, at) => Object.keys({ ...line, ...others[at] }).every((column) => isSame(line[column], others[at][column])))
