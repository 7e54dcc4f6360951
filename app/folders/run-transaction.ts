import { inFolder } from 'app/data/folder-ref'
import type { Folder } from 'app/data/folder-service'
import type { Row } from 'app/data/vyx-rowset'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { escapeHtml } from 'core/utils/vyx-template'
import { answerReaders } from './answer-readers'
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
  const { dialogs, loader, navigator } = folder.services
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
  try {
    if (txn.id === 'delete' && !(await mayDelete(folder, row))) return false
    const rows = await loader.during(folder.applyTransaction({ txnId: txn.id, id: row.id, userInput: { id: row.id } }))
    await answerReaders[txn.id]?.(rows, folder)
    await done?.(rows)
    return true
  } catch (failure) {
    console.error('error during processing txn', failure)
    await dialogs.showAlert(failure as Error)
    return false
  }
}

/** There is no way back, so who deletes several records reads how many, and who deletes one that others name reads that. */
async function mayDelete(folder: Folder, row: TxnTarget): Promise<boolean> {
  const { dialogs, http, loader } = folder.services
  const { count } = await loader.during(http.post<{ count: number }>('/txn/named-by', { ...inFolder(folder.ref), id: row.id }))
  const others = count === 1 ? '1 other record names' : `${count.toLocaleString()} other records name`
  const several = Array.isArray(row.id) && row.id.length > 1 ? `${row.id.length} ${folder.label}` : undefined
  if (count === 0 && !several) return true
  const warning = count > 0 ? `${others} ${several ? 'them' : recordTitle(folder, { ...row, id: [row.id].flat()[0] })}.\n` : ''
  return dialogs.showConfirm({ message: escapeHtml(`${warning}Are you sure you want to delete ${several ?? 'it'} ?`) })
}

function asksForInput(folder: Folder, txnId: string): boolean {
  return (folder.ask<FieldDef[]>('userInputFields', { txnId }) ?? []).length > 0
}
