import { isAdmin, isOperator, type Session } from 'server/accounts/sessions'
import { textsIn } from 'server/body'
import type { Db } from 'server/db'
import { refuseHandle } from 'server/provisioning/sign-up'
import { Refusal } from 'server/refusal'
import { lockSettings, raiseTakers, raiseVersion, storeEntries } from 'server/settings/change'
import { entryOf, profileKey } from 'server/settings/tree'
import type { System } from 'server/system'
import type { SystemFunction, SystemRow, SystemTxn } from './system-txn'

/** The own business; the administrators of the platform find all. */
export async function findBusiness({ db, config }: System, session: Session, id: number): Promise<SystemRow | undefined> {
  if (id !== session.businessId && !isOperator(config, session)) return undefined
  const [business] = await db.rows<{ id: number; disabled: boolean; bxhandle: string; numUsers: number }>(
    `select id, disabled, handle as bxhandle,
       (select count(*) from directory.users u where u.business_id = b.id and closed_at is null) as "numUsers"
     from directory.businesses b where id = $1`,
    [id],
  )
  if (!business) return undefined
  const { numUsers, ...row } = business
  return { ...row, attributes: { numUsers } }
}

export const businessFunctions: Record<string, SystemFunction> = {
  async vyx_businesses_txn_edit(txn) {
    const { system, row } = txn
    const bxhandle = textsIn(txn.input, 'bxhandle').bxhandle.trim()
    await system.db.transaction(async (db) => {
      const version = await lockSettings(db, row!.id)
      if (bxhandle.toLowerCase() !== String(row!.bxhandle).toLowerCase()) await refuseHandle(db, bxhandle)
      await db.rows('update directory.businesses set handle = $2 where id = $1', [row!.id, bxhandle])
      const key = profileKey(row!.id)
      const profile = entryOf(await system.settings.treeOf(db, row!.id, version), key)
      await storeEntries(db, row!.id, [{ ...key, value: { ...profile, bxhandle } }])
      await raiseVersion(db, row!.id)
    })
    return answer(txn)
  },

  /** Nobody can sign in any more, and nothing of it is shared. The data stays until somebody cleans up. */
  async vyx_businesses_txn_delete(txn) {
    const id = txn.row?.id ?? txn.session.businessId
    await txn.system.db.transaction(async (db) => {
      await db.rows('update directory.users set closed_at = now() where business_id = $1 and closed_at is null', [id])
      await db.rows('delete from directory.sessions where user_id in (select id from directory.users where business_id = $1)', [id])
      await setDisabled(db, id!, true)
    })
    return [{ id }]
  },

  vyx_businesses_txn_enable: (txn) => disable(txn, false),
  vyx_businesses_txn_disable: (txn) => disable(txn, true),

  async vyx_businesses_txn_cleanup({ system, session, row }) {
    if (!isAdmin(session)) throw new Refusal(403, 'Only administrators can remove a business.')
    await system.db.transaction((db) => removeBusiness(db, row!.id))
    return [{ id: row!.id }]
  },
}

async function disable(txn: SystemTxn, disabled: boolean) {
  await txn.system.db.transaction((db) => setDisabled(db, txn.row!.id, disabled))
  return answer(txn)
}

/** Partners lose its folders with it, and get them back. */
async function setDisabled(db: Db, id: number, disabled: boolean) {
  await lockSettings(db, id)
  await db.rows('update directory.businesses set disabled = $2 where id = $1', [id, disabled])
  await raiseTakers(db, id)
}

const answer = async ({ system, session, row }: SystemTxn) => [await findBusiness(system, session, row!.id)]

const tablesOfBusinesses = [
  'applications.docs',
  'applications.addressbook',
  'applications.media',
  'applications.products',
  'applications.groups',
  'applications.devices',
  'applications.notifications',
  'applications.sequences',
  'applications.unique_values',
  'applications.fixes',
  'applications.last_fixes',
  'applications.tracks',
]

async function removeBusiness(db: Db, id: number) {
  await db.rows('delete from applications.offline_requests where user_id in (select id from directory.users where business_id = $1)', [id])
  for (const table of tablesOfBusinesses) await db.rows(`delete from ${table} where owner_business_id = $1`, [id])
  await db.rows('delete from applications.settings where owner_business_id = $1 or business_id = $1', [id])
  await db.rows('delete from directory.users where business_id = $1', [id])
  await db.rows('delete from directory.businesses where id = $1', [id])
}
