/**
 * Runs posted transactions: one, or a batch of them, in one database transaction. Each request takes the same steps: its
 * records are locked, the right is tested on them, and the functions that the folder names do the work.
 */
import { isPlainObject } from 'core/utils/vyx-utility/members'
import type { Session } from 'server/accounts/sessions'
import { recordIn } from 'server/body'
import { type Follower, runFollowers } from 'server/db/after-commit'
import { inTurns } from 'server/records/rule-budget'
import { ourFault, Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { isStillRunning } from './offline-requests'
import { refuseUnpermitted } from './permission'
import { requestReader, type TxnRequest } from './txn-request'
import { isDeadlock, openWorkshop, type Workshop } from './workshop'

/** Answers the changed records, long work the elements of its answer. `usualFolder` is meant where the request names none. */
export async function applyTxn(system: System, session: Session, body: unknown, usualFolder?: string): Promise<unknown> {
  const personal = personalTxn(system, body)
  if (personal) return personal(system, session, body)
  const request = await requestReader(system, session, usualFolder)(body)
  if (request.functions.server.stream) return streamTxn(system, session, request)
  try {
    return await inTransaction(system, session, async (workshop) => workshop.answer(request, await workshop.run(request)))
  } catch (failure) {
    if (isStillRunning(failure)) return { status: 'INPROCESS' }
    throw failure
  }
}

function personalTxn({ workOf }: System, body: unknown) {
  const { doctypeId, txnId } = recordIn(body)
  const { personalTxns = {} } = workOf({ id: String(doctypeId) })
  return Object.hasOwn(personalTxns, String(txnId)) ? personalTxns[String(txnId)] : undefined
}

function streamTxn(system: System, session: Session, { folder, plan, input, functions }: TxnRequest): AsyncIterable<unknown> {
  refuseUnpermitted(system, session, folder, plan, [])
  return functions.server.stream!({ system, session, folder, input })
}

export const isStreamed = (answer: unknown): answer is AsyncIterable<unknown> =>
  typeof answer === 'object' && answer !== null && Symbol.asyncIterator in answer

interface Refused {
  title: string
  status: 'Failed'
  err: string
}

const mostRequests = 20_000
/** The embedded database serves one transaction at a time. In between it serves everybody else. */
const portion = 100
/** Of those that must be stored in one transaction, for which everybody else may have to wait. */
const mostTogether = 2000

/** The good requests of a batch stay, the others answer null. A last element tells what was refused. */
export async function applyBatch(system: System, session: Session, bodies: unknown[], usualFolder?: string): Promise<unknown[]> {
  const mayBeParted = bodies.every(mayArriveTwice)
  if (bodies.length > (mayBeParted ? mostRequests : mostTogether)) throw new Refusal(413, 'This is too much to send at once.')
  const read = requestReader(system, session, usualFolder)
  const requests: (TxnRequest | Error)[] = []
  for await (const [, body] of inTurns(bodies)) requests.push(await read(body).catch((failure: Error) => failure))

  const size = !system.config.databaseUrl && mayBeParted ? portion : bodies.length
  const answered: unknown[] = []
  const refused: Refused[] = []
  for (let start = 0; start < bodies.length; start += size) {
    const done = await applyTogether(system, session, requests.slice(start, start + size), bodies.slice(start, start + size))
    answered.push(...done.answered)
    refused.push(...done.refused)
  }
  return [...answered, statusOf(refused, bodies.length)]
}

/** When the server dies after some portions, the client sends all of them again. */
const mayArriveTwice = (body: unknown) => isPlainObject(body) && (body.reqId ?? null) !== null

interface Applied {
  answered: unknown[]
  refused: Refused[]
}

function applyTogether(system: System, session: Session, requests: (TxnRequest | Error)[], bodies: unknown[]): Promise<Applied> {
  return inTransaction(system, session, async (workshop) => {
    const refused: Refused[] = []
    await workshop.prepare(requests.filter((request): request is TxnRequest => !(request instanceof Error)))
    const results: (() => Promise<unknown[]>)[] = []
    for await (const [index, request] of inTurns(requests)) {
      const result = request instanceof Error ? request : await workshop.attempt(request)
      if (result instanceof Error) refused.push(refusalOf(result, request, bodies[index]))
      results.push(result instanceof Error ? async () => [null] : () => workshop.answer(request as TxnRequest, result))
    }
    const answered: unknown[] = []
    for await (const [, answer] of inTurns(results)) {
      const rows = await answer()
      answered.push(rows.length > 1 ? rows : (rows[0] ?? null))
    }
    return { answered, refused }
  })
}

function refusalOf(failure: Error, request: TxnRequest | Error, body: unknown): Refused {
  const { doctypeId, id } = (body ?? {}) as { doctypeId?: unknown; id?: unknown }
  const label = request instanceof Error ? String(doctypeId ?? '') : request.folder.label
  return {
    title: [label, String(id ?? '').startsWith('new_') ? '' : id].filter(Boolean).join(' '),
    status: 'Failed',
    err: messageOf(failure),
  }
}

function messageOf(failure: Error): string {
  if (failure instanceof Refusal) return failure.message
  if (isStillRunning(failure)) return 'This record is still being saved.'
  console.error('A request of a batch failed:', failure.stack)
  return ourFault
}

function statusOf(refused: Refused[], count: number) {
  const notes = refused.length ? `${refused.length} of ${count} changes ${refused.length === 1 ? 'was' : 'were'} not saved.` : ''
  return { status: refused.length ? 'error' : 'ok', message: refused, notes }
}

const mostTries = 3

async function inTransaction<Result>(
  system: System,
  session: Session,
  work: (workshop: Workshop) => Promise<Result>,
  tries = 1,
): Promise<Result> {
  const followers: Follower[] = []
  const running = system.db.transaction(
    async (db) => {
      const workshop = openWorkshop(system, session, db, followers)
      const done = await work(workshop)
      await workshop.finish()
      return done
    },
    { timezone: session.timezone },
  )
  const outcome = await running.then(
    (result) => ({ result }),
    (failure) => {
      if (!isDeadlock(failure) || tries === mostTries) throw failure
    },
  )
  if (!outcome) return inTransaction(system, session, work, tries + 1)
  await runFollowers(followers)
  return outcome.result
}
