/**
 * Employees are the people who sign in. Nobody but an administrator changes who that is and what they may do; their accounts follow
 * their records; an approved applicant becomes one of them, and what both folders hold about a person stays the same in both.
 */
import type { FieldsOf, RecordOf } from 'core/brxl/records'
import { vyxUtility } from 'core/utils/vyx-utility'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { followEmployees, keepAdministrator } from 'server/accounts/employee-accounts'
import { businessOf, type Session } from 'server/accounts/sessions'
import { recordIn } from 'server/body'
import { startOfDay } from 'server/records/dates'
import { type Folder, ownFolder } from 'server/records/folder'
import { fieldId, isCustom } from 'server/records/folder-plan'
import type { Place } from 'server/records/places'
import type { StoredRecord } from 'server/records/stored-record'
import type { RecordRow, RowChange } from 'server/records/tables'
import { labelOf } from 'server/records/values'
import { Refusal, unreadable } from 'server/refusal'
import type { System } from 'server/system'
import { formFields, judgeFields, wholeRecord } from 'server/txns/computing'
import { firmOf, rule } from 'server/txns/firm'
import { editRecords } from 'server/txns/record-changes'
import { refuseLocked } from 'server/txns/rules'
import type { RecordRun, TxnRun } from 'server/txns/txn-run'
import { hasChanged, isAdministrator, onlyAdministrators, withFirstGroups } from './administrators'
import type { FolderWork, WrittenRun } from './folder-work'

export const employees: FolderWork = {
  keep(txn, changes) {
    refuseEarlyLeaving(changes)
    return guardLogins(txn, changes)
  },
  written: followLogins,
  /** A new colleague with a password signs in to the firm, which is for nobody whom a partner enters. */
  refuseEarly(session, folder, ids) {
    if (!isAdministrator(session, folder) && ids.some((id) => id !== session.userId)) throw onlyAdministrators()
    if (folder.args.shared) throw new Refusal(403, 'Only the firm that shares this folder can give a password.')
  },
  personalTxns: { editMyProfile: keepOwnReminder },
  views: {
    'Allocated Guards': isAllocated,
    'Free Guards': (folder, param) => `not ${isAllocated(folder, param)} and not ${hasLeft(folder, param)}`,
  },
}

const rights = ['groups']
const login = ['name', 'password', 'allowLogin']
/** By these a forgotten password is replaced. */
const addresses = ['mobile', 'mobileCountryId', 'emailId']

const hasRights = (row?: RecordRow) => [valuesOf(row).groups].flat().includes('admin')

/**
 * Refuses changes of people that only they themselves or administrators may make. Who is no administrator gives a new colleague
 * the groups that everybody begins with.
 */
async function guardLogins({ session, folder, db }: RecordRun, changes: RowChange[]): Promise<RecordRow[]> {
  if (!session || isAdministrator(session, folder)) return changes.map(({ after }) => after)
  const others = changes.filter(({ after }) => after.id !== session.userId)
  const isTaken = (change: RowChange) => hasChanged(change, login) || hasRights(change.before)
  if (changes.some((change) => hasChanged(change, rights)) || others.some(isTaken)) throw onlyAdministrators()
  const moved = others.filter((change) => hasChanged(change, addresses)).map(({ after }) => after.id)
  if (moved.length) {
    const sql = 'select id from directory.users where id = any($1::bigint[]) and password_hash is not null and closed_at is null limit 1'
    if ((await db.rows(sql, [moved])).length) throw onlyAdministrators()
  }
  return changes.map(({ before, after }) => (before ? after : withFirstGroups(folder, after)))
}

const employment = ['dateOfJoining', 'dateOfLeaving']

/** Who has come back would stay out of every plan and pay run by the day on which he once left. */
function refuseEarlyLeaving(changes: RowChange[]) {
  for (const { after } of changes.filter((change) => !change.before || hasChanged(change, employment))) {
    const [joining, leaving] = employment.map((id) => valuesOf(after)[id])
    if (joining && leaving && String(leaving) < String(joining)) {
      throw new Refusal(422, 'Date of Leaving is before Date of Joining. Correct one of them, or clear Date of Leaving.')
    }
  }
}

