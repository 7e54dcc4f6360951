import { businessOf, type Session } from 'server/accounts/sessions'
import { recordIn } from 'server/body'
import { Refusal, unreadable } from 'server/refusal'
import type { System } from 'server/system'

/** Phones keep the time of their next reminder in the person's own record, by a transaction that no folder has. */
export function isOwnReminder(body: unknown): boolean {
  const { txnId, doctypeId } = recordIn(body)
  return txnId === 'editMyProfile' && doctypeId === 'employees'
}

/** Milliseconds, or null for none. Nothing else of what was posted is read. */
export async function keepOwnReminder({ db }: System, session: Session, body: unknown) {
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
