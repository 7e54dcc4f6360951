/** What colleagues have changed since a form was opened stays. Lists are sent whole and are joined, other fields are refused. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { displayText } from 'core/utils/vyx-template/display-text'
import { vyxUtility } from 'core/utils/vyx-utility'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { linesOf, valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldId } from 'server/records/folder-plan'
import type { RecordRow } from 'server/records/tables'
import { fieldTypeOf, labelOf, pickedFolder, storedValue } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { type Changes, dateOf, openRow, readValue, writeValue } from './input'
import type { RecordRun } from './txn-run'

type Line = Record<string, unknown>

/** Forms tell under `before` what their lists were like, and from when that is. */
export function withLinesOfOthers({ folder, input }: RecordRun, row: RecordRow, fields: FieldDef[], changes: Changes): Changes {
  const { before } = input
  if (!isPlainObject(before) || before.lastModified === row.lastModified) return changes
  const isTold = (field: FieldDef) => valueOfField(before, field) !== undefined
  const lists = fields.filter((field) => field.type === 'recordset' && changes.posted.has(fieldId(field)) && isTold(field))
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

/** Forms and sheets also tell what stood in the fields that were entered. The person decides whose value counts. */
export function refuseReplacing({ folder, input }: RecordRun, row: RecordRow, fields: FieldDef[], changes: Changes) {
  const { before } = input
  if (!isPlainObject(before) || before.lastModified === row.lastModified) return
  const ours = { ...row, ...changes }
  const replaced = fields.filter((field) => {
    const told = valueOfField(before, field)
    if (told === undefined || field.type === 'recordset' || !changes.posted.has(fieldId(field))) return false
    const known = fieldId(field) === 'txnDate' ? dateOf(folder, field, told) : storedValue(field, told, folder.values)
    return isReplaced(readValue(ours, field), known, readValue(row, field))
  })
  if (!replaced.length) return
  const entered = replaced.map(
    (field) => `"${[labelOf(field), plainText(folder, field, readValue(row, field))].filter(Boolean).join(': ')}"`,
  )
  throw new Refusal(409, `Somebody else has entered ${entered.join(', ')} meanwhile. Save again to keep yours.`)
}

/** Records have names, which would have to be read first. */
function plainText({ values }: RecordRun['folder'], field: FieldDef, stored: unknown): string {
  if (pickedFolder(field)) return ''
  const sent = fieldTypeOf(field).send?.(stored, field, () => ({ id: 0 })) ?? stored
  return displayText(field, sent, values.timezone)
}

/** A whole record is deleted as somebody has seen it. */
export function refuseDeletingUnseen({ input }: RecordRun, rows: RecordRow[]) {
  const { before } = input
  if (!isPlainObject(before) || rows.every(({ lastModified }) => lastModified === before.lastModified)) return
  throw new Refusal(409, 'Somebody else has changed this meanwhile. Look at it, and delete it again if it shall go.')
}

/** Of a range only the ends count that were sent. */
function isReplaced(ours: unknown, known: unknown, theirs: unknown): boolean {
  if (!isPlainObject(ours)) return !isSame(theirs, known) && !isSame(theirs, ours)
  const parts = [known, theirs].map((value) => (isPlainObject(value) ? value : {}))
  return Object.keys(ours).some((key) => isReplaced(ours[key], parts[0]![key], parts[1]![key]))
}

/** Nothing where both sides changed the list and one of them took lines out: nobody knows any more which line is which. */
export function mergedLines(known: Line[], ours: Line[], theirs: Line[]): Line[] | undefined {
  if (areSame(ours, known)) return theirs
  // What is stored may be our own save, whose answer was lost.
  if (areSame(theirs, known) || areSame(theirs, ours)) return ours
  if (ours.length < known.length || theirs.length < known.length) return undefined
  const both = known.map((line, at) => mergedLine(line, ours[at], theirs[at]))
  const added = theirs.slice(known.length)
  return [...both, ...added, ...withoutThese(added, ours.slice(known.length))]
}

/** A line that both sides have added is one line. */
function withoutThese(added: Line[], lines: Line[]): Line[] {
  const left = [...added]
  return lines.filter((line) => {
    const position = left.findIndex((each) => areSame([each], [line]))
    if (position >= 0) left.splice(position, 1)
    return position < 0
  })
}

function mergedLine(known: Line, ours: Line, theirs: Line): Line {
  const own = Object.keys({ ...known, ...ours }).filter((column) => !isSame(ours[column], known[column]))
  return { ...theirs, ...Object.fromEntries(own.map((column) => [column, ours[column]])) }
}

const isSame = (one: unknown, other: unknown) => vyxUtility.isEqual(one ?? null, other ?? null)

const areSame = (some: Line[], others: Line[]) =>
  some.length === others.length &&
  some.every((line, at) => Object.keys({ ...line, ...others[at] }).every((column) => isSame(line[column], others[at][column])))
