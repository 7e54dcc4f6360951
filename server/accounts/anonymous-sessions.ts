import type { Db } from 'server/db'
import { hashOf, newSessionId } from './session-ids'

/** What somebody without a session has told and proved so far, to sign up or to replace a forgotten password. */
export interface Steps {
  signUp?: SignUp
  codes?: { [medium in Medium]?: SentCode }
  /** The sign-up is done. A client that missed the answer may ask for it again for ten minutes. */
  finished?: { userId: number }
}

export interface SignUp {
  businessId: number
  employeeId: number
  name: string
  handle: string
  adminName: string
  passwordHash: string
}

export type Medium = 'mobile' | 'email'

export interface SentCode {
  to: string
  countryId: number
  /** Of the session id and the code: four digits alone would be found by trying. */
  hash: string
  /** In milliseconds. */
  expiresAt: number
  tries: number
  proved?: boolean
}

/** Begins an anonymous session, which lives for an hour after its last step. */
export async function beginSteps(db: Db, steps: Steps): Promise<string> {
  const id = newSessionId()
  await db.rows("insert into directory.sessions (id_hash, expires_at, steps) values ($1, now() + interval '1 hour', $2)", [
    hashOf(id),
    JSON.stringify(steps),
  ])
  return id
}

/**
 * Runs one step in a transaction, alone on this session, and keeps what it changed in `steps`.
 * Nothing happens when the session is gone or belongs to somebody who is signed in.
 */
export function takeStep<Answer>(
  db: Db,
  id: string | undefined,
  step: (steps: Steps, db: Db) => Answer | Promise<Answer>,
): Promise<Answer | undefined> {
  return db.transaction(async (transaction) => {
    const key = hashOf(id ?? '')
    const [session] = await transaction.rows<{ steps: Steps }>(
      'select steps from directory.sessions where id_hash = $1 and user_id is null and expires_at > now() for update',
      [key],
    )
    if (!session) return undefined
    const answer = await step(session.steps, transaction)
    const expiry = session.steps.finished ? "least(expires_at, now() + interval '10 minutes')" : "now() + interval '1 hour'"
    await transaction.rows(`update directory.sessions set steps = $2, expires_at = ${expiry} where id_hash = $1`, [
      key,
      JSON.stringify(session.steps),
    ])
    return answer
  })
}
