import type { Db } from 'server/db'
import { plainNumber } from 'server/outbox/countries'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { countTry, forgetTries, spentLimit } from './attempts'
import { handleWithoutBusiness } from './environment'
import { isPassword } from './passwords'
import { openSession } from './sessions'

export interface Credentials {
  bxhandle: string
  /** The login name. With the handle for people without a business: the mobile number. */
  employeeName: string
  password: string
  /** Where the request came from. */
  address: string
}

/** An account that may sign in, as far as its password is right. */
export interface Account {
  id: number
  businessId: number | null
  passwordHash: string | null
  mobile: string | null
  mobileCountryId: number | null
  email: string | null
}

const minute = 60

/**
 * How many wrong passwords are taken. Somebody elsewhere must not lock a person out, so most tries count for name and address
 * together. Right ones never count: one address may be that of a gate with all its guards.
 */
const wrongPasswords = (credentials: Credentials) => [
  { name: nameAtAddress(credentials), tries: 10, seconds: 15 * minute, fromLast: true, wait: '15 minutes' },
  { name: nameAnywhere(credentials), tries: 200, seconds: 60 * minute, wait: 'an hour' },
  { name: `sign in from ${credentials.address}`, tries: 120, seconds: minute, wait: 'a minute' },
]

const nameAnywhere = ({ bxhandle, employeeName }: Credentials) =>
  `sign in ${bxhandle.trim().toLowerCase()} ${employeeName.trim().toLowerCase()}`

const nameAtAddress = (credentials: Credentials) => `${nameAnywhere(credentials)} from ${credentials.address}`

/** Returns the id of the new session. `onlyBusiness` keeps out everybody else, with the same words as a wrong password. */
export async function signIn(system: System, credentials: Credentials, onlyBusiness?: number): Promise<string> {
  const { db } = system
  const limits = wrongPasswords(credentials)
  const refuseLocked = async () => {
    const spent = await spentLimit(db, limits)
    if (spent) throw new Refusal(429, `Too many wrong tries. Please wait ${spent.wait}.`)
  }
  await refuseLocked()
  const account = await accountWithPassword(db, credentials)
  if (!account || (onlyBusiness !== undefined && account.businessId !== onlyBusiness)) {
    for (const limit of limits) await countTry(db, limit.name, limit)
    throw wrongLogin()
  }
  // Many tries at the same moment count too: the right one among them comes too late.
  await refuseLocked()
  await forgetTries(db, nameAtAddress(credentials))
  return db.transaction(async (transaction) => {
    // Comparing takes a while. Whoever changes the password meanwhile ends this session with the others, or it is not opened.
    await transaction.rows('select id from directory.users where id = $1 for share', [account.id])
    const present = await accountsNamed(transaction, credentials.bxhandle, credentials.employeeName)
    if (!present.some(({ id, passwordHash }) => id === account.id && passwordHash === account.passwordHash)) throw wrongLogin()
    return openSession(transaction, account.id)
  })
}

const wrongLogin = () => new Refusal(422, 'Brixholm Handle, Employee Id or Password is wrong.')

/** After a new password: what was tried before says nothing about it. */
export async function forgetWrongPasswords(db: Db, credentials: Credentials) {
  for (const name of [nameAtAddress(credentials), nameAnywhere(credentials)]) await forgetTries(db, name)
}

async function accountWithPassword(db: Db, credentials: Credentials): Promise<Account | undefined> {
  const accounts = await accountsNamed(db, credentials.bxhandle, credentials.employeeName)
  if (accounts.length === 0) await isPassword(credentials.password, null)
  for (const account of accounts) {
    if (await isPassword(credentials.password, account.passwordHash)) return account
  }
}

/** Open accounts under a handle and name. Only a mobile number can belong to several, in different countries. */
export async function accountsNamed(db: Db, handle: string, name: string): Promise<Account[]> {
  const columns = `u.id, u.business_id as "businessId", u.password_hash as "passwordHash", u.mobile,
    u.mobile_country_id as "mobileCountryId", u.email`
  if (handle.trim().toLowerCase() === handleWithoutBusiness) {
    return db.rows<Account>(
      `select ${columns} from directory.users u
       where u.business_id is null and u.mobile = $1 and not u.disabled and u.closed_at is null`,
      [plainNumber(name)],
    )
  }
  return db.rows<Account>(
    `select ${columns} from directory.businesses b join directory.users u on u.business_id = b.id
     where lower(b.handle) = lower($1) and lower(u.login_name) = lower($2) and not b.disabled and not u.disabled and u.closed_at is null`,
    [handle.trim(), name.trim()],
  )
}
