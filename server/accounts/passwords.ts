import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'
import { type Asker, atMost, fairTurns } from 'server/at-most'
import { Busy, Refusal } from 'server/refusal'

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)

/** What a hash costs. Each hash names its own price, so that it can rise later. */
const cost = { N: 2 ** 14, r: 8, p: 5 }

/**
 * "scrypt.N.r.p.salt.key". It takes a tenth of a second: never hash inside a database transaction. `storing` is who stores people with
 * their passwords, perhaps thousands: he waits longer than those who set their own.
 */
export async function hashPassword(password: string, storing?: Asker): Promise<string> {
  if (password.length < 6) throw new Refusal(422, 'A password needs at least 6 characters.')
  const salt = randomBytes(16)
  const hash = () => inTurn(() => deriveKey(password, salt, cost))
  const key = await (storing ? inTurnOfFirms(storing, () => oneOfRecords(hash)) : hash())
  return ['scrypt', cost.N, cost.r, cost.p, salt.toString('base64url'), key.toString('base64url')].join('.')
}

/** Without a hash it takes as long and is false, so that nobody learns from the time whether an account exists. */
export async function isPassword(password: string, hash: string | null | undefined): Promise<boolean> {
  return (await matches(password, hash ?? noHash)) && Boolean(hash)
}

const comparisons = new Map<string, Promise<boolean>>()
const mostComparisons = 20

/** Many phones may use one login at the same moment: they share the work. */
function matches(password: string, hash: string): Promise<boolean> {
  const name = JSON.stringify([hash, password])
  const known = comparisons.get(name)
  if (known) return known
  if (comparisons.size >= mostComparisons) throw new Busy()
  const comparison = inTurn(() => compare(password, hash)).finally(() => comparisons.delete(name))
  comparisons.set(name, comparison)
  return comparison
}

async function compare(password: string, hash: string): Promise<boolean> {
  const [, N, r, p, salt, key] = hash.split('.')
  const found = await deriveKey(password, Buffer.from(salt, 'base64url'), { N: Number(N), r: Number(r), p: Number(p) })
  return timingSafeEqual(found, Buffer.from(key, 'base64url'))
}

/** Node has four threads for such work, which also compress the answers to everybody else: passwords get half of them. */
const inTurn = atMost(2)
/** Those that come with records get half of that half, and each firm its turn. */
const oneOfRecords = atMost(1)
const inTurnOfFirms = fairTurns()

const noHash = ['scrypt', cost.N, cost.r, cost.p, 'AAAA', Buffer.alloc(32).toString('base64url')].join('.')

/** For an account whose owner has not chosen a password yet: no password has this hash. */
export const unknownPassword = () =>
  ['scrypt', cost.N, cost.r, cost.p, randomBytes(16).toString('base64url'), randomBytes(32).toString('base64url')].join('.')

const deriveKey = (password: string, salt: Buffer, price: typeof cost) =>
  derive(password.normalize('NFC'), salt, 32, { ...price, maxmem: 256 * price.N * price.r })
