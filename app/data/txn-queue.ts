import type { Services } from 'app/services'
import { isPlainObject, memberNames, writeMember } from 'core/utils/vyx-utility/members'
import { clone } from 'core/utils/vyx-utility/objects'
import { shallowRef } from 'vue'
import { folderRef, inFolder, listName } from './folder-ref'
import { RequestError } from './http'
import { uploadMedia } from './media-files'
import { newReqId, uniqueTime } from './request-number'
import type { Row } from './vyx-rowset'

/**
 * Changes of many rows that are saved together. Editable grids and rosters fill it; later changes of a row join those that
 * wait already.
 */
export interface TxnQueue {
  /**
   * With the name of an open list the change belongs to that list: only changes of the same list join it, and a new row enters
   * the list, whatever it is filtered by.
   */
  addToTxnQueue(request: TxnRequest, list?: string): void
  /** For callers that know everything that differs in the row: this takes the place of what waits. Nothing differs: nothing waits. */
  putInTxnQueue(request: TxnRequest, list?: string): void
  clearTxnQueue(): void
  /** Sends everything that waits in one request. Accepted changes leave, refused ones stay with their reason. */
  processTxnQueue(): Promise<TxnQueueResult>
  getTxnsByDoctypeId(doctypeId: string): QueuedTxn[]
  getTxnQueue(): readonly QueuedTxn[]
  isEmpty(): boolean
  /** For a page that is left, or an open list. True when nothing is lost by it. */
  askUserToSaveOrDiscardTxnQueue(list?: string): Promise<boolean>
  /** A temporary id for a row that the server does not know yet. */
  newRowId(): string
}

export interface TxnRequest {
  txnId: string
  /** "allocation__12" is the folder that business 12 shares. */
  doctypeId: string
  targetBusinessId?: number
  id: string | number
  userInput: Record<string, unknown>
}

export interface QueuedTxn extends TxnRequest {
  state: 'waiting' | 'sending' | 'refused'
  /** Why it was refused. */
  error?: string
  /** The open list in which it was made. */
  list?: string
  /** By which the server knows a new record again when the answer to the first try was lost. */
  reqId?: number
  /** Of a new record: the answer was lost, so it may exist. */
  mayBeStored?: boolean
}

export interface TxnQueueResult {
  txnQueue: QueuedTxn[]
  /** The saved rows in the same order, null for a refused change. */
  rows: (Row | null)[]
  refused: QueuedTxn[]
}

interface BatchStatus {
  status?: 'ok' | 'error'
  message?: { title?: string; status?: string; err?: string }[]
  notes?: string
}

const temporary = 'new_'
const isNew = ({ id }: QueuedTxn) => String(id).startsWith(temporary)
/** A new record that takes further edits along when it is sent. */
const isOpenCreate = ({ txnId, state, mayBeStored }: QueuedTxn) => txnId === 'create' && state !== 'sending' && !mayBeStored

