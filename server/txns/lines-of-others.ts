/** What colleagues have changed since a form was opened stays. Lists are sent whole and are joined, other fields are refused. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { displayText } from 'core/utils/vyx-template/display-text'
import { vyxUtility } from 'core/utils/vyx-utility'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { linesOf, valueOfField } from 'core/utils/vyx-utility/record-values'
import { createAnswers } from 'server/records/answers'
import { fieldId } from 'server/records/folder-plan'
import type { StoredRecord } from 'server/records/stored-record'
import type { RecordRow } from 'server/records/tables'
import { isEmpty, labelOf, storedValue } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { type Changes, dateOf, openRow, readChanges, readValue, writeValue } from './input'
import type { RecordRun } from './txn-run'

type Line = Record<string, unknown>

export type IsHidden = (field: FieldDef) => boolean

/** Forms tell under `before` what their lists were like, and from when that is. */
export function withLinesOfOthers(
  txn: RecordRun,
  row: RecordRow,
  fields: FieldDef[],
  changes: Changes,
  isHidden: IsHidden = () => false,
): Changes {
  const { folder, input } = txn
  const { before } = input
  if (!isPlainObject(before) || before.lastModified === row.lastModified) return changes
  const isTold = (field: FieldDef) => valueOfField(before, field) !== undefined
  const lists = fields.filter((field) => field.type === 'recordset' && changes.posted.has(fieldId(field)) && isTold(field))
  const merged = withOpenValues(row, changes)
  const unanswered = unansweredChanges(txn, fields)
  for (const field of lists) {
    const linesIn = (sent: Changes) => linesOf(readValue({ ...row, attributes: sent.attributes }, field))
    const isGuess = isHidden(field)
    const lines = joinedLines({
      known: isGuess ? [] : linesOf(storedValue(field, valueOfField(before, field), folder.values)),
      sent: isGuess ? [] : unanswered.filter(({ posted }) => posted.has(fieldId(field))).map(linesIn),
      ours: linesIn(changes),
      theirs: linesOf(readValue(row, field)),
      names: namingColumns(field),
    })
    if (!lines) {
      throw new Refusal(422, `Somebody else has changed "${labelOf(field)}" meanwhile. Open this once more and repeat your change.`)
    }
    writeValue(merged, field, lines.length ? lines : null)
  }
  return merged
}

const withOpenValues = (row: RecordRow, changes: Changes): Changes => ({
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
    const all = [...own, ...without(own, entered, holdsAll)]
    writeValue(merged, field, all.length ? all : null)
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
export function unansweredChanges({ folder, input }: RecordRun, fields: FieldDef[]): Changes[] {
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

interface Lists {
  /** The lines from which ours were made. */
  known: Line[]
  /** Those that were sent and never answered, the newest last. */
  sent: Line[][]
  ours: Line[]
  theirs: Line[]
  /** The columns that say which line it is. */
  names: string[]
}

/** Nothing where nobody knows any more which line is which. */
export function joinedLines({ known, sent, ours, theirs, names }: Lists): Line[] | undefined {
  if (areSame(theirs, known)) return ours
  const stored = sent.findLast((lines) => isStored(theirs, lines, known))
  if (stored) return mergedLines({ known: stored, ours, theirs, names })
  // A colleague may have changed a line by now that we have added.
  const isNamedLike = (line: Line) => (other: Line) =>
    !holdsAll(other, line) && names.every((column) => isSame(line[column], other[column]))
  const [added, others] = [ours, theirs].map((lines) => lines.slice(known.length))
  if (sent.length > 0 && added.some((line) => others.some(isNamedLike(line)))) return undefined
  return mergedLines({ known, ours, theirs, names })
}

/** Whether a list has what a save would have changed in it. */
function isStored(list: Line[], sent: Line[], known: Line[]): boolean {
  const [added, gone] = [without(known, sent, isSameLine), without(sent, known, isSameLine)]
  return without(list, added, holdsAll).length === 0 && without(list, gone, isSameLine).length === gone.length
}

function mergedLines({ known, ours, theirs, names }: Omit<Lists, 'sent'>): Line[] | undefined {
  if (areSame(ours, known)) return theirs
  // What is stored may be our own save, whose answer was lost.
  if (areSame(theirs, known) || areSame(theirs, ours)) return ours
  if (ours.length < known.length || theirs.length < known.length) return undefined
  // Another line may have come into its place.
  const isMixed = (line: Line, at: number) => {
    const sides = [ours[at], theirs[at]]
    const isAnother = (side: Line) => names.some((column) => !isSame(side[column], line[column]))
    return sides.every((side) => !isSameLine(side, line)) && sides.some(isAnother)
  }
  if (known.some(isMixed)) return undefined
  const both = known.map((line, at) => mergedLine(line, ours[at], theirs[at]))
  const added = theirs.slice(known.length)
  // A line that both sides have added is one line.
  return [...both, ...added, ...without(added, ours.slice(known.length), isSameLine)]
}

/** The values that a list does not have yet. Each of its own stands for one of them. */
function without<Value>(list: Value[], values: Value[], isAlike: (own: Value, value: Value) => boolean): Value[] {
  const left = [...list]
  return values.filter((value) => {
    const position = left.findIndex((own) => isAlike(own, value))
    if (position >= 0) left.splice(position, 1)
    return position < 0
  })
}

/** A stored line also has what the folder has computed in it. */
const holdsAll = (own: unknown, value: unknown) =>
  isPlainObject(own) && isPlainObject(value) ? Object.keys(value).every((column) => isSame(own[column], value[column])) : isSame(own, value)

function mergedLine(known: Line, ours: Line, theirs: Line): Line {
  const own = Object.keys({ ...known, ...ours }).filter((column) => !isSame(ours[column], known[column]))
  return { ...theirs, ...Object.fromEntries(own.map((column) => [column, ours[column]])) }
}

const isSame = (one: unknown, other: unknown) => vyxUtility.isEqual(one ?? null, other ?? null)

const isSameLine = (one: Line, other: Line) => Object.keys({ ...one, ...other }).every((column) => isSame(one[column], other[column]))

const areSame = (some: Line[], others: Line[]) => some.length === others.length && some.every((line, at) => isSameLine(line, others[at]))
