import type { TxnPlan } from 'core/brxl/components/txns/txn-plan'
import type { FolderId, RecordOf } from 'core/brxl/records'
import type { Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import type { AfterCommit } from 'server/db/after-commit'
import type { Folder } from 'server/records/folder'
import type { RecordStore } from 'server/records/record-store'
import type { StoredRecord } from 'server/records/stored-record'
import type { RecordRow } from 'server/records/tables'
import type { System } from 'server/system'

/** Work on records of a folder. That of one alone knows their fields: `TxnRun<'quotations'>`. */
export interface RecordRun<Id extends string = string> {
  system: System
  /** The open database transaction; in a batch a savepoint of it. */
  db: Db
  /** Whose rights count. None marks the server's own work, which may also change what is locked for people. */
  session?: Session
  folder: Folder
  txnId: string
  /** The stored records that it is about: locked, whole, in the order of the request. None for a new one. */
  records: RecordIn<Id>[]
  /** What the client posted; passwords are hashed. */
  input: Record<string, unknown>
  /** What the folder says about the transaction. */
  plan: TxnPlan
  /** How the records of the business are read and written. */
  store: RecordStore
}

type RecordIn<Id extends string> = StoredRecord & (Id extends FolderId ? RecordOf<Id> : unknown)

/** A transaction that somebody runs, and may run. */
export interface TxnRun<Id extends string = string> extends RecordRun<Id> {
  session: Session
  /** The records that were named. */
  ids: (number | string)[]
  /** What follows a change finds the changed records in `records`, and here what they were. */
  before: StoredRecord[]
  /** Runs when everything is stored. A failure is logged. */
  afterCommit: AfterCommit
}

export interface TxnFunction {
  /** The kinds of folder, or the folders, that it was written for. */
  kinds: string[]
  /** Answers the records that it changed or deleted; their id is enough. */
  run(txn: TxnRun): Promise<StoredRecord[]>
  /** It changes its own records through `store` and nothing else, so that a batch can write them together. */
  plain?: boolean
  /** Beside another function: what of the posted input counts. It may refuse the request. */
  prepare?(txn: TxnRun): Promise<Record<string, unknown>>
  /** Beside the creation of records: a new one that repeats a stored one changes it. */
  repeats?: Repetition
  /** What it returns is the answer. It reads the records by their `ids` and tests the right on them; none is locked before. */
  answers?: boolean
  /** In place of `run`, which a batch meets and which refuses. */
  stream?(run: StreamedRun): AsyncIterable<unknown>
}

/** Tells which stored record a new one means. */
export interface Repetition {
  /** What both of them say. Nothing for a record that stands alone. */
  keyOf(folder: Folder, row: RecordRow): string | undefined
  /** The stored records that new ones may mean, the newest last. Nobody else adds any until the transaction ends. */
  find(db: Db, folder: Folder, rows: RecordRow[]): Promise<RecordRow[]>
}

/** Long work that answers element by element. The right was tested; no transaction is open. */
export type StreamedRun = Pick<TxnRun, 'system' | 'session' | 'folder' | 'input'>
