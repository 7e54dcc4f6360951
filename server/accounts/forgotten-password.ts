import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { changePassword } from './account-changes'
import { type Steps, takeStep } from './anonymous-sessions'
import { isProved } from './codes'
import { hashPassword } from './passwords'
import { openSession } from './sessions'
import { type Account, accountsNamed, type Credentials, forgetWrongPasswords } from './sign-in'
import { proveNumber } from './verified-numbers'

/** Who has proved to own an address learns that it is the wrong one, and nothing about the account. */
const unknownAddress =
  'No account with this handle and Employee Id has the mobile number or email address that you verified. Correct them, or ask your administrator for a new password.'

/** Replaces a password for who has proved, in this session, to own the number or mail address stored with the account. */
export async function replaceForgottenPassword(system: System, session: string | undefined, credentials: Credentials): Promise<string> {
  const { db } = system
  const passwordHash = await hashPassword(credentials.password)
  const opened = await takeStep(db, session, async (steps, transaction) => {
    const accounts = await accountsNamed(transaction, credentials.bxhandle, credentials.employeeName)
    const account = accounts.find((each) => maySignIn(each) && ownsAddress(steps, each))
    if (!account) return undefined
    await changePassword(transaction, account.id, passwordHash)
    if (ownsNumber(steps, account)) await proveNumber(transaction, account.id)
    delete steps.codes
    return openSession(transaction, account.id)
  })
  if (!opened) throw new Refusal(422, unknownAddress)
  await forgetWrongPasswords(db, credentials)
  return opened
}

/** An employee signs in from the day he has a password. Who has no business yet gets his first one here. */
const maySignIn = ({ businessId, passwordHash }: Account) => businessId === null || passwordHash !== null

const ownsAddress = (steps: Steps, account: Account) =>
  ownsNumber(steps, account) || (account.email !== null && isProved(steps, { medium: 'email', to: account.email, countryId: 0 }))

const ownsNumber = (steps: Steps, { mobile, mobileCountryId }: Account) =>
  mobile !== null && mobileCountryId !== null && isProved(steps, { medium: 'mobile', to: mobile, countryId: mobileCountryId })
