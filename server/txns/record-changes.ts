/** Creating, changing and deleting records of any kind of folder. Functions of single kinds build on these. */
import { computedFields } from 'core/brxl/components/txns/txn-plan'
import { askFolder, type FieldDef } from 'core/lib/vyx-doctypes'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { evaluate } from 'server/instance/outside-answers'
import { storeUniqueValues, takenRefusal, uniqueFields } from 'server/instance/unique-values'
import { startOfDay } from 'server/records/dates'
import { openableFile } from 'server/records/file-access'
import { fileFields, filesIn } from 'server/records/file-fields'
import { fieldId } from 'server/records/folder-plan'
import { picksIn } from 'server/records/records'
import { inTurns } from 'server/records/rule-budget'
import type { StoredRecord } from 'server/records/stored-record'
import type { Attributes, RecordRow, RowChange } from 'server/records/tables'
import { columnsOf, isEmpty, labelOf, pickedFolder, refuseTooLong, shortened } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { computeFields, formFields, judgeFields, runActions, subjectOf, wholeRecord, withDefaults } from './computing'
import { refuseFilesOfOthers } from './files-of-others'
import { type Changes, mergeChanges, readChanges, readValue } from './input'
import { hiddenFrom, refuseDeletingUnseen, refuseReplacing, unansweredChanges, withLinesOfOthers, withOwnLists } from './lines-of-others'
import { hiddenPicks } from './picks-of-partners'
import { dropComputed, refuseInvalid, refuseLocked, refuseNameless } from './rules'
import type { RecordRun } from './txn-run'

/** What the function itself decides, whatever was posted. Values without a field stand under `attributes`. */
export type Given = Partial<Pick<RecordRow, 'id' | 'type' | 'name' | 'txnDate' | 'createdBy'>> & { attributes?: Attributes }

/** Makes one new record from the input. */
export async function createRecord(txn: RecordRun, given: Given = {}): Promise<StoredRecord[]> {
  const { folder } = txn
  const fields = formFields(txn)
  const changes = readChanges(folder, fields, txn.input, !txn.session)
  refuseLongName(txn, fields, changes)
  refuseLongTexts(txn, fields, changes)
  await refuseMissingPicks(txn, fields, changes)
  await refuseForeignFiles(txn, changes)
  const empty = await emptyRow(txn, given)
  let row = mergeChanges(empty, changes)
  row = withGiven(await withDefaults(txn, row, fields, changes.posted), given)
  row = await dropComputed(txn, { fields, posted: changes.posted, after: row })
  // What the actions assign may end a computation that has to take place once.
  row = await computeFields(txn, row, fields)
  if (txn.plan.actions) row = await computeFields(txn, await runActions(txn, row, txn.input), fields)
  const change = { fields, posted: changes.posted, after: row }
  await refuseLocked(txn, change)
  await refuseInvalid(txn, change)
  refuseNameless(txn, row)
  return keep(txn, [row])
}

/** Changes the records by the input. */
export async function editRecords(txn: RecordRun, given: Given = {}): Promise<StoredRecord[]> {
  if (!txn.records.length) throw new Refusal(422, 'Choose at least one record.')
  const change = txn.plan.isStep ? moveRecord : editRecord
  const fields = fieldsToChange(txn)
  const changes = readChanges(txn.folder, fields, txn.input, !txn.session)
  refuseLongName(txn, fields, changes)
  refuseLongTexts(txn, fields, changes)
  await refuseMissingPicks(txn, fields, changes)
  await refuseForeignFiles(txn, changes)
  const rows: RecordRow[] = []
  const isForSeveral = txn.session !== undefined && txn.plan.takesForm && txn.records.length > 1
  const unanswered = isForSeveral ? unansweredChanges(txn, fields) : []
  for await (const [, before] of inTurns(rowsOf(txn))) {
    const own = isForSeveral ? withOwnLists(before, fields, changes, unanswered) : changes
    rows.push(await nameRecord(txn, before, () => change(txn, before, fields, own, given)))
  }
  return keep(txn, rows)
}

async function editRecord(txn: RecordRun, before: RecordRow, inputFields: FieldDef[], changes: Changes, given: Given): Promise<RecordRow> {
  const { posted } = changes
  const fields = txn.plan.takesForm ? inputFields : formFields(txn)
  refuseReplacing(txn, before, fields, changes)
  const joined = withLinesOfOthers(txn, before, fields, changes, hiddenFrom(txn, before))
  let row = withGiven(mergeChanges(before, joined), given)
  row = await dropComputed(txn, { fields, posted, before, after: row })
  row = await runActions(txn, row, txn.input)
  row = await computeFields(txn, await withWhatFollows(txn, fields, { before, after: row }), fields)
  const change = { fields, posted, before, after: row }
  await refuseLocked(txn, change)
  await refuseInvalid(txn, change)
  return row
}

