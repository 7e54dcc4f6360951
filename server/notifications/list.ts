import { vyxUtility } from 'core/utils/vyx-utility'
import type { Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'

/** A notification as the app lists it. */
type NotificationRow = {
  id: number
  creationDate: string
  type: string
  templateId: string
  /** The addressee as the doctype engine knows him: by his login. */
  mobile: string
  mobileCountryId: number
  attributes: Record<string, unknown>
}

type Filters = Record<string, unknown>

/** What a list can be narrowed by, as SQL over its rows. */
const filterPlaces = {
  id: 'id::text',
  type: 'type',
  templateId: "attributes ->> 'templateId'",
  'attributes.allowUserAction': "attributes ->> 'allowUserAction'",
  'attributes.read': "attributes ->> 'read'",
}

/** The caller's own notifications, newest first. */
export async function listNotifications(db: Db, session: Session, filters: Filters, page = { offset: 0, limit: 5000 }) {
  const given = Object.entries(filterPlaces).flatMap(([path, place]) => {
    const value = filters[path] ?? vyxUtility.getObjectValueByKey(filters, path)
    return value === undefined || value === null || value === '' ? [] : [{ place, value: String(value) }]
  })
  const values = [session.userId, ...given.map(({ value }) => value)]
  const where = ['user_id = $1', 'deleted_at is null', ...given.map(({ place }, index) => `${place} = $${index + 2}`)].join(' and ')
  const rows = await db.rows<{ id: number; createdAt: Date; type: string; attributes: Record<string, unknown>; rowCount: number }>(
    `select id, creation_date as "createdAt", type, attributes, count(*) over () as "rowCount" from applications.notifications
     where ${where} order by id desc limit ${page.limit} offset ${page.offset}`,
    values,
  )
  const result = rows.map(({ rowCount, ...row }) => ({ ...notificationRow(row, session), rowCount }))
  return { result, rowCount: rows[0]?.rowCount ?? page.offset }
}

function notificationRow(row: { id: number; createdAt: Date; type: string; attributes: Filters }, { env }: Session): NotificationRow {
  const { templateId, ...attributes } = row.attributes
  return {
    id: row.id,
    creationDate: row.createdAt.toISOString(),
    type: row.type,
    templateId: String(templateId),
    mobile: env.loginName,
    mobileCountryId: env.loginCountryId,
    attributes,
  }
}
