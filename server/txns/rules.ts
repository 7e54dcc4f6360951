/** What a client may not change although he may run the transaction. The form shows the same rules, and is not trusted. */
import { expressionsOf } from 'core/brxl/components/per-library'
import { defaultsOfType } from 'core/brxl/components/resources/resource-definitions'
import { computedFields, mayBeginAhead, stepsOfField } from 'core/brxl/components/txns/txn-plan'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { firstPicked, linesOf, valueOfField } from 'core/utils/vyx-utility/record-values'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import { permittedTxns } from 'server/records/rights'
import type { StoredRecord } from 'server/records/stored-record'
import type { RecordRow } from 'server/records/tables'
import { isEmpty, labelOf, storedResult } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { formFields, judgeFields, wholeRecord } from './computing'
import { openRow, readValue, writeValue } from './input'
import { hiddenFrom, type IsHidden } from './lines-of-others'
import type { RecordRun } from './txn-run'

interface Change {
  fields: FieldDef[]
  posted: ReadonlySet<string>
  /** None for a new record. */
  before?: RecordRow
  after: RecordRow
}

/** What was sent for a field that the folder computes counts only where the form lets it be entered. */
export async function dropComputed(txn: RecordRun, { fields, posted, before, after }: Change): Promise<RecordRow> {
  const computed = computedFields(txn.folder)
  const sent = fields.filter((field) => posted.has(fieldId(field)) && computed.has(fieldId(field)))
  if (!txn.session || !sent.length) return after
  judgeFields(txn, sent, await wholeRecord(txn, before ?? after))
  const row = openRow(after)
  for (const field of sent) {
    if (field.readonly) writeValue(row, field, before ? readValue(before, field) : storedResult(field, field.defaults, txn.folder.values))
  }
  return row
}

/** A field that a step assigns changes only through that step, and a locked one not at all. */
export async function refuseLocked(txn: RecordRun, change: Change): Promise<void> {
  const { folder, plan, session } = txn
  if (!session) return
  const computed = computedFields(folder)
  const assigned = new Set(plan.assigned.map((each) => each.fieldId))
  const isHidden = change.before ? hiddenFrom(txn, change.before) : () => false
  for (const field of change.fields) {
    const id = fieldId(field)
    if (!change.posted.has(id) || computed.has(id) || assigned.has(id)) continue
    const isLocked = change.before ? await isLockedOnEdit(txn, change, field, isHidden) : await isLockedOnCreate(txn, change, field)
    if (isLocked) throw new Refusal(403, lockedMessage(txn, field))
  }
}

function lockedMessage({ system, folder }: RecordRun, field: FieldDef): string {
  const steps = new Set(stepsOfField(system.doctypes, folder, fieldId(field)).map(({ label }) => `"${label}"`))
  return steps.size ? `"${labelOf(field)}" is changed by ${[...steps].join(' or ')}.` : `${labelOf(field)} cannot be changed.`
}

/** A locked picker that fills itself follows the record: it holds what its filter finds for the other values. */
async function followsRecord(txn: RecordRun, field: FieldDef, row: RecordRow): Promise<boolean> {
  const { doctypeId, filters } = field.source ?? {}
  if (!field.preload || !doctypeId || typeof filters !== 'string') return false
  const { doctypes } = txn.system
  const { args, id } = txn.folder
  const record = await wholeRecord(txn, row)
  const picked = valueOfField<StoredRecord[]>(record, field) ?? []
  const expr = expressionsOf(doctypes).fillFilter({ row: record, doctypeId: id }, args)(filters)
  return picked.every((each) => expressionsOf(doctypes).run({ row: each, doctypeId }, args)({ expr, isSearch: true }) === true)
}

async function isLockedOnEdit(txn: RecordRun, { before, after }: Change, field: FieldDef, isHidden: IsHidden): Promise<boolean> {
  if (!before) return false
  // A right guess is refused like a wrong one.
  if (vyxUtility.isEqual(readValue(before, field), readValue(after, field)) && !isHidden(field)) return false
  if (stepsOfField(txn.system.doctypes, txn.folder, fieldId(field)).length) return true
  if (!field.readonly) return false
  const [judged] = formFields(txn).filter(({ id }) => id === field.id)
  judgeFields(txn, [judged], await wholeRecord(txn, before))
  return judged.readonly === true && !(await followsRecord(txn, field, after))
}

