import type { RecordForm } from 'app/forms/record-form'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import type { GridTotals } from './grid-totals'
import type { SheetRow } from './sheet-row'
import type { FolderGrid, GridCell, GridColumn, GridCustomization, GridRow, GridScreen } from './types'

/** What the screen needs beside the operations that customizations use. */
export interface Sheet extends FolderGrid {
  readonly rows: readonly SheetRow[]
  getRowById(id: number | string): SheetRow | undefined
  readonly customization: GridCustomization
  readonly totals: GridTotals
  readonly filters: ReadonlyMap<string, FieldDef>
  /** Entered by what draws the sheet. */
  screen?: GridScreen
  /** Why the customization's own data are missing. */
  readonly failure: string | undefined
  /** Nothing is drawn twice: rows wait for what the columns need. */
  readonly isPrepared: boolean
  load(): void
  /** After the list or the data of the customization did not come. */
  retry(): void
  canEdit(row: GridRow, column: GridColumn): boolean
  formOf(row: GridRow): RecordForm
  /** An editor was left with this value. */
  accept(row: GridRow, column: GridColumn, value: unknown): void
  /** A cell was left with a name that nobody has. */
  notFound(row: GridRow, column: GridColumn, text: string): void
  isShown(row: GridRow): boolean
  /** The focus has moved on the screen, perhaps to where no record stands. */
  focused(cell?: GridCell): void
  /** Saves first, then asks for the list. False when it stays as it is. */
  filterBy(filter: FieldDef, value: unknown): Promise<boolean>
  filterLocally(column: GridColumn, typed: string): void
  localFilter(column: GridColumn): string
  /** For a page that is left: false when something is still to be saved. */
  mayLeave(): Promise<boolean>
  /** Columns were dragged into this order. */
  orderColumns(ids: string[]): void
  close(): void
}
