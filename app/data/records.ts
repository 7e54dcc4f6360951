import type { Services } from 'app/services'
import type { ClientConfig } from 'core/lib/vyx-doctypes'
import { type BatchAnswer, postBatch } from './batch'
import { type FolderRef, inFolder, listName } from './folder-ref'
import { RequestError, readTimeout } from './http'
import type { ListReply, Row } from './vyx-rowset'

/** One record, one transaction. */
export interface Records {
  /** `noun` names it when it is gone. */
  fetchRecord(folder: FolderRef, id: number | string, listRoute?: string, noun?: string): Promise<Row>
  /** Runs a transaction and brings its answer into the folder's list. Resolves with the changed rows. */
  applyTransaction(txn: Transaction): Promise<Row[]>
  /** The same for each of several records by itself: what one refuses is done with the others. */
  applyToEach(txn: Transaction & { id: unknown[] }): Promise<{ rows: Row[]; status: BatchAnswer['status'] }>
}

/** What somebody does in a folder. */
export interface FolderTxn {
  txnId: string
  /** The record, or several; absent for a new one. */
  id?: unknown
  userInput: Record<string, unknown>
  /** A create that carries the same number twice is stored once. */
  reqId?: number
  /** Milliseconds until it is given up, for what may be sent twice: with a `reqId`, or an edit. */
  timeout?: number
}

interface Transaction extends FolderTxn {
  folder: FolderRef
  /** In place of that which the folder's settings name. */
  route?: string
  /** The folder has a list for each type of record, beside those in which pickers look. */
  hasTabs?: boolean
}

export function createRecords({ http, vyxDoctypeService, vyxRowset, vyxShell }: Services): Records {
  return {
    async fetchRecord(folder, id, listRoute = '/txn/list', noun = 'document') {
      const { result } = await http.post<ListReply>(listRoute, { filters: { id, ...inFolder(folder) } }, { timeout: readTimeout })
      if (!result[0]) throw new Error(`${noun} does not exist`)
      return result[0]
    },
    async applyTransaction({ folder, txnId, id = null, userInput, reqId, timeout, route = routeOf(folder), hasTabs }) {
      const request = { txnId, id, userInput, ...inFolder(folder), ...(reqId && { reqId }) }
      // A hundred payslips repeat the same contracts.
      const answer = await http.post<Row | Row[]>(route, request, { timeout, shared: txnId === 'print' || Array.isArray(id) })
      const rows = [answer].flat().filter((row) => (row?.id ?? null) !== null)
      if (rows.length === 0 && (answer as Row | null)?.status === 'INVALID')
        throw new RequestError('The server does not accept this record.', 422, answer)
      if (txnId !== 'print') await takeIntoLists({ folder, txnId, hasTabs }, rows)
      return rows
    },
    async applyToEach({ folder, txnId, id: ids, userInput, hasTabs }) {
      const requests = ids.map((id) => ({ txnId, id, userInput, ...inFolder(folder) }))
      const answer = await postBatch(http, requests)
      const rows = answer.rows.filter((row) => row !== null)
      await takeIntoLists({ folder, txnId, hasTabs }, rows)
      return { rows, status: answer.status }
    },
  }

  async function takeIntoLists({ folder, txnId, hasTabs }: Pick<Transaction, 'folder' | 'txnId' | 'hasTabs'>, rows: Row[]) {
    if (rows.length > 0) await vyxRowset.updateRowset(listName(folder), actionOf(txnId), rows)
    if (hasTabs) for (const row of rows) await vyxRowset.updateRowset(listName(folder, String(row.type)), actionOf(txnId), [row])
  }

  function routeOf({ doctypeId, businessId }: FolderRef): string {
    const doctypes = vyxDoctypeService.forBusiness(businessId ?? vyxShell.getEnv().businessId)
    return doctypes.ask<ClientConfig>(doctypeId, 'clientConfig')?.urls?.txn ?? '/txn/apply'
  }
}

const actionOf = (txnId: string) => (txnId === 'create' || txnId === 'delete' ? txnId : 'upsert')
