import type { Session } from 'server/accounts/sessions'
import { recordIn } from 'server/body'
import { listNotifications } from 'server/notifications/list'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import type { SystemFunction, SystemRow } from './system-txn'

export async function findNotification({ db }: System, session: Session, id: number): Promise<SystemRow | undefined> {
  return (await listNotifications(db, session, { id })).result[0]
}

/** Notifications are made and closed by the server alone. */
const refuse: SystemFunction = async () => {
  throw new Refusal(403, 'Notifications are made by the system.')
}

export const notificationFunctions: Record<string, SystemFunction> = {
  vyx_notifications_txn_create: refuse,
  vyx_notifications_txn_expire: refuse,

  async vyx_notifications_txn_edit({ system, session, row, input }) {
    const { read, allowUserAction } = recordIn(input.attributes ?? {})
    const changes = { ...(read === true && { read }), ...(allowUserAction === false && { allowUserAction }) }
    await system.db.rows(
      `update applications.notifications set attributes = attributes || $3, last_modified = now() where id = $1 and user_id = $2`,
      [row!.id, session.userId, JSON.stringify(changes)],
    )
    return [await findNotification(system, session, row!.id)]
  },

  async vyx_notifications_txn_delete({ system, session, row }) {
    await system.db.rows('update applications.notifications set deleted_at = now() where id = $1 and user_id = $2', [
      row!.id,
      session.userId,
    ])
    return [{ id: row!.id }]
  },
}
