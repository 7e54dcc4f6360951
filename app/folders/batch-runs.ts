import type { Folder } from 'app/data/folder-service'
import { onScopeDispose, reactive } from 'vue'
import { BatchFailure, type BatchResultRow, type BatchTxn, runBatch } from './run-batch'

/** What the runs of a page have brought so far: the last table of errors, and the last one without. */
export interface BatchRuns {
  failed: BatchResultRow[]
  done: BatchResultRow[]
  /** Which of the two belongs to the last run. */
  last?: 'failed' | 'done'
}

/** For a page that makes many records in one go. A run ends with its page. */
export function useBatchRuns(folder: Folder): { runs: BatchRuns; run(txn: Omit<BatchTxn, 'signal'>): Promise<void> } {
  const runs = reactive<BatchRuns>({ failed: [], done: [] })
  const leaving = new AbortController()
  onScopeDispose(() => leaving.abort())
  return {
    runs,
    async run(txn) {
      try {
        runs.done = await runBatch(folder, { ...txn, signal: leaving.signal })
        runs.last = 'done'
      } catch (failure) {
        if (!(failure instanceof BatchFailure)) throw failure
        runs.failed = failure.rows
        runs.last = 'failed'
      }
    },
  }
}
