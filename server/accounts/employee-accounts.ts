import type { Db } from 'server/db'
import { india, plainNumber } from 'server/outbox/countries'
import { Refusal } from 'server/refusal'
import { endSessionsOf, refuseEnded } from './sessions'

/** The folder in which everybody who signs in has his record. Whoever creates a record is one of them. */
export const peopleFolder = 'employees'

interface EmployeeRecord {
  id: number
  name: string | null
  password: string | null
  mobile: string | null
  mobileCountryId: number | null
  email: string | null
  deleted: boolean
}

/**
 * Brings the accounts of employees in step with their records, which were just stored, changed or marked as deleted.
 * A password, already hashed, moves from the record to the account. `except` is the session that makes the change.
 *
 * Refuses a login name that is taken. Answers whether it changed records itself.
 */
export async function followEmployees(db: Db, businessId: number, employeeIds: number[], except?: string): Promise<boolean> {
  const records = await db.rows<EmployeeRecord>(
    `select id, name, deleted_at is not null as deleted, fields ->> 'password' as password, fields ->> 'mobile' as mobile,
       vyx_number(fields ->> 'mobileCountryId') as "mobileCountryId", fields ->> 'emailId' as email
     from applications.docs, lateral (select attributes -> 'customFields' as fields) as custom
     where owner_business_id = $1 and type = 'employees' and id = any($2::bigint[])`,
    [businessId, employeeIds],
  )
  await storeAccounts(db, businessId, records)
  const withPassword = records.filter(({ password }) => password).map(({ id }) => id)
  if (withPassword.length) await movePasswords(db, withPassword)
  if (withPassword.length && except) await refuseEnded(db, withPassword, except)
  const changedLogins = await tellWhoSignsIn(db, employeeIds)
  const lostLogin = new Set(changedLogins.filter(({ allowLogin }) => !allowLogin).map(({ id }) => id))
  const signedOut = records.filter(({ id, password, deleted }) => password || deleted || lostLogin.has(id)).map(({ id }) => id)
  if (signedOut.length) await endSessionsOf(db, signedOut, except)
  const contacts = await followNumbers(db, businessId, employeeIds)
  return withPassword.length + changedLogins.length + contacts > 0
}

/** The address book shows the number that a person has now. By it he finds his own entry there. */
async function followNumbers(db: Db, businessId: number, employeeIds: number[]): Promise<number> {
  const changed = await db.rows(
    `update applications.addressbook a
     set attributes = a.attributes || jsonb_build_object('mobile', u.mobile, 'mobileCountryId', u.mobile_country_id), last_modified = now()
     from directory.users u
     where u.id = any($2::bigint[]) and u.mobile is not null and a.type = 'team' and a.attributes ->> 'userId' = u.id::text
       and a.owner_business_id = $1 and a.deleted_at is null
       and not a.attributes @> jsonb_build_object('mobile', u.mobile, 'mobileCountryId', u.mobile_country_id)
     returning a.id`,
    [businessId, employeeIds],
  )
  return changed.length
}

async function storeAccounts(db: Db, businessId: number, records: EmployeeRecord[]) {
  const accounts = records.map(({ mobile, mobileCountryId, email, name, ...record }) => ({
    ...record,
    name: name?.trim() || null,
    mobile: plainNumber(mobile, mobileCountryId ?? india) || null,
    country: mobileCountryId ?? india,
    email: email?.trim().toLowerCase() || null,
  }))
  await refuseTakenNames(db, businessId, accounts)
  const storing = db.rows(
    `insert into directory.users as known (id, business_id, login_name, password_hash, mobile, mobile_country_id, email, closed_at)
     select id, $1, name, password, mobile, country, email, case when deleted then now() end
     from jsonb_to_recordset($2::jsonb)
       as account (id bigint, name text, password text, mobile text, country integer, email text, deleted boolean)
     on conflict (id) do update set business_id = excluded.business_id, login_name = excluded.login_name,
       password_hash = coalesce(excluded.password_hash, known.password_hash), email = excluded.email,
       mobile = excluded.mobile, mobile_country_id = excluded.mobile_country_id, closed_at = coalesce(known.closed_at, excluded.closed_at),
       mobile_verified = known.mobile_verified
         and (known.mobile, known.mobile_country_id) is not distinct from (excluded.mobile, excluded.mobile_country_id)`,
    [businessId, JSON.stringify(accounts)],
  )
  // Somebody else has stored the same name since it was looked for.
  await storing.catch((failure) => {
    throw failure.code === '23505' ? new Refusal(422, 'Somebody else has just taken this Login Name. Choose another one.') : failure
  })
}

async function refuseTakenNames(db: Db, businessId: number, accounts: { id: number; name: string | null; deleted: boolean }[]) {
  const named = accounts.filter(({ name, deleted }) => name && !deleted)
  const own = new Set<string>()
  const twice = named.find(({ name }) => own.size === own.add(String(name).toLowerCase()).size)
  const [taken] = await db.rows<{ name: string }>(
    `select login_name as name from directory.users
     where business_id = $1 and lower(login_name) = any($2::text[]) and closed_at is null and id <> all($3::bigint[]) limit 1`,
    [businessId, [...own], accounts.map(({ id }) => id)],
  )
  const name = taken?.name ?? twice?.name
  if (name) throw new Refusal(422, `The Login Name "${name}" is already used.`)
}

async function movePasswords(db: Db, employeeIds: number[]) {
  await db.rows(`update applications.docs set attributes = attributes #- '{customFields,password}' where id = any($1::bigint[])`, [
    employeeIds,
  ])
}

/** Who has a password signs in as long as he has a Login Name. His record says whether he can. Answers where that changed. */
function tellWhoSignsIn(db: Db, employeeIds: number[]) {
  return db.rows<{ id: number; allowLogin: boolean }>(
    `update applications.docs as employee
     set attributes = jsonb_set(employee.attributes, '{customFields,allowLogin}', to_jsonb(u.login_name is not null))
     from directory.users u
     where employee.id = any($1::bigint[]) and u.id = employee.id and u.password_hash is not null and employee.deleted_at is null
       and coalesce(employee.attributes #>> '{customFields,allowLogin}', 'false') <> (u.login_name is not null)::text
     returning employee.id, u.login_name is not null as "allowLogin"`,
    [employeeIds],
  )
}

/** Call it after every change that may close a login or take a group away: a business always keeps an administrator. */
export async function keepAdministrator(db: Db, businessId: number) {
  // Two administrators who remove each other at the same moment must not both succeed.
  await db.rows('select id from directory.businesses where id = $1 for no key update', [businessId])
  const [administrator] = await db.rows(
    `select e.id from applications.docs e join directory.users u on u.id = e.id
     where e.owner_business_id = $1 and e.type = 'employees' and e.deleted_at is null
       and e.attributes @> '{"customFields": {"groups": ["admin"]}}'
       and u.login_name is not null and u.password_hash is not null and not u.disabled and u.closed_at is null
     limit 1`,
    [businessId],
  )
  if (!administrator) throw new Refusal(422, 'A business needs at least one administrator who can sign in.')
}
