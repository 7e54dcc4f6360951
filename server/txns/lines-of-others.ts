/** What colleagues have changed since a form was opened stays. Lists are sent whole and are joined, other fields are refused. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { displayText } from 'core/utils/vyx-template/display-text'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { linesOf, valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { createAnswers } from 'server/records/answers'
import { fieldId } from 'server/records/folder-plan'
import type { StoredRecord } from 'server/records/stored-record'
import type { RecordRow } from 'server/records/tables'
import { isEmpty, labelOf, storedValue } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { type Changes, dateOf, openRow, readChanges, readValue, type Valued, writeValue } from './input'
import { holdsAll, isSame, joinedLines, type Line, placeOfLine, without } from './joined-lines'
import type { RecordRun } from './txn-run'

export type IsHidden = (field: FieldDef) => boolean

type Sent = Pick<RecordRun, 'folder' | 'input'>

/** Forms tell under `before` what their lists were like, and from when that is. */
export function withLinesOfOthers(txn: Sent, row: Valued, fields: FieldDef[], changes: Changes, isHidden: IsHidden = () => false): Changes {
  const { folder, input } = txn
  const { before } = input
  if (!isPlainObject(before) || before.lastModified === row.lastModified) return changes
  const merged = withOpenValues(row, changes)
  const unanswered = unansweredChanges(txn, fields)
  for (const field of fields.filter((each) => each.type === 'recordset' && valueOfField(before, each) !== undefined)) {
    const isPosted = ({ posted }: Changes) => posted.has(fieldId(field))
    const linesIn = (sent: Changes) => linesOf(readValue({ ...row, attributes: sent.attributes }, field))
    const isGuess = isHidden(field)
    const lists = {
      known: isGuess ? [] : linesOf(storedValue(field, valueOfField(before, field), folder.values)),
      sent: isGuess ? [] : unanswered.filter(isPosted).map(linesIn),
      ours: linesIn(changes),
      theirs: linesOf(readValue(row, field)),
      names: namingColumns(field),
    }
    const lines = isPosted(changes) ? (joinedLines(lists) ?? refuseMixed(field)) : lists.theirs
    if (isPosted(changes)) writeValue(merged, field, lines.length ? lines : null)
    moveOverrides(merged, field, (at) => placeOfLine(lists, lines, at) ?? refuseMixed(field))
  }
  return merged
}

function refuseMixed(field: FieldDef): never {
  throw new Refusal(422, `Somebody else has changed "${labelOf(field)}" meanwhile. Open this once more and repeat your change.`)
}