export function createTxnQueue({ dialogs, events, http, loader, progress, vyxRowset }: Services): TxnQueue {
  /** In the order in which they were made. */
  const queue = new Set<QueuedTxn>()
  const byRow = new Map<string, QueuedTxn[]>()
  const changes = shallowRef(0)
  let lastSave: Promise<unknown> = Promise.resolve()

  globalThis.addEventListener?.('beforeunload', (event) => queue.size > 0 && event.preventDefault())

  return {
    addToTxnQueue,
    putInTxnQueue,
    clearTxnQueue: () => drop([...queue]),
    processTxnQueue,
    getTxnsByDoctypeId: (doctypeId) => all().filter((txn) => txn.doctypeId === doctypeId),
    getTxnQueue: all,
    isEmpty: () => all().length === 0,
    async askUserToSaveOrDiscardTxnQueue(list) {
      await lastSave
      const ofList = () => [...queue].filter((txn) => list === undefined || txn.list === list)
      if (ofList().length === 0) return true
      const wantsToSave = await dialogs.showChoice({ message: 'Do you want to save your changes ?', yes: 'Save', no: 'Discard' })
      if (wantsToSave === undefined) return false
      if (wantsToSave) {
        return processTxnQueue().then(
          () => ofList().length === 0,
          () => false,
        )
      }
      drop(ofList())
      return true
    },
    newRowId: () => `${temporary}${uniqueTime()}`,
  }

  function all(): QueuedTxn[] {
    void changes.value
    return [...queue]
  }

  function addToTxnQueue(request: TxnRequest, list?: string) {
    const txn = queued(request, list)
    if (txn.txnId === 'delete') addDelete(txn)
    else if (!joinEarlier(txn)) append(txn)
    changes.value++
  }

  function putInTxnQueue(request: TxnRequest, list?: string) {
    const sameRow = txnsOf(queued(request, list))
    const create = sameRow.find(({ txnId }) => txnId === 'create')
    const isUnderway = create !== undefined && !isOpenCreate(create)
    const txn = queued(isUnderway ? { ...request, txnId: 'edit' } : request, list)
    const earlier = sameRow.find((each) => each.txnId === txn.txnId && each.state !== 'sending')
    drop(sameRow.filter((each) => each.state !== 'sending' && each !== earlier && !(isUnderway && each === create)))
    if (txn.txnId === 'edit' && Object.keys(txn.userInput).length === 0) drop(earlier ? [earlier] : [])
    else if (earlier) renew(earlier, txn.userInput)
    else append(txn)
    changes.value++
  }

  function queued({ txnId, doctypeId, targetBusinessId, id, userInput }: TxnRequest, list?: string): QueuedTxn {
    return {
      txnId,
      ...inFolder(folderRef(doctypeId, targetBusinessId)),
      id,
      userInput: clone(userInput),
      state: 'waiting',
      ...(txnId === 'create' && { reqId: newReqId() }),
      ...(list && { list }),
    }
  }

  /** A row that the server never saw vanishes without a trace. Deleting once more changes nothing. */
  function addDelete(txn: QueuedTxn) {
    const sameRow = txnsOf(txn)
    if (sameRow.some(isOpenCreate)) return drop(sameRow)
    drop(sameRow.filter(({ state }) => state === 'refused'))
    if (!txnsOf(txn).some(({ txnId }) => txnId === 'delete')) append(txn)
  }

  /** Edits of a new row travel inside its "create", others inside the same transaction of that row. */
  function joinEarlier(txn: QueuedTxn): boolean {
    if (txn.txnId === 'create') return false
    const earlier = txnsOf(txn).find((each) => isOpenCreate(each) || (each.txnId === txn.txnId && each.state !== 'sending'))
    if (earlier) join(earlier, txn)
    return earlier !== undefined
  }

  function join(earlier: QueuedTxn, later: QueuedTxn) {
    joinInput(earlier.userInput, later.userInput)
    renew(earlier, earlier.userInput)
  }

  function renew(txn: QueuedTxn, userInput: Record<string, unknown>) {
    Object.assign(txn, { userInput, state: 'waiting' })
    delete txn.error
  }

  function append(txn: QueuedTxn) {
    queue.add(txn)
    byRow.set(rowOf(txn), [...txnsOf(txn), txn])
  }

  function drop(txns: QueuedTxn[]) {
    for (const txn of txns) {
      queue.delete(txn)
      const left = txnsOf(txn).filter((each) => each !== txn)
      if (left.length > 0) byRow.set(rowOf(txn), left)
      else byRow.delete(rowOf(txn))
    }
    changes.value++
  }

  function txnsOf(txn: QueuedTxn): QueuedTxn[] {
    return byRow.get(rowOf(txn)) ?? []
  }

  /** One save at a time. What is added while one is on its way stays for the next. */
  function processTxnQueue(): Promise<TxnQueueResult> {
    const result = lastSave.then(save)
    lastSave = result.catch(() => {})
    return result
  }

  async function save(): Promise<TxnQueueResult> {
    const result: TxnQueueResult = { txnQueue: [], rows: [], refused: [] }
    const waiting = [...queue]
    if (waiting.length === 0) return result
    /** These wait until the server has said under which id their row is stored. */
    const afterCreate = new Set(waiting.filter((txn) => isNew(txn) && txn.txnId !== 'create'))
    try {
      const first = waiting.filter((txn) => !afterCreate.has(txn))
      for (const portion of inPortions(first)) await send(portion, result)
      const second = [...afterCreate].filter((txn) => queue.has(txn) && !isNew(txn))
      for (const portion of inPortions(second)) await send(portion, result)
    } catch (failure) {
      dialogs.showAlert(failure as Error)
      throw failure
    }
    events.broadcast('vyxTxnQueueProcessed', result)
    return result
  }

  async function send(batch: QueuedTxn[], result: TxnQueueResult) {
    if (batch.length === 0) return
    for (const txn of batch) txn.state = 'sending'
    changes.value++
    const posted = clone(batch)
    const { rows, status } = await loader.during(post(batch), 'Saving.....').catch((failure) => {
      takeBack(batch, failure)
      throw failure
    })
    const reasons = [...(status.message ?? [])]
    batch.forEach((txn, index) => {
      if (rows[index]) accept(txn, rows[index])
      else refuse(txn, reasons.shift()?.err)
    })
    result.txnQueue.push(...posted)
    result.rows.push(...rows)
    result.refused.push(...batch.filter((txn, index) => !rows[index] && queue.has(txn)))
    events.broadcast('changesAnswered', { txnQueue: posted, rows })
    updateLists(posted, rows)
    changes.value++
    if (status.status === 'error') dialogs.showStatusDetail({ message: status.message ?? [], notes: status.notes })
  }

  async function post(batch: QueuedTxn[]): Promise<{ rows: (Row | null)[]; status: BatchStatus }> {
    const requests = batch.map(requestOf)
    for (const request of requests) request.userInput = await uploadMedia({ http, progress }, request.userInput)
    const answer = await http.post<(Row | null)[]>('/txn/apply', requests, { shared: true })
    if (!Array.isArray(answer) || answer.length !== batch.length + 1) throw new RequestError('The server did not say what it has saved.')
    return { rows: answer.slice(0, -1), status: answer.at(-1) as BatchStatus }
  }

  /** After a refusal of the whole request nothing is stored; without an answer nobody knows. */
  function takeBack(batch: QueuedTxn[], { status = 500 }: RequestError) {
    const isUnanswered = status >= 500
    for (const txn of batch) {
      txn.state = 'waiting'
      if (txn.txnId === 'create' && isUnanswered) txn.mayBeStored = true
    }
    if (isUnanswered) events.broadcast('changesUnanswered', { txnQueue: clone(batch) })
    changes.value++
  }

  /** Changes that were made to a new row meanwhile go on under the id of the stored one. */
  function accept(txn: QueuedTxn, row: Row) {
    drop([txn])
    if (!isNew(txn)) return
    const later = txnsOf(txn)
    drop(later)
    for (const each of later) append(Object.assign(each, { id: row.id }))
  }

  /** Later changes of the same row win over a refused one. */
  function refuse(txn: QueuedTxn, reason = 'This change was refused.') {
    // Whoever saves once more has read what a colleague has entered.
    const { before: _told, ...userInput } = txn.userInput
    Object.assign(txn, { userInput, state: 'refused', error: reason })
    delete txn.mayBeStored
    const later = txnsOf(txn).filter((each) => each !== txn && each.state === 'waiting')
    if (txn.txnId === 'create' && later.some(({ txnId }) => txnId === 'delete')) return drop([txn, ...later])
    const joining = later.filter(({ txnId }) => txn.txnId === 'create' || txnId === txn.txnId)
    for (const each of joining) join(txn, each)
    drop(joining)
  }

  function updateLists(posted: QueuedTxn[], rows: (Row | null)[]) {
    const lists = new Map<string, { changed: Row[]; deleted: unknown[] }>()
    posted.forEach((txn, index) => {
      const row = rows[index]
      if (!row) return
      const name = listName(folderRef(txn.doctypeId, txn.targetBusinessId))
      const list = lists.get(name) ?? { changed: [], deleted: [] }
      lists.set(name, list)
      if (txn.txnId === 'delete') list.deleted.push(txn.id)
      else if (isNew(txn)) vyxRowset.replaceRow(name, String(txn.id), row, txn.list)
      else list.changed.push(row)
    })
    for (const [name, { changed, deleted }] of lists) {
      if (changed.length > 0) vyxRowset.updateRowset(name, 'upsert', changed)
      if (deleted.length > 0) vyxRowset.updateRowset(name, 'delete', deleted)
    }
  }
}

