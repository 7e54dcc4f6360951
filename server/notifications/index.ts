/** News for people inside the app: invitations, folders of other businesses, plain messages. */
import { askFolder } from 'core/lib/vyx-doctypes'
import type { Db } from 'server/db'
import type { AfterCommit } from 'server/db/after-commit'
import { withoutLinks } from 'server/outbox/without-links'
import type { System } from 'server/system'
import { pushToPhones } from './push'

export type NoticeType =
  'inviteTeamMember' | 'publishFolder' | 'unPublishFolder' | 'subscribeFolder' | 'unSubscribeFolder' | 'standardMessage'

interface Notice {
  type: NoticeType
  /** The business that causes it. */
  from: { id: number; name?: string }
  /** `message` is the text of a plain message; the other types have texts of their own. */
  attributes?: Record<string, unknown>
  /** What phones show in its place, where the text is for nobody else's eyes. */
  lockedScreenText?: string
}

/** A person, or a number whose owner has not signed in yet. */
export interface Addressee {
  userId?: number
  mobile?: string
  mobileCountryId?: number
}

/** The screen that opens a notice. */
const templates: Record<NoticeType, string> = {
  inviteTeamMember: 'teamInviteAccept',
  publishFolder: 'folderPubSub',
  unPublishFolder: 'folderPubSub',
  subscribeFolder: 'folderPubSub',
  unSubscribeFolder: 'folderPubSub',
  standardMessage: 'standardMessage',
}

/** The change that is told about. Its `db` may be an open transaction. */
interface Occasion {
  system: System
  db: Db
  afterCommit: AfterCommit
}

/** Lays the notice into the inbox of each, and sends it to his phones once everything is stored. */
export async function notify({ system, db, afterCommit }: Occasion, notice: Notice, addressees: Addressee[]) {
  if (addressees.length === 0) return
  const { type, from } = notice
  const businessName = withoutLinks(from.name ?? '')
  const attributes: Record<string, unknown> = { businessName, ...notice.attributes }
  const textFor = (transport: 'bx' | 'push') =>
    askFolder<string>(system.doctypes, {}, 'notifications', 'msgTemplate', { type, transport, row: { attributes } })
  const stored = { ...attributes, message: textFor('bx'), templateId: templates[type], read: false, allowUserAction: true }
  const sent = await db.rows<{ id: number; userId: number | null }>(
    `insert into applications.notifications (id, owner_business_id, type, attributes, user_id, mobile, mobile_country_id)
     select nextval('applications.ids'), $1, $2, $3, "userId", mobile, "mobileCountryId"
     from jsonb_to_recordset($4::jsonb) as addressee ("userId" bigint, mobile text, "mobileCountryId" integer)
     returning id, user_id as "userId"`,
    [from.id, type, JSON.stringify(stored), JSON.stringify(addressees)],
  )
  const content = { title: businessName || 'Brixholm', text: notice.lockedScreenText ?? textFor('push') ?? '' }
  afterCommit(() => pushToPhones(system, content, sent))
}

export function administratorsOf(db: Db, businessId: number): Promise<Addressee[]> {
  return db.rows<Addressee>(
    `select e.id as "userId" from applications.docs e join directory.users u on u.id = e.id
     where e.owner_business_id = $1 and e.type = 'employees' and e.deleted_at is null
       and e.attributes @> '{"customFields": {"groups": ["admin"]}}' and u.closed_at is null
     order by e.id`,
    [businessId],
  )
}
