/** An approved applicant becomes an employee. What both folders hold about a person stays the same in both. */
import type { FieldsOf, RecordOf } from 'core/brxl/records'
import { vyxUtility } from 'core/utils/vyx-utility'
import { type Folder, ownFolder } from 'server/records/folder'
import { fieldId, isCustom } from 'server/records/folder-plan'
import type { StoredRecord } from 'server/records/stored-record'
import type { RecordRow } from 'server/records/tables'
import { firmOf, rule } from './firm'
import { guardPeople } from './people-guard'
import { editRecords } from './record-changes'
import type { TxnRun } from './txn-run'

type Values = Record<string, unknown>

/** The applicant's name has another id than the employee's. All other shared fields have the same. */
const names = { recruitment: 'applicantName', employees: 'employeeName' }

export async function approveApplicants(txn: TxnRun): Promise<StoredRecord[]> {
  const firm = firmOf(txn)
  const approved: StoredRecord[] = []
  for (const applicant of txn.records) {
    const { customFields = {} } = rowOf(txn, applicant).attributes
    const groups = customFields.department === 'worker' ? ['team', 'guards'] : ['team']
    const values = { ...sharedValues(txn, 'employees', customFields), groups, beltNoPicker: [applicant.id] }
    const employee = await firm.create('employees', values as FieldsOf<'employees'>)
    const given = { attributes: { customFields: { employeeId: [employee.id] } } }
    approved.push(...(await editRecords({ ...txn, records: [applicant] }, given)))
  }
  return approved
}

/** Follows an edit in Recruitment. Who may not change a colleague's login or address there cannot do it from here either. */
export async function followApplicants(txn: TxnRun): Promise<StoredRecord[]> {
  for (const [[employee], changes] of await linkedChanges(txn, 'employeeId', 'employees')) {
    const before = rowOf(txn, employee as StoredRecord)
    const [changed] = await firmOf(txn).edit('employees', [employee], changes)
    await guardPeople({ ...txn, folder: folderOf(txn, 'employees')! }, [before], [rowOf(txn, changed as StoredRecord)])
  }
  return []
}

/** Follows an edit in Employees. */
export async function followColleagues(txn: TxnRun): Promise<StoredRecord[]> {
  for (const [applicants, changes] of await linkedChanges(txn, 'beltNoPicker', 'recruitment')) {
    await firmOf(txn).edit('recruitment', applicants, changes)
  }
  return []
}

/** What was changed in records that name one of the other folder, for that record. Older differences stay as they are. */
async function linkedChanges<Other extends keyof typeof names>(txn: TxnRun, link: string, other: Other) {
  const found: [RecordOf<Other>[], Values][] = []
  for (const [at, record] of txn.records.entries()) {
    const [linked] = (record.attributes?.customFields[link] ?? []) as RecordOf<Other>[]
    if (!linked) continue
    const [before, after] = [txn.before[at], record].map((each) => sharedValues(txn, other, rowOf(txn, each).attributes.customFields))
    const changed = Object.keys(after).filter((id) => !vyxUtility.isEqual(before[id], after[id]))
    const records = changed.length ? await firmOf(txn).find(other, rule`id == ${linked.id}`, 'locked') : []
    if (records.length) found.push([records, Object.fromEntries(changed.map((id) => [id, after[id]]))])
  }
  return found
}

/** The values of the fields that the other folder has too, by their ids there. A missing one is null. */
function sharedValues(txn: TxnRun, other: keyof typeof names, values: Values = {}): Values {
  const own = new Map(txn.folder.fields.filter(isCustom).map((field) => [fieldId(field), field.type]))
  const fields = folderOf(txn, other)?.fields.filter((field) => isCustom(field) && own.get(fieldId(field)) === field.type) ?? []
  const name = values[names[other === 'employees' ? 'recruitment' : 'employees']]
  return { ...Object.fromEntries(fields.map((field) => [fieldId(field), values[fieldId(field)] ?? null])), [names[other]]: name ?? null }
}

const folderOf = ({ system, folder }: TxnRun, id: string): Folder | undefined =>
  ownFolder(system.doctypes, { ...folder.args, shared: false }, id)

const rowOf = ({ store }: TxnRun, record: StoredRecord): RecordRow => store.records.originOf(record)!.row
