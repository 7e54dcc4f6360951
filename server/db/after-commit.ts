/** What follows a transaction once everything is stored: messages, which nobody can take back. */
import type { Db } from './index'

export type Follower = () => Promise<unknown>

export type AfterCommit = (work: Follower) => void

/** A transaction whose work may leave something for afterwards. */
export async function storeAndFollow<Result>(db: Db, work: (db: Db, afterCommit: AfterCommit) => Promise<Result>): Promise<Result> {
  const followers: Follower[] = []
  const result = await db.transaction((transaction) => work(transaction, (follower) => followers.push(follower)))
  await runFollowers(followers)
  return result
}

/** The change stays, whatever becomes of them. */
export async function runFollowers(followers: Follower[]) {
  for (const follow of followers) await follow().catch((failure: Error) => console.error('After a transaction:', failure.stack))
}
