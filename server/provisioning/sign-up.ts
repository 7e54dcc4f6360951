import { beginSteps, type SignUp, type Steps, takeStep } from 'server/accounts/anonymous-sessions'
import { addressOf, isProved } from 'server/accounts/codes'
import { handleWithoutBusiness } from 'server/accounts/environment'
import { hashPassword } from 'server/accounts/passwords'
import { openSession } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { provisionBusiness } from './'

interface BusinessProfile {
  bname: string
  bxhandle: string
  adminName: string
  password: string
}

interface AdminContact {
  mobile: string
  emailId: string
  countryId: string
}

/** The first step. It draws the numbers of business and administrator and stores nothing but the session. */
export async function beginSignUp({ db }: System, profile: BusinessProfile): Promise<{ session: string; signUp: SignUp }> {
  const handle = profile.bxhandle.trim()
  const adminName = profile.adminName.trim()
  if (!adminName) throw new Refusal(422, 'Admin Id can not be null')
  await refuseHandle(db, handle)
  const passwordHash = await hashPassword(profile.password)
  const [{ businessId, employeeId }] = await db.rows<{ businessId: number; employeeId: number }>(
    `select nextval('applications.ids') as "businessId", nextval('applications.ids') as "employeeId"`,
  )
  const signUp = { businessId, employeeId, name: profile.bname.trim() || handle, handle, adminName, passwordHash }
  return { session: await beginSteps(db, { signUp }), signUp }
}

/** The last step: makes the business and signs its administrator in. */
export async function finishSignUp(system: System, session: string | undefined, contact: AdminContact): Promise<string> {
  const userId = await takeStep(system.db, session, async (steps, db) => {
    if (steps.finished) return steps.finished.userId
    if (!steps.signUp) return undefined
    const { businessId, employeeId, name, handle, adminName, passwordHash } = steps.signUp
    await provisionBusiness(system, db, {
      id: businessId,
      name,
      handle,
      administrator: { id: employeeId, name: adminName, passwordHash, ...provedContact(system, steps, contact) },
    })
    delete steps.signUp
    delete steps.codes
    steps.finished = { userId: employeeId }
    return employeeId
  })
  if (userId === undefined) throw new Refusal(422, 'This sign-up has expired. Please start again.')
  return openSession(system.db, userId)
}

/** Letters, digits, "-" and "_" only, and nobody else's. */
export async function refuseHandle(db: Db, handle: string) {
  if (!/^[\w-]{3,30}$/.test(handle)) throw new Refusal(422, 'A Brixholm Handle has 3 to 30 letters, digits, "-" or "_", and no spaces.')
  const [taken] = await db.rows('select id from directory.businesses where lower(handle) = lower($1)', [handle])
  if (taken || handle.toLowerCase() === handleWithoutBusiness) throw new Refusal(422, `The Brixholm Handle "${handle}" is already taken.`)
}

/** Where a gateway can reach the administrator, one address must have been proved: the password is recovered through it. */
function provedContact({ outbox }: System, steps: Steps, { mobile, emailId, countryId }: AdminContact) {
  const phone = mobile.trim() ? addressOf('mobile', mobile, countryId || undefined) : undefined
  const mail = emailId.trim() ? addressOf('email', emailId) : undefined
  const reachable = (['mobile', 'email'] as const).filter(outbox.reaches)
  const proved = [phone, mail].filter((address) => address && isProved(steps, address))
  if (reachable.length && !proved.some((address) => address && reachable.includes(address.medium))) {
    throw new Refusal(
      422,
      reachable.includes('mobile') ? 'Please verify your mobile number first.' : 'Please verify your email address first.',
    )
  }
  return { mobile: phone?.to, mobileCountryId: phone?.countryId, mobileVerified: proved.includes(phone) && Boolean(phone), email: mail?.to }
}
