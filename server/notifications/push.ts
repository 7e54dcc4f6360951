import { atMost } from 'server/at-most'
import { UnknownPhone } from 'server/outbox'
import type { System } from 'server/system'

/** What stands on the locked screen. */
interface Content {
  title: string
  text: string
}

interface Phone {
  pushId: string
  service: 'gcm' | 'apn'
  notificationId: number
}

const inTurn = atMost(20)

/** Tells people on every phone where they are signed in what has come to their inbox. A tap opens it. */
export async function pushToPhones({ db, outbox }: System, content: Content, sent: { id: number; userId: number | null }[]) {
  // The id of a device begins with its platform.
  const phones = await db.rows<Phone>(
    `select d.push_id as "pushId", case when d.id like 'ios-%' then 'apn' else 'gcm' end as service, n.id as "notificationId"
     from jsonb_to_recordset($1::jsonb) as n (id bigint, "userId" bigint)
     join directory.sessions s on s.user_id = n."userId" and s.expires_at > now()
     join directory.app_devices d on d.session_hash = s.id_hash
     where d.push_id is not null`,
    [JSON.stringify(sent)],
  )
  // Nobody waits for the services, and the outbox reports what they refuse: the message lies in the inbox all the same.
  for (const phone of phones) inTurn(() => tell(phone)).catch(() => {})

  async function tell({ pushId, service, notificationId }: Phone) {
    const deepLink = JSON.stringify({
      serviceName: 'vyxNotificationsService',
      doctypeId: 'notifications',
      txnId: 'view',
      id: notificationId,
    })
    try {
      await outbox.send({ medium: 'push', to: pushId, service, ...content, deepLink })
    } catch (failure) {
      if (!(failure instanceof UnknownPhone)) throw failure
      await db.rows('update directory.app_devices set push_id = null where push_id = $1', [pushId])
    }
  }
}
