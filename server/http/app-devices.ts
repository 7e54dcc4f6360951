import type { FastifyInstance } from 'fastify'
import { textsIn } from 'server/body'
import { unreadable } from 'server/refusal'
import type { System } from 'server/system'
import { perMinute } from './rate'

const descriptions = ['devicePlatform', 'devicePlatformVersion', 'deviceModel', 'appNotificationService', 'appVersion'] as const

/** The phone app tells at its start on which device it runs. Open to everybody, so it says nothing about whose device it is. */
export function deviceRegistration(server: FastifyInstance, { db }: System) {
  server.post('/registerDevice', perMinute(60), async ({ body }) => {
    const id = deviceIn(body)
    await db.rows(
      `insert into directory.app_devices (id, attributes) values ($1, $2)
       on conflict (id) do update set attributes = excluded.attributes, last_seen = now()`,
      [id, JSON.stringify(textsIn(body, ...descriptions))],
    )
    return {}
  })
}

/** Ties the device's push id to the caller, until he signs out. */
export function pushRegistration(server: FastifyInstance, { db }: System) {
  server.post('/updateAppRegistration', async ({ body, session }) => {
    await db.rows(
      `insert into directory.app_devices (id, session_hash, push_id) values ($1, $2, $3)
       on conflict (id) do update set session_hash = excluded.session_hash, push_id = excluded.push_id, last_seen = now()`,
      [deviceIn(body), session.key, textsIn(body, 'appRegId').appRegId || null],
    )
    return {}
  })
}

function deviceIn(body: unknown): string {
  const { deviceId } = textsIn(body, 'deviceId')
  if (!deviceId) throw unreadable()
  return deviceId
}
