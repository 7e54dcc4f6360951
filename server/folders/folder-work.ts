import type { Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import type { AfterCommit } from 'server/db/after-commit'
import type { Folder } from 'server/records/folder'
import type { Place } from 'server/records/places'
import type { RecordRow, RowChange } from 'server/records/tables'
import type { System } from 'server/system'
import type { RecordRun } from 'server/txns/txn-run'

/** What a folder does of its own, whichever transaction or work of the server changes its records. */
export interface FolderWork {
  /** Before rows are kept. Answers them as they are to be stored, or refuses. */
  keep?(txn: RecordRun, changes: RowChange[]): Promise<RecordRow[]>
  /** When they are written. It may refuse, and answers whether it changed records itself. */
  written?(run: WrittenRun, changes: RowChange[]): Promise<boolean>
  /** `written` does neither, so that a batch can write its records together. */
  plain?: true
  /** What follows an edit: the row as it is then, and the fields that the rules fill in again, as on new records alone. */
  followed?(txn: RecordRun, change: Required<RowChange>): Promise<{ row: RecordRow; filledAnew: string[] }>
  /** What `keep` would refuse anyway, before a posted password costs the time to hash it. */
  refuseEarly?(session: Session, folder: Folder, ids: (number | string)[]): void
  /** Transactions that every person has on his own record, whatever the settings say. They read what was posted themselves. */
  personalTxns?: Record<string, (system: System, session: Session, body: unknown) => Promise<unknown>>
  /** Saved views that mean more than the values of fields, by their titles: conditions over the folder's table. */
  views?: Record<string, (folder: Folder, param: Place['param']) => string>
}

export interface WrittenRun {
  system: System
  db: Db
  businessId: number
  /** In which somebody made the changes. None for the server's own work. */
  session?: Session
  /** As for `session`. */
  afterCommit?: AfterCommit
}
