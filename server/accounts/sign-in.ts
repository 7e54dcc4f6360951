import type { Db } from 'server/db'
import { plainNumber } from 'server/outbox/countries'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { countTry, forgetTries } from './attempts'
import { isPassword } from './passwords'
import { openSession } from './sessions'

export interface Credentials {
  bxhandle: string
  /** The login name. With the handle for people without a business: the mobile number. */
  employeeName: string
  password: string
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

/** People without a business sign in under this handle. No business can take it. */
export const handleWithoutBusiness = 'brixholm'

const wrongPasswords = { tries: 10, seconds: 15 * 60, fromLast: true }

/** Returns the id of the new session. `onlyBusiness` keeps out everybody else, with the same words as a wrong password. */
export async function signIn(system: System, credentials: Credentials, onlyBusiness?: number): Promise<string> {
  const { db } = system
  const lock = signInLock(credentials)
  // Counted before the password is looked at, so that many tries at the same moment count too.
  if (!(await countTry(db, lock, wrongPasswords))) throw new Refusal(429, 'Too many wrong tries. Please wait 15 minutes.')
  const account = await accountWithPassword(db, credentials)
  if (!account || (onlyBusiness !== undefined && account.businessId !== onlyBusiness)) {
    throw new Refusal(422, 'Brixholm Handle, Employee Id or Password is wrong.')
  }
  await forgetTries(db, lock)
  return openSession(db, account.id)
}

/** The name under which wrong passwords are counted. */
export const signInLock = ({ bxhandle, employeeName }: Credentials) =>
  `sign in ${bxhandle.trim().toLowerCase()} ${employeeName.trim().toLowerCase()}`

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
