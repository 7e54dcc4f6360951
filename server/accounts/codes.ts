import { randomInt } from 'node:crypto'
import { countryIdIn, india, plainNumber } from 'server/outbox/countries'
import { Refusal, unreadable } from 'server/refusal'
import type { System } from 'server/system'
import { beginSteps, type Medium, type SentCode, type Steps, takeStep } from './anonymous-sessions'
import { countTry } from './attempts'
import { hashOf } from './session-ids'

const minute = 60
const pause = { tries: 1, seconds: 30 }
const codesPerHour = { tries: 5, seconds: 60 * minute }
/** Over all codes of an address, so that nobody reaches an account by asking for new codes again and again. */
const checksPerDay = { tries: 10, seconds: 24 * 60 * minute }
const triesPerCode = 5
const codeLifetime = 10 * minute * 1000

interface Address {
  medium: Medium
  to: string
  countryId: number
}

/** A mobile number or mail address in the one form in which accounts and codes compare it. */
export function addressOf(medium: string, text: string, country: string | number = india): Address {
  const countryId = countryIdIn(country)
  const to = medium === 'mobile' ? plainNumber(text, countryId) : text.trim().toLowerCase()
  if (medium === 'mobile' && !/^\d{6,15}$/.test(to)) throw new Refusal(422, 'Please enter a mobile number.')
  if (medium === 'email' && !/^[^\s@<>,;"]+@[^\s@<>,;"]+\.[^\s@<>,;".]+$/.test(to)) throw new Refusal(422, 'Please enter an email address.')
  if (medium !== 'mobile' && medium !== 'email') throw unreadable()
  return { medium, to, countryId }
}

/** Sends a code and returns the id of the session in which it counts: the given one while it lives, else a new one. */
export async function sendCode(system: System, id: string | undefined, address: Address): Promise<string> {
  const { db, outbox } = system
  const name = nameOf(address)
  if (!(await countTry(db, `code soon ${name}`, pause))) throw new Refusal(429, 'Please wait 30 seconds before you ask for a new code.')
  if (!(await countTry(db, `code ${name}`, codesPerHour)))
    throw new Refusal(429, 'Too many codes were sent there. Please try again in an hour.')
  const code = String(randomInt(10_000)).padStart(4, '0')
  const remember = (session: string) => (steps: Steps) => {
    const { medium, ...where } = address
    const sent: SentCode = { ...where, hash: hashOf(`${session} ${code}`), expiresAt: Date.now() + codeLifetime, tries: 0 }
    steps.codes = { ...steps.codes, [medium]: sent }
    return session
  }
  let session = id && (await takeStep(db, id, remember(id)))
  if (!session) {
    session = await beginSteps(db, {})
    await takeStep(db, session, remember(session))
  }
  await outbox.send({ ...address, subject: 'Your Brixholm code', text: `${code} is your Brixholm code. It is valid for ten minutes.` })
  return session
}

/** Compares a typed code with the last one sent to this medium. */
export async function checkCode({ db }: System, id: string | undefined, medium: string, typed: string) {
  const verdict = await takeStep(db, id, async ({ codes }, transaction) => {
    const sent = medium === 'email' ? codes?.email : codes?.mobile
    if (!sent || sent.expiresAt < Date.now() || sent.tries >= triesPerCode) return 'gone'
    const name = `check ${nameOf({ medium: medium === 'email' ? 'email' : 'mobile', ...sent })}`
    if (!(await countTry(transaction, name, checksPerDay))) return 'gone'
    sent.tries++
    if (sent.hash !== hashOf(`${id} ${typed.trim()}`)) return 'wrong'
    sent.proved = true
    return 'right'
  })
  if (verdict === 'wrong') throw new Refusal(422, 'This code is wrong.')
  if (verdict !== 'right') throw new Refusal(422, 'This code is no longer valid. Please ask for a new one.')
}

/** Whether a right code came back from this address in the session. */
export function isProved({ codes }: Steps, { medium, to, countryId }: Address): boolean {
  const sent = codes?.[medium]
  return sent?.proved === true && sent.to === to && (medium === 'email' || sent.countryId === countryId)
}

const nameOf = ({ medium, to, countryId }: Address) => (medium === 'email' ? to : `${countryId} ${to}`)
