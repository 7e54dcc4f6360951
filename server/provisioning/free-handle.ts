import { handleWithoutBusiness } from 'server/accounts/environment'
import type { Db } from 'server/db'

/** A handle of the letters of the name, with a number where somebody else has it. */
export async function freeHandle(db: Db, name: string): Promise<string> {
  const letters = name
    .normalize('NFKD')
    .replace(/[^\w\s-]/g, '')
    .trim()
    .replace(/[\s-]+/g, '-')
    .toLowerCase()
    .slice(0, 24)
  const base = letters.length >= 3 ? letters : `firm-${letters}`
  const taken = await db.rows<{ handle: string }>(
    "select lower(handle) as handle from directory.businesses where lower(handle) like $1 || '%'",
    [base],
  )
  const known = new Set([handleWithoutBusiness, ...taken.map(({ handle }) => handle)])
  const candidates = [base, ...Array.from({ length: known.size + 1 }, (_, index) => `${base}-${index + 2}`)]
  return candidates.find((handle) => !known.has(handle))!
}
