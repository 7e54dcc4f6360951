import type { Services } from 'app/services'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { clone } from 'core/utils/vyx-utility/objects'
import { type BatchAnswer, postBatch } from './batch'
import { folderRef, listName } from './folder-ref'
import type { RequestError } from './http'
import { uploadMedia } from './media-files'
import { newReqId } from './request-number'
import { withUnanswered } from './unanswered-edits'
import { createUnsavedTxns, isNew, newRowId } from './unsaved-txns'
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
  /** Why it is not sent yet. Putting the row in once more without this lets it go. */
  held?: string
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

export function createTxnQueue({ dialogs, events, http, loader, progress, vyxRowset }: Services): TxnQueue {
  const unsaved = createUnsavedTxns()
  let lastSave: Promise<unknown> = Promise.resolve()

  return {
    addToTxnQueue: unsaved.add,
    putInTxnQueue: unsaved.put,
    clearTxnQueue: () => unsaved.drop(unsaved.all()),
    processTxnQueue,
    getTxnsByDoctypeId: (doctypeId) => unsaved.all().filter((txn) => txn.doctypeId === doctypeId),
    getTxnQueue: unsaved.all,
    isEmpty: () => unsaved.all().length === 0,
    async askUserToSaveOrDiscardTxnQueue(list) {
      await lastSave
      const ofList = () => unsaved.all().filter((txn) => list === undefined || txn.list === list)
      if (ofList().length === 0) return true
      const wantsToSave = await dialogs.showChoice({ message: 'Do you want to save your changes ?', yes: 'Save', no: 'Discard' })
      if (wantsToSave === undefined) return false
      if (wantsToSave) {
        return processTxnQueue().then(
          () => ofList().length === 0,
          () => false,
        )
      }
      unsaved.drop(ofList())
      return true
    },
    newRowId,
  }

  /** One save at a time. What is added while one is on its way stays for the next. */
  function processTxnQueue(): Promise<TxnQueueResult> {
    const result = lastSave.then(save)
    lastSave = result.catch(() => {})
    return result
  }

  async function save(): Promise<TxnQueueResult> {
    const result: TxnQueueResult = { txnQueue: [], rows: [], refused: [] }
    const waiting = unsaved.all().filter(({ held }) => !held)
    result.refused.push(...unsaved.all().filter(({ held }) => held))
    if (waiting.length === 0) return result
    /** These wait until the server has said under which id their row is stored. */
    const afterCreate = new Set(waiting.filter((txn) => isNew(txn) && txn.txnId !== 'create'))
    try {
      const first = waiting.filter((txn) => !afterCreate.has(txn))
      for (const portion of inPortions(first)) await send(portion, result)
      const second = [...afterCreate].filter((txn) => unsaved.has(txn) && !isNew(txn))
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
    unsaved.changed()
    const posted = clone(batch)
    const { rows, status } = await loader.during(post(batch), 'Saving.....').catch((failure) => {
      takeBack(batch, failure)
      throw failure
    })
    const reasons = [...(status.message ?? [])]
    batch.forEach((txn, index) => {
      if (rows[index]) unsaved.accept(txn, rows[index])
      else unsaved.refuse(txn, reasons.shift()?.err)
    })
    result.txnQueue.push(...posted)
    result.rows.push(...rows)
    result.refused.push(...batch.filter((txn, index) => !rows[index] && unsaved.has(txn)))
    events.broadcast('changesAnswered', { txnQueue: posted, rows })
    updateLists(posted, rows)
    unsaved.changed()
    if (status.status === 'error') dialogs.showStatusDetail({ message: status.message ?? [], notes: status.notes })
  }

  async function post(batch: QueuedTxn[]): Promise<BatchAnswer> {
    const requests = batch.map(requestOf)
    for (const request of requests) request.userInput = await uploadMedia({ http, progress }, request.userInput)
    return postBatch(http, requests)
  }

  /** After a refusal of the whole request nothing is stored; without an answer nobody knows. */
  function takeBack(batch: QueuedTxn[], { status = 500 }: RequestError) {
    const isUnanswered = status >= 500
    for (const txn of batch) {
      txn.state = 'waiting'
      if (txn.txnId === 'create' && isUnanswered) txn.mayBeStored = true
      if (txn.txnId === 'edit' && isUnanswered) noteUnanswered(txn)
    }
    if (isUnanswered) events.broadcast('changesUnanswered', { txnQueue: clone(batch) })
    unsaved.changed()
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

/** For a change that tells what it replaces. */
function noteUnanswered({ userInput }: QueuedTxn) {
  const { before, ...sent } = userInput
  if (isPlainObject(before)) before.unanswered = withUnanswered(before.unanswered as Row[] | undefined, sent)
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
