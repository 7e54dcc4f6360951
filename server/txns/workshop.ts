/** Where the requests of one database transaction are worked on, with the records that they share. */
import { grouped } from 'core/utils/vyx-utility/grouped'
import type { Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import type { Follower } from 'server/db/after-commit'
import { createAnswers } from 'server/records/answers'
import type { Folder } from 'server/records/folder'
import { createRecordStore, type RecordStore } from 'server/records/record-store'
import type { Connection } from 'server/records/records'
import { inTurns } from 'server/records/rule-budget'
import type { StoredRecord } from 'server/records/stored-record'
import type { RecordRow } from 'server/records/tables'
import type { System } from 'server/system'
import { mergeChanges, readChanges } from './input'
import { type Claims, claimRequests, isStillRunning, keyOf, settleRequests } from './offline-requests'
import { readRecords, refuseRepeating, refuseUnpermitted } from './permission'
import { editRecords } from './record-changes'
import { createRepetitions } from './repetitions'
import { readingTxns, type TxnRequest } from './txn-request'

export interface Workshop {
  /** Locks and reads beforehand, in few queries, what the requests are about. */
  prepare(requests: TxnRequest[]): Promise<void>
  run(request: TxnRequest): Promise<StoredRecord[]>
  /** The same on its own: a failure is answered, and leaves nothing behind. */
  attempt(request: TxnRequest): Promise<StoredRecord[] | Error>
  /** The records as their caller may see them. */
  answer(request: TxnRequest, records: StoredRecord[]): Promise<StoredRecord[]>
  /** Writes what is still kept in mind. */
  finish(): Promise<void>
}

/** The database ended one of two transactions that waited for each other. It can run again. */
export const isDeadlock = (failure: unknown): boolean => (failure as { code?: string })?.code === '40P01'

interface Bench {
  store: RecordStore
  /** By folder: each tells of picked records what its own rows need. */
  answers: Map<string, ReturnType<typeof createAnswers>>
}

export function openWorkshop(system: System, session: Session, outer: Db, followers: Follower[]): Workshop {
  const connection: Connection = { db: outer }
  const benches = new Map<string, Bench>()
  /** The requests for new records of this transaction that may arrive twice. */
  let claims: Claims = new Map()
  const repetitions = createRepetitions(connection, (request) => expectedRow(session, request))
  const afterCommit = (work: Follower) => followers.push(work)
  return { prepare, run, attempt, answer, finish }

  /** One for each business, and for the answers to its invitations. */
  function benchOf(folder: Folder): Bench {
    const key = `${folder.ownerBusinessId}/${folder.args.shared}`
    const known = benches.get(key)
    if (known) return known
    const store = createRecordStore(system, folder.args, connection, { session, afterCommit })
    const bench: Bench = { store, answers: new Map() }
    benches.set(key, bench)
    return bench
  }

  function answerOf(folder: Folder) {
    const { store, answers } = benchOf(folder)
    const known = answers.get(folder.id) ?? createAnswers(system.doctypes, folder, store.records)
    answers.set(folder.id, known)
    return known
  }

  async function flush() {
    for (const { store } of benches.values()) await store.flush()
  }

  async function finish() {
    await flush()
    for (const { store } of benches.values()) await store.sequences.write()
    await settleRequests(outer, session, claims)
  }

  async function prepare(requests: TxnRequest[]) {
    // Always in the same order, so that two batches cannot wait for each other.
    const placeOf = ({ folder }: TxnRequest) => `${folder.id}__${folder.ownerBusinessId}/${folder.args.shared}`
    const groups = [...grouped(requests, placeOf)].sort(([a], [b]) => (a < b ? -1 : 1))
    for (const [, group] of groups) {
      const { folder } = group[0]
      const { store } = benchOf(folder)
      const rows = await store.lock(folder, [...new Set(group.flatMap(({ ids }) => ids))])
      await store.records.follow(folder, [...rows, ...group.flatMap((request) => expectedRow(session, request) ?? [])])
      await repetitions.find(group)
      await store.reserveIds(group.filter(({ ids }) => ids.length === 0).length)
    }
    await claimTogether(requests.filter(isRepeatable))
  }

  /** When one of them is still running elsewhere, each is claimed in its turn, where it fails alone. */
  async function claimTogether(requests: TxnRequest[]) {
    if (!requests.length) return
    claims = await outer
      .transaction((db) => claimRequests(db, session, requests))
      .catch((failure) => {
        if (isStillRunning(failure)) return new Map()
        throw failure
      })
  }

  async function run(request: TxnRequest): Promise<StoredRecord[]> {
    if (!isRepeatable(request)) return runFunctions(request)
    const key = keyOf(request)
    const own = claims.has(key) ? undefined : await claimRequests(connection.db, session, [request])
    const claim = (own ?? claims).get(key)!
    if (claim.recordId) return [{ id: request.folder.table.named ? claim.recordId : Number(claim.recordId) }]
    const made = await runFunctions(request)
    if (made.length) Object.assign(claim, { recordId: String(made[0].id), isNew: true })
    if (own) await settleRequests(connection.db, session, own)
    return made
  }

  async function runFunctions(request: TxnRequest): Promise<StoredRecord[]> {
    const { folder, plan, ids, input, functions } = request
    const { store } = benchOf(folder)
    const records = functions.server.answers ? [] : await readRecords({ ...system, db: connection.db }, session, store, folder, ids)
    if (!functions.server.answers) refuseUnpermitted(system, session, folder, plan, records)
    if (readingTxns.includes(plan.txnId)) return records
    const txnId = plan.txnId
    const txn = { system, db: connection.db, session, folder, txnId, ids, records, before: records, input, plan, store, afterCommit }
    for (const { prepare } of functions.others) if (prepare) txn.input = await prepare(txn)
    const repeated = await repeatedRecord(request)
    if (repeated) refuseRepeating(system, session, folder, repeated)
    const changed = repeated ? await editRecords({ ...txn, records: [repeated] }) : await functions.server.run(txn)
    if (changed.length) repetitions.note(request, changed[0].id)
    for (const other of functions.others) {
      if (!other.plain) await store.flush()
      await other.run({ ...txn, records: changed })
    }
    return changed
  }

  async function repeatedRecord(request: TxnRequest): Promise<StoredRecord | undefined> {
    const id = await repetitions.recordOf(request)
    if (id === undefined) return undefined
    const { store } = benchOf(request.folder)
    const rows = await store.lock(request.folder, [id])
    await store.records.follow(request.folder, rows)
    return rows.map((row) => store.records.whole(request.folder, row))[0]
  }

  async function attempt(request: TxnRequest): Promise<StoredRecord[] | Error> {
    if (await isGone(request)) return request.ids.map((id) => ({ id }))
    const followed = followers.length
    try {
      return isPlain(system, request, isRepeatable(request) && !claims.has(keyOf(request)))
        ? await run(request)
        : await inSavepoint(request)
    } catch (failure) {
      if (isDeadlock(failure)) throw failure
      followers.length = followed
      return failure as Error
    }
  }

  /** Two people delete the same row of a sheet. For the second it is done as well. */
  async function isGone({ folder, plan, ids }: TxnRequest): Promise<boolean> {
    if (plan.txnId !== 'delete' || !ids.length || folder.args.shared) return false
    return (await benchOf(folder).store.lock(folder, ids)).length === 0
  }

  async function inSavepoint(request: TxnRequest): Promise<StoredRecord[]> {
    await flush()
    const goBack = [...benches.values()].map(({ store }) => store.sequences.mark())
    const claim = isRepeatable(request) ? claims.get(keyOf(request)) : undefined
    const claimed = { ...claim }
    try {
      return await outer.transaction(async (db) => {
        connection.db = db
        const changed = await run(request)
        await flush()
        return changed
      })
    } catch (failure) {
      for (const back of goBack) back()
      if (claim) Object.assign(claim, { recordId: undefined, isNew: undefined }, claimed)
      for (const { store } of benches.values()) store.forget()
      throw failure
    } finally {
      connection.db = outer
    }
  }

  async function answer({ folder, functions }: TxnRequest, records: StoredRecord[]): Promise<StoredRecord[]> {
    if (functions.server.answers) return records
    await flush()
    const { store } = benchOf(folder)
    const answered = answerOf(folder)
    const ids = records.map(({ id }) => id)
    const rows = await store.lock(folder, ids)
    await store.records.follow(folder, rows)
    const present = new Map<unknown, StoredRecord>()
    for await (const [, row] of inTurns(rows)) present.set(row.id, answered(store.records.whole(folder, row)))
    return ids.map((id) => present.get(id) ?? { id })
  }
}

const isRepeatable = ({ reqId, ids }: TxnRequest) => reqId !== undefined && ids.length === 0

/** Nothing of it but its own records can fail or change, so it needs no savepoint and its rows can be written with others. */
function isPlain({ workOf }: System, { folder, plan, functions }: TxnRequest, isUnclaimed: boolean): boolean {
  const { written, plain } = workOf(folder)
  const asksDatabase = /\b(seq|cons)\./.test(plan.actions ?? '') || Boolean(folder.row?.constraints?.trim())
  const isPlainWork = (!written || plain === true) && [functions.server, ...functions.others].every((each) => each.plain)
  return isPlainWork && !asksDatabase && !isUnclaimed && !folder.table.named
}

/** Names the records that the input picks. What is wrong with it is told when its turn comes. */
function expectedRow({ userId }: Session, { folder, input }: TxnRequest): RecordRow | undefined {
  const empty = { id: 0, type: folder.id, createdBy: userId, attributes: {} } as unknown as RecordRow
  try {
    return mergeChanges(empty, readChanges(folder, folder.fields, input))
  } catch {
    return undefined
  }
}
