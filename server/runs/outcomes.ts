import { ourFault, Refusal } from 'server/refusal'
import type { Tell } from './elements'
import { RunLost } from './run-lost'

/** What became of one of the people or contracts of a run: a row of the result that people read. */
export interface Outcome {
  title: string
  status: string
  /** Why it failed. */
  err?: string
}

/** One failure never stops the others, except where another server goes on with the run. */
export function notMade(title: string, failure: unknown): Outcome {
  if (failure instanceof RunLost) throw failure
  const isRefusal = failure instanceof Refusal
  if (!isRefusal) console.error(`Not made for ${title}:`, failure)
  return { title, status: 'Not made', err: isRefusal ? failure.message : ourFault }
}

/** Tells the records that one of them brought, and that `done` are ready. */
export async function tellDone(tell: Tell, records: object[], done: number) {
  for (const record of records.slice(0, -1)) await tell(record)
  await tell({ ...records.at(-1), index: String(done) })
}

/** The last element. The failed ones come first. The page shows the first row as headings. */
export function resultOf(outcomes: Outcome[]) {
  const failed = outcomes.filter(({ err }) => err)
  const others = outcomes.filter(({ err }) => !err)
  if (!failed.length) return { status: 'ok', message: [{ title: 'Name', status: 'Status' }, ...others] }
  const rows = [...failed, ...others].map((outcome) => ({ err: '', ...outcome }))
  return { status: 'error', message: [{ title: 'Name', status: 'Status', err: 'Error' }, ...rows] }
}
