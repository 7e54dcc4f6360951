import type { Services } from 'app/services'
import type { FolderRef } from '../folder-ref'
import { loadCode } from '../load-code'
import type { PendingTxnRow, WaitingRecords } from './waiting-records'

/** New records that wait on a phone until the server has them. In a browser nothing ever waits. */
export interface PendingtxnsService {
  /** Resolves when the record is safe on this phone; then it is sent by itself. Rejects when there is no room for it. */
  keep(record: NewRecord): Promise<void>
  /** For whoever ends the app: resolves when what is being kept is safe. */
  settled(): Promise<unknown>
  /**
   * Sends what waits of the signed-in person, and tells how much that was. Who asks while it is under way waits for the same
   * run. Rejects with the reason at the first record that cannot be sent.
   */
  syncTxns(): Promise<number>
  deleteTxns(rows: Pick<PendingTxnRow, 'id'>[]): Promise<number>
  /** How many records of the signed-in person wait. */
  countOwn(): Promise<number>
  /** What the list of them needs beside this. Only for phones. */
  records(): Promise<WaitingRecords>
}

export interface NewRecord {
  folder: FolderRef
  /** The folder in words. */
  folderLabel: string
  /** The number under which the server may have got it already. */
  reqId: number
  /** With its files as they are. */
  userInput: Record<string, unknown>
}

const loadCodeOfRecords = () => import('./waiting-records')

export function createPendingtxnsService(services: Services): PendingtxnsService {
  const { device } = services
  let made: WaitingRecords | undefined
  let keeping: Promise<unknown> = Promise.resolve()
  const records = async () => {
    const { createWaitingRecords } = await loadCode(loadCodeOfRecords)
    made ??= createWaitingRecords(services, device.storage!)
    return made
  }

  return {
    records,
    keep(record) {
      const kept = records().then(({ keep }) => keep(record))
      keeping = Promise.allSettled([keeping, kept])
      return kept
    },
    async settled() {
      // Whoever was refused by the same answer has begun to keep his record by then.
      await new Promise((resolve) => setTimeout(resolve))
      await keeping
    },
    syncTxns: async () => (device.storage ? (await records()).syncTxns() : 0),
    deleteTxns: async (rows) => (await records()).deleteTxns(rows),
    countOwn: async () => (device.storage ? (await records()).countOwn() : 0),
  }
}
