import { listName } from 'app/data/folder-ref'
import type { Folder } from 'app/data/folder-service'
import { RequestError } from 'app/data/http'
import type { Row } from 'app/data/vyx-rowset'

/** What became of one of the people or contracts that a run worked on. The first row of a table holds its headings. */
export interface BatchResultRow {
  title: string
  status: string
  /** Why it failed. */
  err?: string
}

export interface BatchTxn {
  txnId: string
  userInput: Record<string, unknown>
  /** What is made, for the bar: "Payslips August 2026" gives "Payslips August 2026: 212 of 482". */
  title: string
  /** The folder of the record that the run was started from. False when it came from the list, which then takes in what was made. */
  origDoctypeId: string | false
  signal?: AbortSignal
}

/** Not everything could be done. The rows say what became of each, the failed ones first. */
export class BatchFailure extends Error {
  override readonly name = 'BatchFailure'

  constructor(readonly rows: BatchResultRow[]) {
    super('Not everything could be done.')
  }
}

/** A count, a record that was made or changed, or at the end the result. */
interface BatchElement {
  index?: string
  id?: unknown
  status?: string
  message?: BatchResultRow[]
}

/** Runs a transaction that makes many records, and moves the bar while the server works. Resolves with what became of each. */
export async function runBatch(folder: Folder, { txnId, userInput, title, origDoctypeId, signal }: BatchTxn): Promise<BatchResultRow[]> {
  const { http, progress } = folder.services
  const made: Row[] = []
  let total = 0
  let last: BatchElement = {}

  function follow(element: unknown) {
    last = (element ?? {}) as BatchElement
    if ((last.id ?? null) !== null) made.push(element as Row)
    if (last.index === undefined) return
    const count = Number(last.index)
    if (total > 0) progress.show({ message: `${title}: ${count} of ${total}, `, value: Math.round((count / total) * 100) })
    else total = count
  }

  progress.show({ message: `${title}, ` })
  try {
    const body = { txnId, userInput, doctypeId: folder.ref.doctypeId }
    await http.postStreamed('/txn/apply', body, { onElement: follow, signal })
  } catch (failure) {
    throw new BatchFailure(requestFailed(failure))
  } finally {
    progress.hide()
    // Also of a run that broke off something was made.
    if (origDoctypeId === false && total > 0) await takeIntoList(folder, made)
  }
  if (!Array.isArray(last.message)) throw new BatchFailure(requestFailed())
  if (last.status === 'error') throw new BatchFailure(last.message)
  return last.message
}

/** The rows show at once. The list is then read anew, because others may be gone. */
async function takeIntoList({ ref, services: { vyxRowset } }: Folder, made: Row[]) {
  if (made.length > 0) await vyxRowset.updateRowset(listName(ref), 'upsert', made)
  await vyxRowset.updateRowset(listName(ref), 'reload')
}

function requestFailed(failure?: unknown): BatchResultRow[] {
  const { message } = ((failure instanceof RequestError && failure.data) || {}) as { message?: unknown }
  return [
    { title: 'Name', status: 'Status', err: 'Error' },
    { title: 'Error', status: 'Error', err: typeof message === 'string' && message ? message : 'Http Request Error' },
  ]
}