const rowOf = ({ doctypeId, targetBusinessId, id, list }: QueuedTxn) => `${doctypeId}/${targetBusinessId ?? ''}/${id}/${list ?? ''}`

/** As the server does it: records member by member, lists and the overrides of one picked record whole, null clears. */
function joinInput(earlier: Record<string, unknown>, later: Record<string, unknown>) {
  for (const name of memberNames(later)) {
    const ours = earlier[name]
    const theirs = later[name]
    if (!isPlainObject(ours) || !isPlainObject(theirs)) writeMember(earlier, name, theirs)
    else if (name === 'overrides') Object.assign(ours, theirs)
    else joinInput(ours, theirs)
  }
}

const mostAtOnce = 5000

/** The server takes only so much in one request. */
const inPortions = (txns: QueuedTxn[]) =>
  Array.from({ length: Math.ceil(txns.length / mostAtOnce) }, (_, index) => txns.slice(index * mostAtOnce, (index + 1) * mostAtOnce))

/** Where every request has a number, the server need not store all of them at once. An edit may be stored twice. */
function requestOf(txn: QueuedTxn) {
  const { txnId, doctypeId, targetBusinessId, id, userInput, reqId = newReqId() } = txn
  return { txnId, doctypeId, targetBusinessId, id: isNew(txn) ? null : id, userInput, reqId }
}