/** What differs for one record alone stands under the place of its line or pick: "attributes.customFields.items[1].group[0]:12". */
function moveOverrides({ attributes }: Changes, field: FieldDef, placeOf: (at: number) => number) {
  if (!attributes.overrides) return
  const moved = (place: string) =>
    place.startsWith(`${fieldPath(field)}[`) ? place.replace(/\[(\d+)/, (_found, at) => `[${placeOf(Number(at))}`) : place
  attributes.overrides = Object.fromEntries(Object.entries(attributes.overrides).map(([place, value]) => [moved(place), value]))
}

const withOpenValues = (row: Valued, changes: Changes): Changes => ({
  ...changes,
  attributes: openRow({ ...row, attributes: changes.attributes }).attributes,
})

const holdsSeveral = ({ type, allowMultiple, allowMultipleSelection }: FieldDef) =>
  type === 'recordset' || allowMultiple === true || allowMultipleSelection === true

/**
 * Who edits several records at once sees none of their lists: what he enters joins what each of them has. It takes the place of lines
 * that he has sent before and got no answer to.
 */
export function withOwnLists(row: RecordRow, fields: FieldDef[], changes: Changes, unanswered: Changes[]): Changes {
  const merged = withOpenValues(row, changes)
  for (const field of fields.filter((each) => holdsSeveral(each) && changes.posted.has(fieldId(each)))) {
    const sent = unanswered.map(({ attributes }) => linesOf(readValue({ ...row, attributes }, field)))
    const stored = [readValue(row, field) ?? []].flat() as Line[]
    const own = field.type === 'recordset' ? withoutSent(stored, sent, namingColumns(field)) : stored
    const entered = [readValue({ ...row, attributes: changes.attributes }, field) ?? []].flat()
    const all = [...own, ...without(own, entered, holdsAll)] as Line[]
    writeValue(merged, field, all.length ? all : null)
    const placeOf = (line: Line) =>
      Math.max(
        all.indexOf(line),
        own.findIndex((each) => holdsAll(each, line)),
      )
    moveOverrides(merged, field, (at) => placeOf(entered[at] as Line))
  }
  return merged
}

/** Added lines stand at the end. One that names more than was entered has been there before. */
function withoutSent(stored: Line[], sent: Line[][], names: string[]): Line[] {
  const isAdded = (lines: Line[]) => {
    const last = stored.slice(-lines.length)
    const isOurs = (line: Line, at: number) => holdsAll(last[at], line) && names.every((column) => isSame(last[at]![column], line[column]))
    return lines.length > 0 && lines.every(isOurs)
  }
  const added = sent.findLast(isAdded)
  return added ? stored.slice(0, -added.length) : stored
}

/** Forms and sheets also tell what stood in the fields that were entered. The person decides whose value counts. */
export function refuseReplacing(txn: RecordRun, row: RecordRow, fields: FieldDef[], changes: Changes) {
  const { folder, input } = txn
  const { before } = input
  if (!isPlainObject(before) || before.lastModified === row.lastModified) return
  const valueIn = (sent: Changes, field: FieldDef) => readValue({ ...row, ...sent }, field)
  const unanswered = unansweredChanges(txn, fields)
  const isHidden = hiddenFrom(txn, row)
  const replaced = fields.filter((field) => {
    const id = fieldId(field)
    const told = valueOfField(before, field)
    if (told === undefined || field.type === 'recordset' || !changes.posted.has(id)) return false
    if (isHidden(field)) return true
    const known = id === 'txnDate' ? dateOf(folder, field, told) : storedValue(field, told, folder.values)
    const sent = unanswered.filter(({ posted }) => posted.has(id)).map((each) => valueIn(each, field))
    return isReplaced(valueIn(changes, field), [known, ...sent], readValue(row, field))
  })
  if (!replaced.length) return
  const seen = recordAsSeen(txn, row)
  const entered = replaced.map((field) => {
    const text = displayText(field, valueOfField(seen, field), folder.values.timezone)
    return `"${[labelOf(field), text].filter(Boolean).join(': ')}"`
  })
  throw new Refusal(409, `Somebody else has entered ${entered.join(', ')} meanwhile. Save again to keep yours.`)
}

/** Who may change a field need not see what stands in it. */
function recordAsSeen({ system, folder, records, store }: RecordRun, row: RecordRow) {
  const record = records.find(({ id }) => id === row.id)!
  return createAnswers(system.doctypes, folder, store.records)(record)
}

/** What somebody tells of a value that he does not see is a guess, and no answer may say whether it is right. */
export function hiddenFrom(txn: RecordRun, row: RecordRow): IsHidden {
  let seen: StoredRecord | undefined
  return (field) => {
    if (isEmpty(readValue(row, field))) return false
    seen ??= recordAsSeen(txn, row)
    return valueOfField(seen, field) === undefined
  }
}

/** More answers than that are not lost in a row. */
const mostUnanswered = 10

/**
 * What the same person has sent before and never got an answer to, the newest last. It may be stored, and is then no colleague's.
 * What cannot be read was refused.
 */
export function unansweredChanges({ folder, input }: Sent, fields: FieldDef[]): Changes[] {
  const before = isPlainObject(input.before) ? input.before : {}
  return linesOf(before.unanswered)
    .slice(-mostUnanswered)
    .flatMap((sent) => {
      try {
        return readChanges(folder, fields, sent)
      } catch (failure) {
        if (failure instanceof Refusal) return []
        throw failure
      }
    })
}

/** A whole record is deleted as somebody has seen it. */
export function refuseDeletingUnseen({ input }: RecordRun, rows: RecordRow[]) {
  const { before } = input
  if (!isPlainObject(before) || rows.every(({ lastModified }) => lastModified === before.lastModified)) return
  throw new Refusal(409, 'Somebody else has changed this meanwhile. Look at it, and delete it again if it shall go.')
}

/** Whether it is neither what we knew nor what we have sent. Of a range only the ends count that were sent. */
function isReplaced(ours: unknown, known: unknown[], theirs: unknown): boolean {
  if (!isPlainObject(ours)) return ![ours, ...known].some((value) => isSame(value, theirs))
  const partAt = (key: string) => (value: unknown) => (isPlainObject(value) ? value[key] : undefined)
  return Object.keys(ours).some((key) => isReplaced(ours[key], known.map(partAt(key)), partAt(key)(theirs)))
}

/** Lines have no number of their own. By these columns people tell them apart; figures, dates and switches change in the same line. */
const namingTypes = ['text', 'tel', 'textarea', 'select', 'docpicker', 'radio']

const namingColumns = ({ recordDef }: FieldDef) =>
  (recordDef ?? []).filter(({ type }) => namingTypes.includes(type ?? 'text')).map((column) => fieldId(column))
