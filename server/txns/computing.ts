/** A changed row as its folder's texts see it: they run on the whole record, and what they assign goes back into the row. */
import { computedFields } from 'core/brxl/components/txns/txn-plan'
import {
  argsOfRules,
  askFolder,
  compiledFolder,
  type EvaluationInputs,
  type FieldDef,
  newRecord,
  undeclaredValues,
} from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valueOfField, valuesOf } from 'core/utils/vyx-utility/record-values'
import { runText } from 'server/instance/outside-answers'
import { fieldId } from 'server/records/folder-plan'
import { allowFor, isUsedUp } from 'server/records/rule-budget'
import type { StoredRecord } from 'server/records/stored-record'
import type { RecordRow } from 'server/records/tables'
import { isUnknown, storedResult } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { withValueAt } from 'server/settings/tree'
import { dateOf, openRow, readValue, writeValue } from './input'
import type { RecordRun } from './txn-run'

/** Rules may read what others compute, so they run until nothing changes any more. */
const mostPasses = 4

export async function wholeRecord({ store, folder }: RecordRun, row: RecordRow): Promise<StoredRecord> {
  await store.records.follow(folder, [row])
  return store.records.whole(folder, row)
}

/** What a text runs on that may ask the database. */
export const subjectOf = ({ system, db, folder, store }: RecordRun, record: StoredRecord) => ({
  doctypes: system.doctypes,
  db,
  args: folder.args,
  folder,
  record,
  sequences: store.sequences,
})

/** The fields of the transaction's form. `evaluateFields` writes into them. */
export function formFields({ system, folder, txnId }: RecordRun, record?: StoredRecord): FieldDef[] {
  return askFolder<FieldDef[]>(system.doctypes, folder.args, folder.id, 'fields', { selTxn: txnId, values: record }) ?? []
}

/** Gives fields that nobody has filled their defaults. */
export async function withDefaults(txn: RecordRun, row: RecordRow, fields: FieldDef[], posted: ReadonlySet<string>): Promise<RecordRow> {
  const open = fields.filter((field) => !posted.has(fieldId(field)))
  // The picked records are not copied for it.
  const openValues = Object.entries(valuesOf(row)).filter(([id]) => !posted.has(id))
  const bare = { ...row, attributes: { ...row.attributes, customFields: Object.fromEntries(openValues) } }
  const record = newRecord(open, await wholeRecord(txn, bare), txn.folder.args.env?.timezone) as StoredRecord
  return withValues(txn, row, record, open)
}

/** Takes over what a text left in the record, converted by the types of the fields. */
function withValues({ folder }: RecordRun, row: RecordRow, record: StoredRecord, fields: FieldDef[]): RecordRow {
  const changed = openRow(row)
  for (const field of fields) {
    const id = fieldId(field)
    if (field.type === 'password' || unchangeable.includes(id)) continue
    const result = valueOfField(record, field)
    if (isUnknown(field, result) && readValue(row, field) === null) continue
    const value = storedResult(field, result, folder.values)
    if (value !== undefined || readValue(row, field) !== undefined) writeValue(changed, field, value ?? undefined)
  }
  const undeclared = (undeclaredValues[folder.id] ?? []).filter((path) => !path.includes('[]'))
  return undeclared.reduce((current: RecordRow, path) => {
    const value = vyxUtility.getObjectValueByKey(record, path)
    return value === undefined ? current : (withValueAt(current, path.split('.'), value) as unknown as RecordRow)
  }, changed)
}

const unchangeable = ['id', 'type', 'createdBy', 'txnDate', 'ownerBusinessId']

/** Runs the transaction's own assignments as one text. */
export async function runActions(txn: RecordRun, row: RecordRow, input: Record<string, unknown>): Promise<RecordRow> {
  const { plan, folder } = txn
  if (!plan.actions) return row
  const fields = folder.fields.filter((field) => plan.assigned.some((each) => each.fieldId === fieldId(field)))
  const record = await wholeRecord(txn, row)
  const userInput = Object.fromEntries(
    fields.map((field) => {
      const posted = valueOfField(input, field)
      return [fieldId(field), posted === undefined ? readValue(row, field) : posted]
    }),
  )
  const subject = subjectOf(txn, { ...record, userInput })
  // A text that fails gives null, and so may its last statement.
  if ((await runText(subject, `${plan.actions}; true`)) !== true) throw new Refusal(422, `"${plan.label}" could not be carried out.`)
  const changed = withValues(txn, row, subject.record, fields)
  const date = fields.find((field) => fieldId(field) === 'txnDate')
  return { ...changed, txnDate: (date && dateOf(folder, date, subject.record.txnDate)) ?? row.txnDate }
}

/**
 * Lets the folder's texts compute their fields. The fields then tell what is locked, hidden and invalid. With `isAnew` the texts find
 * the record like a new one.
 */
export async function computeFields(txn: RecordRun, row: RecordRow, fields: FieldDef[], isAnew = false): Promise<RecordRow> {
  const computed = computedFields(txn.folder)
  const results = txn.folder.fields.filter((field) => computed.has(fieldId(field)))
  allowFor(txn.folder.args, 1, 'changed')
  let current = row
  for (let pass = 1; pass <= mostPasses; pass++) {
    const whole = await wholeRecord(txn, current)
    const record = isAnew ? ({ ...whole, id: null } as unknown as StoredRecord) : whole
    evaluate(txn, fields, record)
    if (!results.length) return current
    const next = withValues(txn, current, record, results)
    if (vyxUtility.isEqual(next, current)) return current
    current = next
  }
  return current
}

/** What is locked, hidden and invalid on a record as it stands. The columns of a list are judged by all lines, or by one. */
export function judgeFields(txn: RecordRun, fields: FieldDef[], record: StoredRecord, editIdx?: number) {
  evaluate(txn, fields, record, { excludeProps: ['expr', 'dataExpr'], editIdx })
}

function evaluate(
  { system: { doctypes }, folder, txnId }: RecordRun,
  fields: FieldDef[],
  row: StoredRecord,
  keys: Pick<EvaluationInputs, 'excludeProps' | 'editIdx'> = {},
) {
  const transpiledFns = compiledFolder(doctypes, folder.args)(folder.id, txnId).customField
  doctypes.evaluateFields(argsOfRules(folder.args))(folder.id, fields, { row, transpiledFns, selTxn: txnId, ...keys })
  // What was not computed any more must not be stored.
  if (isUsedUp(folder.args)) throw new Refusal(422, `The rules of "${folder.label}" take too long.`)
}
