import { isPlainObject, memberNames, writeMember } from 'core/utils/vyx-utility/members'
import { clone } from 'core/utils/vyx-utility/objects'
import { shallowRef } from 'vue'
import { folderRef, inFolder } from './folder-ref'
import { newReqId, uniqueTime } from './request-number'
import type { QueuedTxn, TxnRequest } from './txn-queue'
import type { Row } from './vyx-rowset'

const temporary = 'new_'
export const newRowId = () => `${temporary}${uniqueTime()}`
export const isNew = ({ id }: QueuedTxn) => String(id).startsWith(temporary)

/** A new record that takes further edits along when it is sent. */
const isOpenCreate = ({ txnId, state, mayBeStored }: QueuedTxn) => txnId === 'create' && state !== 'sending' && !mayBeStored

/** The changes that are not saved yet, in the order in which they were made. What belongs to one row is joined. */
export function createUnsavedTxns() {
  const queue = new Set<QueuedTxn>()
  const byRow = new Map<string, QueuedTxn[]>()
  const changes = shallowRef(0)

  return {
    all(): QueuedTxn[] {
      void changes.value
      return [...queue]
    },
    has: (txn: QueuedTxn) => queue.has(txn),
    add,
    put,
    drop,
    accept,
    refuse,
    /** To be called when the state of a change is another one. */
    changed: () => void changes.value++,
  }

  function add(request: TxnRequest, list?: string) {
    const txn = queued(request, list)
    if (txn.txnId === 'delete') addDelete(txn)
    else if (!joinEarlier(txn)) append(txn)
    changes.value++
  }

  /** Takes the place of what waits for the row. Where nothing differs any more, nothing waits. */
  function put(request: TxnRequest, list?: string) {
    const sameRow = txnsOf(queued(request, list))
    const create = sameRow.find(({ txnId }) => txnId === 'create')
    const isUnderway = create !== undefined && !isOpenCreate(create)
    const txn = queued(isUnderway ? { ...request, txnId: 'edit' } : request, list)
    const earlier = sameRow.find((each) => each.txnId === txn.txnId && each.state !== 'sending')
    drop(sameRow.filter((each) => each.state !== 'sending' && each !== earlier && !(isUnderway && each === create)))
    if (txn.txnId === 'edit' && Object.keys(txn.userInput).length === 0) drop(earlier ? [earlier] : [])
    else if (earlier) renew(earlier, txn.userInput, txn.held)
    else append(txn)
    changes.value++
  }

  function queued({ txnId, doctypeId, targetBusinessId, id, userInput, held }: TxnRequest, list?: string): QueuedTxn {
    return {
      txnId,
      ...inFolder(folderRef(doctypeId, targetBusinessId)),
      id,
      userInput: clone(userInput),
      state: 'waiting',
      ...(txnId === 'create' && { reqId: newReqId() }),
      ...(list && { list }),
      ...(held && { held }),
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

  function renew(txn: QueuedTxn, userInput: Record<string, unknown>, held?: string) {
    Object.assign(txn, { userInput, state: 'waiting' }, held && { held })
    if (!held) delete txn.held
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
