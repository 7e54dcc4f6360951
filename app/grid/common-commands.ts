import type { Row } from 'app/data/vyx-rowset'
import { copyOfRecord } from 'app/folders/copy-record'
import { clone } from 'core/utils/vyx-utility/objects'
import type { Sheet } from './sheet'
import type { GridCell, GridRow, KeyboardCommand } from './types'

/** The keys of every sheet. `mark` sets or takes away the marks of rows. */
export function commonCommands(sheet: Sheet, mark: (rows: readonly GridRow[], isMarked: boolean) => void): KeyboardCommand[] {
  let copied: Row | undefined
  const mayInsert = () => sheet.checkTxn('create')
  const ofRow = (work: (row: GridRow) => void) => (cell?: GridCell) => cell && work(cell.row)

  return [
    { keys: 'Alt+I', text: 'Insert Row', group: 'Rows', active: mayInsert, run: () => void sheet.insertRow() },
    { keys: 'Alt+R', text: 'Delete Row', group: 'Rows', run: () => sheet.deleteRow() },
    { keys: 'Alt+C', text: 'Copy Row', group: 'Rows', run: ofRow((row) => (copied = copyOfRecord(sheet.folder, row.record))) },
    { keys: 'Alt+V', text: 'Paste Row', group: 'Rows', active: mayInsert, run: () => copied && void sheet.insertRow(clone(copied)) },
    { keys: 'Alt+M', text: 'Mark/Unmark', group: 'Rows', run: ofRow((row) => mark([row], !sheet.isMarked(row))) },
    { keys: 'Alt+Z', text: 'Unmark All', group: 'Rows', run: unmarkAll },
    { keys: 'Alt+F', text: 'Show Filter', group: 'Filters', run: (cell) => cell && sheet.screen?.openFilter(cell.column) },
    // What was refused is told by the queue.
    { keys: 'Alt+S', text: 'Save', group: 'Grid', run: () => void sheet.saveRows().catch(() => {}) },
  ]

  async function unmarkAll() {
    const { dialogs } = sheet.folder.services
    const marked = sheet.rows.filter(sheet.isMarked)
    if (marked.length > 0 && (await dialogs.showConfirm({ message: 'Are you sure ?' }))) mark(marked, false)
  }
}