/** Most changes, such as a new city, concern no account. Only those of an administrator can take the last one away. */
async function followLogins({ db, businessId, session }: WrittenRun, changes: RowChange[]): Promise<boolean> {
  const followed = changes.filter(
    (change) => !change.before || change.after.deleted || hasChanged(change, [...rights, ...login, ...addresses]),
  )
  if (!followed.length) return false
  const ids = followed.map(({ after }) => Number(after.id))
  const changesRecords = await followEmployees(db, businessId, ids, session?.key)
  if (followed.some(({ before }) => hasRights(before))) await keepAdministrator(db, businessId)
  return changesRecords
}

/** Phones keep the time of their next reminder here: milliseconds, or null for none. Nothing else of what was posted is read. */
async function keepOwnReminder({ db }: System, session: Session, body: unknown) {
  const { id, userInput } = recordIn(body)
  if (Number(id) !== session.userId) throw new Refusal(403, 'Only your own profile can be changed here.')
  const { gpsNextReminder = null } = recordIn(recordIn(userInput ?? {}).attributes ?? {})
  if (gpsNextReminder !== null && !Number.isSafeInteger(gpsNextReminder)) throw unreadable()
  await db.rows(
    `update applications.docs set attributes = attributes || jsonb_build_object('gpsNextReminder', $3::bigint)
     where id = $1 and owner_business_id = $2 and type = 'employees'`,
    [session.userId, businessOf(session), gpsNextReminder],
  )
  return [{ id: session.userId, attributes: { gpsNextReminder } }]
}

/** Whether somebody is on duty today. */
function isAllocated({ ownerBusinessId, values }: Folder, param: Place['param']): string {
  const today = param(startOfDay(new Date(), values.timezone))
  return `exists (
    select 1 from applications.docs as allocation, jsonb_array_elements(allocation.attributes #> '{customFields,allocationPeriod}') as run
    where allocation.owner_business_id = ${param(ownerBusinessId)} and allocation.type = 'allocation' and allocation.deleted_at is null
      and allocation.attributes @> jsonb_build_object('customFields', jsonb_build_object('employeeId', jsonb_build_array(docs.id)))
      and (run ->> 'min') collate "C" <= ${today} and coalesce((run ->> 'max') collate "C" >= ${today}, true))`
}

/** Before today. */
function hasLeft({ values }: Folder, param: Place['param']): string {
  return `coalesce((docs.attributes #>> '{customFields,dateOfLeaving}') collate "C" < ${param(startOfDay(new Date(), values.timezone))}, false)`
}

type Values = Record<string, unknown>

/** The applicant's name has another id than the employee's. All other shared fields have the same. */
const names = { recruitment: 'applicantName', employees: 'employeeName' }

export async function approveApplicants(txn: TxnRun): Promise<StoredRecord[]> {
  const firm = firmOf(txn)
  const approved: StoredRecord[] = []
  for (const applicant of txn.records) {
    const stored = valuesOf(rowOf(txn, applicant))
    const groups = stored.department === 'worker' ? ['team', 'guards'] : ['team']
    const values = { ...sharedValues(txn, 'employees', stored), groups, beltNoPicker: [applicant.id] }
    const employee = await firm.create('employees', values as FieldsOf<'employees'>)
    const given = { attributes: { customFields: { employeeId: [employee.id] } } }
    approved.push(...(await editRecords({ ...txn, records: [applicant] }, given)))
  }
  return approved
}

