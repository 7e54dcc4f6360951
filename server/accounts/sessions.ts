import type { Config } from 'server/config'
import type { Db } from 'server/db'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { type PersonRow, type Tracking, type UserEnvironment, userEnvironment } from './environment'
import { hashOf, newSessionId } from './session-ids'

/** The signed-in caller: who, of which business, in which groups. Nothing of it comes from a request. */
export interface Session {
  /** Names the session in the database, for what belongs to it: progress, running queries. */
  key: string
  userId: number
  /** None for somebody who was invited and has not joined yet. */
  businessId?: number
  groups: string[]
  /** His mobile number, once a code has come back from it. The country is in `env.loginCountryId`. */
  verifiedMobile?: string
  /** Of the business, such as "+05:30". */
  timezone: string
  /** The `env` of `DoctypeArgs`, the same object for the whole request. */
  env: UserEnvironment
  /** Whether his phone tells where he is, and when. */
  tracking?: Tracking
  /** Of the own business's settings, for `settings.treeOf`. */
  settingsVersion: number
}

const days = 24 * 3600
const lifetime = 30 * days

export const isAdmin = ({ groups }: Session) => groups.includes('admin')

/** Whoever may see where all people are and were. */
export const seesTeam = ({ groups }: Session) => groups.includes('admin') || groups.includes('sales-manager')

/** An administrator of the business that operates the platform. */
export const isOperator = ({ homeBusinessId }: Config, session: Session) => isAdmin(session) && session.businessId === homeBusinessId

/** The caller's business. Without one only his own account, notifications and invitations are open to him. */
export function businessOf({ businessId }: Session): number {
  if (businessId === undefined) throw new Refusal(403, 'Join or start a business first.')
  return businessId
}

/** Signs a person in and returns the session id, which only the client keeps. */
export async function openSession(db: Db, userId: number): Promise<string> {
  const id = newSessionId()
  await forgetExpired(db)
  await db.rows('insert into directory.sessions (id_hash, user_id, expires_at) values ($1, $2, now() + make_interval(secs => $3))', [
    hashOf(id),
    userId,
    lifetime,
  ])
  return id
}

/** The living session of an id. One query tells account, business and employee. */
export async function findSession({ db, settings, config }: System, id: string | undefined): Promise<Session | undefined> {
  if (!id) return undefined
  const [person] = await db.rows<PersonRow & { key: string; ageing: boolean }>(personQuery, [hashOf(id), lifetime - days])
  if (!person) return undefined
  if (person.ageing) await keepAlive(db, person.key)
  const { businessId, settingsVersion } = person
  const tree = businessId === null ? {} : await settings.treeOf(db, businessId, settingsVersion)
  const env = userEnvironment(person, tree, config.homeBusinessId)
  return {
    key: person.key,
    userId: person.userId,
    businessId: businessId ?? undefined,
    groups: env.groups,
    verifiedMobile: (person.mobileVerified && person.mobile) || undefined,
    timezone: env.timezone,
    env,
    tracking: person.tracking ?? undefined,
    settingsVersion,
  }
}

const personQuery = `
  select s.id_hash as key, s.expires_at < now() + make_interval(secs => $2) as ageing,
    u.id as "userId", u.login_name as "accountName", u.mobile, u.mobile_country_id as "mobileCountryId", u.mobile_verified as "mobileVerified",
    b.id as "businessId", b.handle, b.timezone, coalesce(b.settings_version, 0) as "settingsVersion",
    e.name as "recordName", e.attributes -> 'customFields' -> 'employeeName' as "employeeName",
    e.attributes -> 'customFields' -> 'groups' as groups,
    -- For him alone: joined, it would be worked out for everybody.
    (select jsonb_build_object('hours', t.hours) from applications.tracked_people t
     where t.employee_id = e.id and t.policy is not null and not t.is_off) as tracking,
    e.attributes -> 'gpsNextReminder' as "gpsNextReminder",
    (select a.id from applications.addressbook a
     where a.type = 'team' and a.attributes ->> 'userId' = u.id::text and a.owner_business_id = u.business_id and a.deleted_at is null
     order by a.id limit 1) as "addressbookId"
  from directory.sessions s
  join directory.users u on u.id = s.user_id
  left join directory.businesses b on b.id = u.business_id
  left join applications.docs e
    on e.id = u.id and e.type = 'employees' and e.owner_business_id = u.business_id and e.deleted_at is null
  where s.id_hash = $1 and s.expires_at > now() and not u.disabled and u.closed_at is null
    and (u.business_id is null or (e.id is not null and not b.disabled))`

export async function endSession(db: Db, id: string | undefined) {
  if (id) await db.rows('delete from directory.sessions where id_hash = $1', [hashOf(id)])
}

/** Ends every session of these people, but not the one in which the change is made. */
export async function endSessionsOf(db: Db, userIds: number[], except = '') {
  await db.rows('delete from directory.sessions where user_id = any($1::bigint[]) and id_hash <> $2', [userIds, except])
}

/**
 * Refuses new passwords that come from a session which was ended meanwhile: who is in it may know only the one that was just replaced.
 * People who are new in this transaction get theirs, because an upload goes on after its administrator has signed out.
 */
export async function refuseEnded(db: Db, userIds: number[], key: string) {
  const [known] = await db.rows(
    `select id from directory.users where id = any($1::bigint[]) and created_at <> now()
       and not exists (select id_hash from directory.sessions where id_hash = $2) limit 1`,
    [userIds, key],
  )
  if (known) throw new Refusal(401, 'Your session has ended. Please sign in again.')
}

/** Once a day is enough: a session lives for thirty days after its last use. */
async function keepAlive(db: Db, key: string) {
  await db.rows('update directory.sessions set expires_at = now() + make_interval(secs => $2) where id_hash = $1', [key, lifetime])
}

async function forgetExpired(db: Db) {
  await db.rows(`delete from directory.sessions where id_hash in
    (select id_hash from directory.sessions where expires_at < now() limit 1000 for update skip locked)`)
  await db.rows(`delete from directory.attempts where name_hash in
    (select name_hash from directory.attempts where expires_at < now() limit 1000 for update skip locked)`)
}