async function withWhatFollows(txn: RecordRun, fields: FieldDef[], change: Required<RowChange>): Promise<RecordRow> {
  const { row = change.after, filledAnew = [] } = (await txn.system.workOf(txn.folder).followed?.(txn, change)) ?? {}
  if (!filledAnew.length) return row
  const filled = valuesOf(await computeFields(txn, row, fields, true))
  const customFields = { ...valuesOf(row), ...Object.fromEntries(filledAnew.map((id) => [id, filled[id]])) }
  return { ...row, attributes: { ...row.attributes, customFields } }
}

/** A step stores what it assigns and the input that it asks for. Nothing else is computed: prices may have changed since. */
async function moveRecord(txn: RecordRun, before: RecordRow, asked: FieldDef[], changes: Changes, given: Given): Promise<RecordRow> {
  const after = withGiven(await runActions(txn, mergeChanges(before, changes), txn.input), given)
  if (asked.length) judgeFields(txn, asked, await wholeRecord(txn, after))
  await refuseInvalid(txn, { fields: asked, posted: changes.posted, before, after })
  return after
}

/** Marks the records as deleted. Their unique values are free again. */
export async function deleteRecords(txn: RecordRun): Promise<StoredRecord[]> {
  if (!txn.records.length) throw new Refusal(422, 'Choose at least one record.')
  const rows = rowsOf(txn)
  refuseDeletingUnseen(txn, rows)
  return keep(
    txn,
    rows.map((row) => ({ ...row, deleted: true })),
  )
}

/** What runs a transaction without a function of its own. Without a form and assignments nothing changes. */
export async function applyActions(txn: RecordRun): Promise<StoredRecord[]> {
  if (!txn.plan.actions && !txn.plan.takesForm) return txn.records
  return txn.records.length ? editRecords(txn) : createRecord(txn)
}

function fieldsToChange(txn: RecordRun): FieldDef[] {
  const { system, folder, plan, txnId } = txn
  if (plan.takesForm) return formFields(txn, txn.records[0])
  return askFolder<FieldDef[]>(system.doctypes, folder.args, folder.id, 'userInputFields', { txnId }) ?? []
}

function rowsOf({ store, records }: RecordRun): RecordRow[] {
  return records.map((record) => store.records.originOf(record)!.row)
}

async function emptyRow({ session, folder, store }: RecordRun, given: Given): Promise<RecordRow> {
  const now = new Date().toISOString()
  const { timezone } = folder.values
  return {
    id: given.id ?? (await store.drawIds(1))[0],
    type: given.type ?? folder.id,
    name: null,
    txnDate: folder.row?.disableTxnDateSelection ? now : startOfDay(now, timezone)!,
    createdBy: session?.userId ?? null,
    creationDate: now,
    lastModified: now,
    ownerBusinessId: folder.ownerBusinessId,
    deleted: false,
    attributes: { customFields: {} },
  }
}

function withGiven(row: RecordRow, { id: _id, attributes, ...columns }: Given): RecordRow {
  const customFields = { ...valuesOf(row), ...attributes?.customFields }
  return { ...row, ...columns, attributes: { ...row.attributes, ...attributes, customFields } }
}

/** Several records succeed together or not at all, so the refusal says which one it was. */
async function nameRecord<Result>({ folder, records }: RecordRun, { id }: RecordRow, work: () => Promise<Result>): Promise<Result> {
  try {
    return await work()
  } catch (failure) {
    if (!(failure instanceof Refusal) || records.length < 2) throw failure
    throw new Refusal(failure.status, `${folder.label} ${id}: ${failure.message}`)
  }
}

/** What the folder computes, and what the server gives by itself, is cut in the end: nobody could enter less. */
function refuseLongName(txn: RecordRun, fields: FieldDef[], { name }: Changes) {
  const field = fields.find((each) => fieldId(each) === 'name')
  if (!name || !field || !txn.session || computedFields(txn.folder).has('name')) return
  // Forms send what was stored along with what was changed.
  if (!rowsOf(txn).some((row) => row.name === name)) refuseTooLong(field, name)
}

/** In letters. Each search reads all of them. */
const longestText = 100_000
/** A layout may bring its pictures along. */
const layouts = ['printPreviewTemplate']

/** What is stored already may stay, also in lists, which are sent whole. */
function refuseLongTexts(txn: RecordRun, fields: FieldDef[], { attributes, posted }: Changes) {
  if (!txn.session) return
  for (const field of fields.filter((each) => posted.has(fieldId(each)) && !layouts.includes(fieldId(each)))) {
    const long = longTextsIn(readValue({ attributes }, field))
    if (!long.length) continue
    const known = new Set(rowsOf(txn).flatMap((row) => longTextsIn(readValue(row, field))))
    if (long.some((text) => !known.has(text)))
      throw new Refusal(422, `${labelOf(field)} may have up to ${longestText.toLocaleString('en')} letters.`)
  }
}