/** Follows an edit in Recruitment. Who may not change a colleague's login or address there cannot do it from here either. */
export async function followApplicants(txn: TxnRun): Promise<StoredRecord[]> {
  for (const [[employee], changes] of await linkedChanges(txn, 'employees')) {
    if (txn.folder.args.shared) throw hiredAlready(txn, employee, Object.keys(changes))
    const before = rowOf(txn, employee as StoredRecord)
    const [changed] = await firmOf(txn).edit('employees', [employee], changes)
    const run = { ...txn, folder: folderOf(txn, 'employees')!, records: [employee as StoredRecord] }
    const change = { before, after: rowOf(txn, changed as StoredRecord) }
    await guardLogins(run, [change])
    if (employee.id === txn.session.userId) await refuseLockedForHimself(run, change, Object.keys(changes))
  }
  return []
}

/** Who was hired himself decides as little on his pay and post here as in Employees. */
async function refuseLockedForHimself(txn: TxnRun, change: Required<RowChange>, ids: string[]) {
  if (isAdministrator(txn.session, txn.folder)) return
  const fields = formFields(txn)
  judgeFields(txn, fields, await wholeRecord(txn, change.before))
  await refuseLocked(txn, { fields, posted: new Set(ids), ...change })
}

/** His pay would go to the account that another firm enters. */
function hiredAlready(txn: TxnRun, employee: RecordOf<'employees'>, ids: string[]): Refusal {
  const labels = txn.folder.fields.filter((field) => ids.includes(fieldId(field))).map(labelOf)
  return new Refusal(
    403,
    `${valuesOf(employee).employeeName} has been hired. Only the firm that shares this folder can change ${labels.join(', ')} now.`,
  )
}

/** Follows an edit in Employees. */
export async function followColleagues(txn: TxnRun): Promise<StoredRecord[]> {
  for (const [applicants, changes] of await linkedChanges(txn, 'recruitment')) {
    await firmOf(txn).edit('recruitment', applicants, changes)
  }
  return []
}

/** By these the employee and the applicant from whom he was hired name each other. */
const links = { recruitment: 'employeeId', employees: 'beltNoPicker' }

/**
 * What was changed in records that name one of the other folder, for that record. Older differences stay as they are. A new record
 * may name anybody, as a copy does: nothing follows where the other one names somebody else.
 */
async function linkedChanges<Other extends keyof typeof names>(txn: TxnRun, other: Other) {
  const link = links[other === 'employees' ? 'recruitment' : 'employees']
  const found: [RecordOf<Other>[], Values][] = []
  for (const [at, record] of txn.records.entries()) {
    const linked = firstPicked(valuesOf(record)[link] as RecordOf<Other>[])
    if (!linked) continue
    const [before, after] = [txn.before[at], record].map((each) => sharedValues(txn, other, valuesOf(rowOf(txn, each))))
    const changed = Object.keys(after).filter((id) => !vyxUtility.isEqual(before[id], after[id]))
    const named = changed.length ? await firmOf(txn).find(other, rule`id == ${linked.id}`, 'locked') : []
    const records = named.filter((each) => idOf(valuesOf<Values>(each)[links[other]]) === record.id)
    if (records.length) found.push([records, Object.fromEntries(changed.map((id) => [id, after[id]]))])
  }
  return found
}

/** The values of the fields that the other folder has too, by their ids there. A missing one is null. */
function sharedValues(txn: TxnRun, other: keyof typeof names, values: Values): Values {
  const own = new Map(txn.folder.fields.filter(isCustom).map((field) => [fieldId(field), field.type]))
  const fields = folderOf(txn, other)?.fields.filter((field) => isCustom(field) && own.get(fieldId(field)) === field.type) ?? []
  const name = values[names[other === 'employees' ? 'recruitment' : 'employees']]
  return { ...Object.fromEntries(fields.map((field) => [fieldId(field), values[fieldId(field)] ?? null])), [names[other]]: name ?? null }
}

const folderOf = ({ system, folder }: TxnRun, id: string): Folder | undefined =>
  ownFolder(system.doctypes, { ...folder.args, shared: false }, id)

const rowOf = ({ store }: TxnRun, record: StoredRecord): RecordRow => store.records.originOf(record)!.row