async function isLockedOnCreate(txn: RecordRun, { after }: Change, field: FieldDef): Promise<boolean> {
  const { system, folder } = txn
  const steps = stepsOfField(system.doctypes, folder, fieldId(field))
  if (!steps.length) return false
  const first = storedResult(field, field.defaults, folder.values)
  const value = readValue(after, field)
  if (value === undefined || vyxUtility.isEqual(value, first)) return false
  const beginning = openRow(after)
  writeValue(beginning, field, first)
  const permitted = permittedTxns(system.doctypes, folder.args, folder.id, await wholeRecord(txn, beginning))
  return !mayBeginAhead(steps, permitted, (constant) => storedResult(field, constant, folder.values) === value)
}

/** Nobody would find these again without their names. */
const neededNames: Record<string, string | undefined> = {
  employees: 'employeeName',
  recruitment: 'applicantName',
  partners: 'name',
  products: 'name',
}

export const neededName = ({ id, fields }: Folder) => fields.find((field) => fieldId(field) === neededNames[id])

/** Who signs in has his Login Name at least. */
export function refuseNameless({ folder, session }: RecordRun, row: RecordRow) {
  const field = neededName(folder)
  if (session && field && ![readValue(row, field), row.name].some((name) => String(name ?? '').trim()))
    throw new Refusal(422, `${labelOf(field).replace(' (*)', '')} is missing.`)
}

/**
 * On an edit only what it touched or made invalid counts. Of the server's own work only what it gives: nobody could fill in
 * what a firm asks for besides.
 */
export async function refuseInvalid(txn: RecordRun, { fields, posted, before, after }: Change): Promise<void> {
  const found = invalidFields(fields, after)
  if (!found.length) return
  const known = before && txn.session ? await invalidBefore(txn, before) : new Set()
  const counts = ({ field, column }: Invalid) => posted.has(fieldId(field)) || (txn.session && !known.has(column ?? field.id))
  const messages: string[] = []
  for (const fault of found.filter(counts)) {
    const lines = fault.column ? await linesAtFault(txn, fault, after) : []
    messages.push(...(lines.length ? lines.map((name) => `${name}: ${fault.message}`) : [fault.message]))
  }
  if (messages.length) throw new Refusal(422, [...new Set(messages)].join('\n'))
}

/** The names of the lines in which the column is wrong, by the first record that each of them picked. */
async function linesAtFault(txn: RecordRun, { field, column }: Invalid, row: RecordRow): Promise<string[]> {
  const record = await wholeRecord(txn, row)
  const lines = linesOf(valueOfField(record, field))
  const picker = field.recordDef?.find(({ type }) => type === 'docpicker')
  return lines.flatMap((line, at) => {
    judgeFields(txn, [field], record, at)
    const isWrong = field.recordDef?.some(({ id, valid }) => `${field.id}.${id}` === column && valid === false)
    const picked = picker && firstPicked(line[fieldId(picker)] as StoredRecord[] | undefined)
    return isWrong && picked?.name ? [picked.name] : []
  })
}

interface Invalid {
  field: FieldDef
  /** The column of the list that is meant. */
  column?: string
  message: string
}

/** Where nobody wrote one, the usual text does not say which field is meant. */
function messageOf(field: FieldDef): string {
  const { type, validFailMsg } = field
  const isWritten = validFailMsg && validFailMsg !== defaultsOfType(type)?.validFailMsg
  return isWritten ? validFailMsg : `${labelOf(field)} is not valid.`
}

/** Of a list without lines no column can be wrong. */
function invalidFields(fields: FieldDef[], row: RecordRow): Invalid[] {
  const isInvalid = ({ visible, valid }: FieldDef) => visible !== false && valid === false
  return fields
    .filter(({ visible }) => visible !== false)
    .flatMap((field): Invalid[] => {
      const columns = isEmpty(readValue(row, field)) ? [] : (field.recordDef ?? []).filter(isInvalid)
      const own = isInvalid(field) ? [{ field, message: messageOf(field) }] : []
      const turned = endsTooEarly(field, row) ? [{ field, message: `${labelOf(field)} ends before it begins.` }] : []
      return [...own, ...turned, ...columns.map((column) => ({ field, column: `${field.id}.${column.id}`, message: messageOf(column) }))]
    })
}

/** Hours may end on the next day, dates may not. */
function endsTooEarly(field: FieldDef, row: RecordRow): boolean {
  if (field.type !== 'range' || field.rangeType === 'time') return false
  const { min, max } = (readValue(row, field) ?? {}) as { min?: string | null; max?: string | null }
  return Boolean(min && max && max < min)
}

async function invalidBefore(txn: RecordRun, before: RecordRow): Promise<Set<string | undefined>> {
  const fields = formFields(txn)
  judgeFields(txn, fields, await wholeRecord(txn, before))
  return new Set(invalidFields(fields, before).map(({ field, column }) => column ?? field.id))
}
