import type { Folder } from 'app/data/folder-service'
import type { TxnQueueResult } from 'app/data/txn-queue'
import type { Row } from 'app/data/vyx-rowset'
import type { ListView } from 'app/folders/list-view'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import type { Component } from 'vue'

/** A folder as a sheet: everything but the screen. */
export interface FolderGrid {
  /** Also the name of its rows in totals: "deductionsList". */
  readonly id: string
  readonly folder: Folder
  readonly view: ListView
  /** All, also hidden and deleted ones. */
  readonly rows: readonly GridRow[]
  /** Goes up when rows came, went, were hidden or shown. */
  readonly revision: number
  readonly columns: readonly GridColumn[]
  /** Those that have cells: in place of a group the ones in it. */
  readonly cellColumns: readonly GridColumn[]
  getRowById(id: number | string): GridRow | undefined
  /** By the position on the screen. */
  getRowByIndex(position: number): GridRow | undefined

  /** An edit: computed, checked, kept for the next save, and shown. */
  updateRow(row: GridRow, field: FieldDef, value: unknown): void
  /** Shown and not sent. */
  settleRow(row: GridRow, field: FieldDef, value: unknown): void
  /** Keeps a new row from being saved until the field has a value. */
  hold(row: GridRow, field: FieldDef, reason: string): void
  /** For a text whose value is still looked for when the cell is left. Saving waits for it. */
  acceptLater(row: GridRow, column: GridColumn, text: string, value: Promise<unknown>): void
  /** When everything that is looked for by now has come. */
  whenFound(): Promise<unknown>
  insertRow(values?: Row): GridRow | undefined
  /** Without rows that of the focused cell. */
  deleteRow(rows?: GridRow[]): void
  saveRows(): Promise<TxnQueueResult>
  checkTxn(txnId: string, row?: GridRow): boolean

  /** Asks the customization for its own data again, and tells when they do not come. */
  loadAdditionalData(): Promise<void>
  refreshGridCols(): void
  refreshGridCells(rows: readonly GridRow[]): void
  /** The totals, after these rows have changed; without any, everything is counted anew. */
  recalcAgg(changed?: readonly GridRow[]): void
  /** Asks the customization again which rows are hidden. */
  recalcHideRow(): void

  getFocusedCell(): GridCell | undefined
  /** Without a cell the first one of the column in which the focus last was. */
  setFocusedCell(cell?: GridCell): void
  moveFocus(direction: 'left' | 'right'): void

  markRow(row: GridRow): void
  isMarked(row: GridRow): boolean
  /** Whether edited rows are marked. */
  trackChanges: boolean
  resetHighlight(milliseconds?: number): void

  readonly commonKeyboardCommands: KeyboardCommand[]
  readonly footerButtons: readonly GridFooterButton[]
  /** The first one with an id stays. */
  addFooterButton(button: GridFooterButton): void
  onLeave(cleanUp: () => void): void
}

export interface GridRow {
  /** Stays when a new row gets its id. */
  readonly key: string
  /** "new_..." until it is stored. */
  readonly id: number | string
  /** With the unsaved values. It is changed by `updateRow` alone. */
  readonly record: Row
  /** Whether the value at the path waits to be saved, or any of them. */
  isEdited(path?: string): boolean
  /** What an unsaved value was made from, as the server last answered it. */
  before(path: string): unknown
  /** What was sent for a value and never answered, the newest last. Each of it may be stored. */
  unanswered(path: string): readonly unknown[]
  /** A customization may set `hide` and `highlight`. */
  readonly state: GridRowState
}

export interface GridRowState {
  deleted: boolean
  hide: boolean
  highlight: boolean
  /** Why the server has refused the last change. */
  refused?: string
}

export interface GridCell {
  row: GridRow
  column: GridColumn
}

export interface GridColumn {
  /** Focus and width follow it when the columns are replaced. */
  id: string
  label: string
  field?: FieldDef
  width?: number
  frozen?: 'left' | 'right'
  children?: GridColumn[]
  /** Without it the cell shows the field's text. */
  draw?(row: GridRow): string | HTMLElement
  canEdit?(row: GridRow): boolean
  /** Opens over the cell, with the props { row, column, typed }. It exposes `leave`, which gives the value, and emits `accept`. */
  editor?: Component
  /** In place of `updateRow`, also when nothing was changed. A promise is waited for before a save; it gives false for a refused value. */
  accepted?(row: GridRow, value: unknown): unknown
  /** The total. Without rows everything is to be counted anew. */
  aggExprFn?(changed?: GridRow[]): unknown
  /** Shown on hovering. */
  hint?(row: GridRow): string | undefined
  headHint?: string
  headClass?: string
  /** Its filter hides rows on the screen; the server is not asked. */
  isLocalFilter?: boolean
  keyboardCommands?: KeyboardCommand[]
}

export interface GridFooterButton {
  id: string
  label: string
  isActive?: boolean
  disabled?: boolean
  onClick(): void
}

export interface KeyboardCommand {
  /** Such as "Alt+I" or "Ctrl+Shift+ArrowUp": names of keys by their place on the keyboard. */
  keys: string
  text: string
  group: 'Rows' | 'Cells' | 'Filters' | 'Grid'
  active?(): boolean
  run(cell?: GridCell): void
}

/** What one kind of folder does with its sheet. */
export interface GridCustomization {
  /** After every build of the columns. */
  configureGridCustomizations?(grid: FolderGrid, columns: GridColumn[]): void
  /** What the columns need beside the folder. Rows are drawn once it is there, or when it does not come. */
  prepare?(): Promise<unknown>
  /** Once all rows are in. */
  loadAdditionalData?(grid: FolderGrid): Promise<void>
  /** Marks are kept under it. */
  viewKey?(grid: FolderGrid): string
  isHidden?(row: GridRow): boolean
  /** Filter values that only the sheet uses, by path. */
  notSent?: string[]
  /** An arrow key is about to move the focus. */
  navigated?(): void
  /** Everything that waits is about to be saved. */
  saving?(): void
  /** Unsaved changes were dropped. */
  discarded?(): void
  /** May add to what is sent for a row. */
  sent?(row: GridRow, userInput: Row): Row
  /** Beside the buttons of the sheet, below its rows, and in their place when there are none. */
  tools?: Component
  footer?: Component
  empty?: Component
  /** The one column that a phone has room to freeze; else the first frozen one. */
  frozenOnPhone?: string
  /** To which column a phone scrolls at first. */
  firstOnPhone?: string
  rowHeight?: number
  cellPadding?: number
}

/** What draws a sheet. */
export interface GridScreen {
  /** The rows in the order of the screen. */
  shownRows(): readonly GridRow[]
  /** Rows have come, gone, or are to be hidden or shown. */
  showRows(): void
  redraw(rows: readonly GridRow[]): void
  focus(cell: GridCell): void
  /** Keys reach the sheet, an open editor included. */
  hasFocus(): boolean
  /** Takes over what stands in the open editor. */
  acceptEdit(): void
  openFilter(column: GridColumn): void
}
