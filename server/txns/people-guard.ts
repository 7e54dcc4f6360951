/** Who signs in as whom, and with which rights: no rule of a folder gives that away. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { isAdmin, type Session } from 'server/accounts/sessions'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import type { RecordRow } from 'server/records/tables'
import { storedResult } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { openRow } from './input'
import type { RecordRun } from './txn-run'

const rights = ['groups']
const login = ['name', 'password', 'allowLogin']
/** By these a forgotten password is replaced. */
const addresses = ['mobile', 'mobileCountryId', 'emailId']

/**
 * Refuses changes of people that only they themselves or administrators may make. Answers the rows to store: who is no
 * administrator gives a new colleague the groups that everybody begins with.
 */
export async function guardPeople(txn: RecordRun, before: RecordRow[], rows: RecordRow[]): Promise<RecordRow[]> {
  const { session, folder, db } = txn
  if (!session || isAdministrator(session, folder)) return rows
  const known = new Map(before.map((row) => [row.id, row]))
  const changed = (row: RecordRow, ids: string[]) => {
    const old = known.get(row.id)
    return old !== undefined && ids.some((id) => !vyxUtility.isEqual(valueIn(old, id), valueIn(row, id)))
  }
  if (folder.kind === 'addressbook' && rows.some((row) => changed(row, rights))) throw onlyAdministrators()
  if (folder.id !== 'employees') return rows

  const others = rows.filter(({ id }) => id !== session.userId)
  const isTaken = (row: RecordRow) => changed(row, login) || hasRights(known.get(row.id))
  if (rows.some((row) => changed(row, rights)) || others.some(isTaken)) throw onlyAdministrators()
  const moved = others.filter((row) => changed(row, addresses)).map(({ id }) => id)
  if (moved.length) {
    const sql = 'select id from directory.users where id = any($1::bigint[]) and password_hash is not null and closed_at is null limit 1'
    if ((await db.rows(sql, [moved])).length) throw onlyAdministrators()
  }
  return rows.map((row) => (known.has(row.id) ? row : withFirstGroups(folder, row)))
}

/** The same for a password that was posted, before it costs the time to hash it. */
export function refuseForeignPassword(session: Session, folder: Folder, ids: (number | string)[]) {
  if (folder.id !== 'employees' || isAdministrator(session, folder)) return
  if (ids.some((id) => id !== session.userId)) throw onlyAdministrators()
}

const onlyAdministrators = () => new Refusal(403, 'Only administrators can change this.')

/** Of the firm itself, not of a partner with whom it shares the folder. */
const isAdministrator = (session: Session, { ownerBusinessId }: Folder) => isAdmin(session) && session.businessId === ownerBusinessId

const hasRights = (row?: RecordRow) => [row?.attributes.customFields?.groups].flat().includes('admin')

/** Contacts have their groups beside their fields. */
const valueIn = ({ name, attributes }: RecordRow, id: string) =>
  (id === 'name' ? name : (attributes.customFields?.[id] ?? attributes[id])) ?? null

function withFirstGroups(folder: Folder, row: RecordRow): RecordRow {
  const field = folder.fields.find((each) => fieldId(each) === 'groups')
  const changed = openRow(row)
  changed.attributes.customFields.groups = field && storedResult(field, field.defaults, folder.values)
  return changed
}
