/**
 * The lists that the app holds, each under its name. Rows are plain data: a view that calls `arr`, `getRowCount` or
 * `follow` while it draws is drawn again when the list or that row has changed.
 */
export interface RowsetStore {
  /**
   * Returns at once; the rows are announced by `vyxRowsetInitialized`, or `vyxRowsetRefreshed` when the server is asked once more
   * for the same list.
   */
  create(params: RowsetParams, filters?: Record<string, unknown>, control?: RowsetControlParams): RowsetParams
  /** The same; resolves with the first page in, rejects with the failure. */
  load(params: RowsetParams, filters?: Record<string, unknown>, control?: RowsetControlParams): Promise<RowsetParams>
  /** The live rows, by position. */
  arr(name: string): (Row | null)[] | undefined
  /** Counts what happens to the list itself: rows that come, go or move. For watchers that ask for rows. */
  changes(name: string): number
  /** The row as it is now. */
  follow(row: Row): Row
  /** True when the range is held, null when it is asked for. */
  getRows(name: string, first: number, last?: number): true | null | undefined
  getRowCount(name: string): number | undefined
  /** Why the last request for rows failed. Gone once rows have arrived. */
  getFailure(name: string): string | undefined
  getPageSize(name: string): number | undefined
  /** Whether every row of a list that is held as a whole has arrived. */
  isWhole(name: string): boolean
  getRowset(name: string): Rowset | null
  /** A copy of the first row whose member `field` is `value`. */
  getRowByKey(name: string, field: string, value: unknown): Row | null
  getSelectedRow(name: string): Row | null | undefined
  setSelectedRow(name: string, position: number): void
  /**
   * Applies what has been saved to the named lists (separated by commas) and their copies. "create" is for records that
   * are new; with "update" and "upsert" a row that is not held may lie on a page that is not loaded.
   */
  updateRowset(names: string, action: 'create' | 'update' | 'upsert' | 'delete' | 'reload', data?: unknown): Promise<void>
  /**
   * Puts a saved row in the place of the one that was made with a temporary key. It enters the list `madeIn` even when that is
   * filtered or sorted.
   */
  replaceRow(names: string, temporaryKey: string, row: Row, madeIn?: string): void
  createPreviewRow(name: string, row: Row): void
  setFilters(params: RowsetParams, filters: Record<string, unknown>): void
  /** Whether rows were changed here since they were fetched. */
  isDirty(name: string): boolean
  clearDirty(name: string): void
  /** Forgets the named lists, without names or with "all" every list. */
  clearRowsets(names?: string | string[]): void
  getExistingRowsets(): string[]
  /** Phones alone: from now on lists with `cache` come from there. */
  keepIn(lists: KeptLists): void
  /** Shows a kept list anew, after its rows were fetched afresh. */
  refreshKept(name: string): Promise<void>
}

/** Lists that lie on a phone as a whole. */
export interface KeptLists {
  /** The rows that meet the filters of the list. Nothing when only the server has them. */
  rows(args: RowsetArgs): Promise<Row[] | undefined>
  /** What the server answered in that case. */
  arrived(args: RowsetArgs, reply: ListReply): void
  /** What `updateRowset` does to lists, for their files, whether they are open or not. */
  change(names: string, action: 'create' | 'update' | 'upsert' | 'delete', data: unknown): void
}

export type Row = Record<string, unknown>

export interface RowsetParams {
  /** A name, two underscores and a suffix mark a copy: it follows the changes of the list that it is named after. */
  name: string
  url?: string
  /** In place of a route: a function of the table `listFunctions`. */
  service?: string
  fn?: string
  fnArgs?: Record<string, unknown>
  doctypeId?: string
  /** Names of the key fields, separated by commas. */
  uniqueKey: string
  /** Where a new row goes in a list that is neither filtered nor sorted. */
  insertPos: 'start' | 'end'
  /** A phone keeps the list in a file and finds rows in it by itself. */
  cache?: boolean | 1
  [key: string]: unknown
}

export interface RowsetControlParams {
  pageSize: number
  rowCount?: number | null
  /** Fetches page after page, up to 10,000 rows, and keeps them all. */
  whole?: boolean
  [key: string]: unknown
}

export interface RowsetArgs {
  settings: RowsetParams
  filters: Record<string, unknown>
  params: RowsetControlParams
}

export interface ListReply {
  result: (Row | null)[]
  rowCount?: number | string
}

/** What callers may read of one list. */
export interface Rowset {
  readonly name: string
  readonly args: RowsetArgs
  getUniqueKey(row: Row): string
  getRowByLookup(key: string): Row | undefined
}
