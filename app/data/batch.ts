/** Several transactions in one request. */
import { type Http, RequestError } from './http'
import type { Row } from './vyx-rowset'

export interface BatchAnswer {
  /** The changed rows in the order of the requests, null for a refused one. */
  rows: (Row | null)[]
  status: BatchStatus
}

interface BatchStatus {
  status?: 'ok' | 'error'
  /** What was refused, and why. */
  message?: { title?: string; status?: string; err?: string }[]
  notes?: string
}

/** The good ones are stored, whatever becomes of the others. */
export async function postBatch(http: Http, requests: object[]): Promise<BatchAnswer> {
  const answer = await http.post<(Row | null)[]>('/txn/apply', requests, { shared: true })
  if (!Array.isArray(answer) || answer.length !== requests.length + 1) {
    throw new RequestError('The server did not say what it has saved.')
  }
  return { rows: answer.slice(0, -1), status: answer.at(-1) as BatchStatus }
}
