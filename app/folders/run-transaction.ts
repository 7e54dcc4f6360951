import { inFolder, listName } from 'app/data/folder-ref'
import type { Folder } from 'app/data/folder-service'
import { RequestError, readTimeout } from 'app/data/http'
import type { FolderTxn } from 'app/data/records'
import type { Row } from 'app/data/vyx-rowset'
import { perApp } from 'app/per-app'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { escapeHtml } from 'core/utils/vyx-template'
import { readAnswer } from './answer-readers'
import { recordTitle } from './record-title'

/** What a transaction is run on: a record, or several with a list of their ids. */
interface TxnTarget {
  id?: unknown
  [key: string]: unknown
}

/** Options of a page that is opened for a transaction. */
export interface TxnPageOptions {
  label: string
  txnId: string
  doctypeId: string
  /** The business that shares the folder. */
  targetBusinessId?: number
  row: TxnTarget
  /** Gets the changed records. The opened page has closed itself by then. */
  done?: (rows: Row[]) => unknown
}

const inputPage = 'partials/txn-ui.html'

/** The page on which a record enters and leaves its groups. */
export interface GroupsOptions {
  doctypeId: string
  targetBusinessId?: number
  label?: string
  row: Row
  /** The field of the record that lists its groups. */
  groupsListColName: string
  addTxn: string
  deleteTxn: string
}

/** Opens the page of a transaction, or applies it at once when there is nothing to ask. False when it was not run after all. */
export async function runTransaction(
  folder: Folder,
  txn: { id: string; label?: string },
  row: TxnTarget,
  { done, open = 'push' }: { done?: (rows: Row[]) => unknown; open?: 'push' | 'replace' } = {},
): Promise<boolean> {
  const { loader, navigator } = folder.services
  const { doctypeId, businessId: targetBusinessId } = folder.ref
  if (txn.id === 'addGroup') {
    const groups = { groupsListColName: 'groups', addTxn: 'addGroup', deleteTxn: 'deleteGroup' }
    await navigator.push('partials/groups-assignment.html', { ...inFolder(folder.ref), row, ...groups })
    return true
  }
  const screen = folder.screenOf(txn.id)
  if (screen && (screen !== inputPage || asksForInput(folder, txn.id))) {
    const options: TxnPageOptions = {
      label: txn.label ?? txn.id,
      txnId: txn.id,
      doctypeId,
      row,
      ...(targetBusinessId && { targetBusinessId }),
      done,
    }
    await navigator[open](screen, { ...options })
    return true
  }
  const step = [listName(folder.ref), txn.id, row.id].join(' ')
  const underWay = stepsUnderWay(folder.services)
  const running = underWay.get(step)
  if (running) return loader.during(running)
  const applied = applyAtOnce(folder, txn.id, row, done).finally(() => underWay.delete(step))
  underWay.set(step, applied)
  return applied
}

/** A second click on a slow line does nothing more: people would read that what they have just done is refused. */
const stepsUnderWay = perApp(() => new Map<string, Promise<boolean>>())

async function applyAtOnce(folder: Folder, txnId: string, row: TxnTarget, done?: (rows: Row[]) => unknown): Promise<boolean> {
  const { dialogs, loader } = folder.services
  try {
    if (txnId === 'delete' && !(await mayDelete(folder, row))) return false
    const rows = await loader.during(applyStep(folder, { txnId, id: row.id, userInput: { id: row.id } }))
    await readAnswer(folder, txnId, rows)
    await done?.(rows)
    return true
  } catch (failure) {
    console.error('error during processing txn', failure)
    await dialogs.showAlert(failure as Error)
    return false
  }
}

/** What failed may be done all the same: by a colleague, or by a try whose answer was lost. What people see shall say so. */
export async function applyStep(folder: Folder, step: FolderTxn): Promise<Row[]> {
  const { id } = step
  try {
    return await (Array.isArray(id) && id.length > 1 ? applyToSeveral(folder, { ...step, id }) : folder.applyTransaction(step))
  } catch (failure) {
    renew(folder, step.id).catch(() => {})
    throw failure
  }
}

/** A record that a colleague has dealt with meanwhile keeps nobody from the others. Whoever did it reads what became of them. */
async function applyToSeveral(folder: Folder, step: FolderTxn & { id: unknown[] }): Promise<Row[]> {
  const { dialogs } = folder.services
  const tellDone = () => {
    const label = folder.getTxnConfig(step.txnId)?.label ?? step.txnId
    dialogs.showNotice(`"${label}" is done for ${step.id.length} ${folder.label}.`)
  }
  try {
    const rows = await folder.applyTransaction(step)
    tellDone()
    return rows
  } catch (failure) {
    if (!isRefusal(failure as RequestError)) throw failure
    const { rows, status } = await folder.applyToEach(step)
    if (rows.length === 0) throw failure
    if (status.message?.length) dialogs.showStatusDetail({ message: status.message, notes: status.notes })
    else tellDone()
    renew(folder, step.id).catch(() => {})
    return rows
  }
}

/** By the rules of the folder. */
const isRefusal = ({ status }: RequestError) => status === 403 || status === 422

async function renew(folder: Folder, id: unknown) {
  const { vyxRowset } = folder.services
  const list = listName(folder.ref)
  if (Array.isArray(id)) return vyxRowset.updateRowset(list, 'reload')
  const row = await folder.getRow(id as number).catch((failure: Error) => {
    if (failure instanceof RequestError) throw failure
    return undefined
  })
  await vyxRowset.updateRowset(list, row ? 'update' : 'delete', row ?? { id })
}

/** There is no way back, so people read what goes, and how many others name it. */
async function mayDelete(folder: Folder, row: TxnTarget): Promise<boolean> {
  const { dialogs, http, loader } = folder.services
  const ids = [row.id].flat() as number[]
  const isOne = ids.length === 1
  const question = { ...inFolder(folder.ref), id: row.id }
  const counting = http.post<{ count: number }>('/txn/named-by', question, { timeout: readTimeout })
  // A selection holds nothing but numbers.
  const finding = isOne && Array.isArray(row.id) ? folder.getRow(ids[0]!).catch(() => ({ id: ids[0] })) : row
  const [{ count }, record] = await loader.during(Promise.all([counting, finding]))
  const subject = isOne ? recordTitle(folder, record) : `${ids.length} ${folder.label}`
  const others = count === 1 ? '1 other record names' : `${count.toLocaleString()} other records name`
  const warning = count > 0 ? `${others} ${isOne ? subject : 'them'}.\n` : ''
  return dialogs.showConfirm({
    message: escapeHtml(`${warning}Are you sure you want to delete ${isOne && warning ? 'it' : subject}\u00a0?`),
  })
}

function asksForInput(folder: Folder, txnId: string): boolean {
  return (folder.ask<FieldDef[]>('userInputFields', { txnId }) ?? []).length > 0
}