function longTextsIn(value: unknown): string[] {
  if (typeof value === 'string') return value.length > longestText ? [value] : []
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(longTextsIn) : []
}

/** Picked records must exist in the picker's folder of the same business. What a record refers to already may be deleted. */
async function refuseMissingPicks(txn: RecordRun, fields: FieldDef[], { attributes, posted }: Changes) {
  const { store, folder, session } = txn
  // The server takes ids from records that it has found.
  if (!session) return
  // The same number in a picker of another folder would show the record by the rights of that one.
  const known = new Set(rowsOf(txn).flatMap((row) => [...picksIn(folder, row)].map((pick) => pick.join('/'))))
  const isHidden = await hiddenPicks(txn, attributes)
  for (const field of fields.filter((each) => posted.has(fieldId(each)))) {
    for (const [picker, ids] of picksOf(field, readValue({ attributes }, field))) {
      const folderId = pickedFolder(picker)
      const unknown = ids.filter((id) => !known.has(`${folderId}/${id}`))
      if (unknown.some((id) => isHidden(folderId, id)) || (unknown.length && (await store.records.missing(folderId, unknown)).length)) {
        throw new Refusal(422, `${labelOf(picker)}: this record does not exist.`)
      }
    }
  }
}

/** A record opens its files, so nobody may name one in it that he could not open before. */
async function refuseForeignFiles(txn: RecordRun, { attributes }: Changes) {
  const { system, db, session, folder } = txn
  // The server's own work has no caller. It carries over what it found in records.
  if (!session) return
  const rows = rowsOf(txn)
  for (const field of fileFields(system.doctypes, folder.args, folder)) {
    const filesOfField = (values?: Record<string, unknown>) => filesIn([field], values)
    // Who may not view one of several records, or not this field, would open its files by another.
    const [first = [], ...others] = rows.map((row) => filesOfField(valuesOf(row)))
    const known = new Set(first.filter((id) => others.every((files) => files.includes(id))))
    for (const id of new Set(filesOfField(attributes.customFields))) {
      if (known.has(id) || (await openableFile({ ...system, db }, session, id))) continue
      throw new Refusal(422, 'This file does not exist.')
    }
  }
}

/** Also those in lists within lists. */
function picksOf(field: FieldDef, value: unknown): [picker: FieldDef, ids: (number | string)[]][] {
  if (isEmpty(value)) return []
  if (pickedFolder(field)) return [[field, [value].flat() as (number | string)[]]]
  return columnsOf(field).flatMap((column) =>
    picksOf(
      column,
      (value as Record<string, never>[]).flatMap((line) => line[fieldId(column)] ?? []),
    ),
  )
}

/** Hands the rows to the store, after the folder's constraints have passed. Every change of a record ends here. */
async function keep(txn: RecordRun, rows: RecordRow[]): Promise<StoredRecord[]> {
  const { system, store, folder } = txn
  const lastModified = new Date().toISOString()
  const stored = rowsOf(txn)
  await refuseFilesOfOthers(txn, stored, rows)
  const known = new Map(stored.map((row) => [row.id, row]))
  const changes = rows.map((after) => ({ before: known.get(after.id), after }))
  const accepted = (await system.workOf(folder).keep?.(txn, changes)) ?? rows
  const kept = accepted.map((row) => ({ ...row, name: fittingName(row, known.get(row.id)), lastModified }))
  for (const row of kept) store.put(folder, row)
  const constraints = folder.row?.constraints?.trim()
  if (constraints) {
    await store.flush()
    await checkConstraints(txn, constraints, kept)
  }
  return Promise.all(kept.map((row) => (row.deleted ? { id: row.id } : wholeRecord(txn, row))))
}

/** A long one that is stored stays until somebody changes it. */
const fittingName = ({ name }: RecordRow, before?: RecordRow) => (name && name !== before?.name ? shortened(name) : name)

async function checkConstraints(txn: RecordRun, constraints: string, rows: RecordRow[]) {
  const { db, folder } = txn
  const fields = uniqueFields(folder.args, folder)
  const taken = fields.length
    ? await storeUniqueValues(db, folder, folder.ownerBusinessId, fields, rows, !txn.records.length)
    : new Set<string>()
  for (const row of rows.filter(({ deleted }) => !deleted)) {
    const subject = subjectOf(txn, await wholeRecord(txn, row))
    const holds = evaluate(subject, constraints, ({ name, args: [id] }) => name === 'cons.unique' && !taken.has(`${row.id}/${id}`))
    if (holds) continue
    const double = fields.find((id) => taken.has(`${row.id}/${id}`))
    throw double ? takenRefusal(folder, row, double) : new Refusal(422, `This record breaks a rule of "${folder.label}".`)
  }
}
