import type { Db } from 'server/db'
import { keepAdministrator } from './employee-accounts'
import { endSessionsOf, refuseEnded } from './sessions'

/** Stores a new password, already hashed. The person's sessions end, but not the one in which he changed it. */
export async function changePassword(db: Db, userId: number, passwordHash: string, except?: string) {
  await db.rows('update directory.users set password_hash = $2 where id = $1', [userId, passwordHash])
  if (except) await refuseEnded(db, [userId], except)
  await endSessionsOf(db, [userId], except)
}

/** Closes accounts of a business, whatever their records say, until `enableAccounts`. */
export async function disableAccounts(db: Db, businessId: number, userIds: number[]) {
  await db.rows('update directory.users set disabled = true where business_id = $1 and id = any($2::bigint[])', [businessId, userIds])
  await endSessionsOf(db, userIds)
  await keepAdministrator(db, businessId)
}

export async function enableAccounts(db: Db, businessId: number, userIds: number[]) {
  await db.rows('update directory.users set disabled = false where business_id = $1 and id = any($2::bigint[])', [businessId, userIds])
}
