/** The user groups of a business. Its settings list their ids, so a new group is a new version of them. */
import { rulesWithGroup } from 'core/lib/vyx-doctypes'
import { textsIn } from 'server/body'
import { Refusal } from 'server/refusal'
import { raiseVersion } from 'server/settings/change'
import { createRecord, deleteRecords } from 'server/txns/record-changes'
import type { TxnRun } from 'server/txns/txn-run'

export async function createGroup(txn: TxnRun) {
  const entered = textsIn(txn.input, 'id', 'name')
  const id = entered.id.trim() || idFrom(entered.name)
  if (!/^[\w-]{1,60}$/.test(id)) throw new Refusal(422, 'The id of a group has letters, digits, "-" and "_" only.')
  const created = await createRecord(txn, { id, attributes: { systemGroup: false } })
  await raiseVersion(txn.db, txn.folder.ownerBusinessId)
  return created
}

/** "Night Shift" becomes "night-shift". */
const idFrom = (name: string) =>
  name
    .toLowerCase()
    .split(/[^a-z\d]+/)
    .filter(Boolean)
    .join('-')

export async function deleteGroups(txn: TxnRun) {
  const { db, folder, records, store } = txn
  await store.flush()
  for (const { id, name, systemGroup } of records) {
    if (systemGroup) throw new Refusal(422, `The group "${name}" is needed by the system.`)
    const [member] = await db.rows<{ name: string }>(
      `select coalesce(attributes #>> '{customFields,employeeName}', name) as name from applications.docs where owner_business_id = $1 and type in ('employees', 'partners') and deleted_at is null and attributes @> $2
       union all
       select name from applications.addressbook where owner_business_id = $1 and deleted_at is null and attributes @> $3 limit 1`,
      [folder.ownerBusinessId, JSON.stringify({ customFields: { groups: [id] } }), JSON.stringify({ groups: [id] })],
    )
    if (member) throw new Refusal(422, `"${member.name}" belongs to the group "${name}".`)
    const [rule] = rulesWithGroup(folder.args)(String(id))
    if (rule) throw new Refusal(422, `"${name}" is needed by "${rule.name}" in ${rule.folder}.`)
  }
  const deleted = await deleteRecords(txn)
  await raiseVersion(db, folder.ownerBusinessId)
  return deleted
}
