import type { Db } from 'server/db'

/**
 * A code came back from the person's mobile number: what was sent to the number before is his. Who has an account outside of all
 * businesses finds it there, where he can accept an invitation.
 */
export async function proveNumber(db: Db, userId: number) {
  await db.rows('update directory.users set mobile_verified = true where id = $1', [userId])
  await db.rows(
    `update applications.notifications n set user_id = u.id from directory.users u
     where u.id = $1 and n.user_id is null and n.mobile = u.mobile and n.mobile_country_id = u.mobile_country_id
       and (u.business_id is null or not exists (
         select 1 from directory.users open
         where open.business_id is null and open.closed_at is null and open.mobile = u.mobile and open.mobile_country_id = u.mobile_country_id
       ))`,
    [userId],
  )
}
