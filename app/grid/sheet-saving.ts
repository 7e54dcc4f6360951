import type { TxnQueueResult } from 'app/data/txn-queue'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { deleteObjectByPath, setObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { fieldPath } from 'core/utils/vyx-utility/records'
import type { Sheet } from './sheet'

export async function saveRows(sheet: Sheet): Promise<TxnQueueResult> {
  sheet.screen?.acceptEdit()
  await sheet.whenFound()
  sheet.customization.saving?.()
  const cell = sheet.getFocusedCell()
  const result = await sheet.folder.services.vyxTxnQueueService.processTxnQueue()
  // Whoever went on meanwhile keeps his place.
  if (cell && !sheet.screen?.hasFocus()) sheet.setFocusedCell(cell)
  return result
}

/** Asks for the list by another value of the filter, once everything is saved. False when it stays as it is. */
export async function filterBy(sheet: Sheet, filter: FieldDef, value: unknown): Promise<boolean> {
  sheet.screen?.acceptEdit()
  const column = sheet.cellColumns.find(({ field }) => field && fieldPath(field) === fieldPath(filter))
  const cell = sheet.getFocusedCell()
  if (cell && column) sheet.setFocusedCell({ row: cell.row, column })
  await sheet.whenFound()
  sheet.customization.saving?.()
  const isSaved = await sheet.folder.services.vyxTxnQueueService.processTxnQueue().then(
    ({ refused }) => refused.length === 0,
    () => false,
  )
  if (!isSaved) return false
  const { view } = sheet
  if ((value ?? '') === '') deleteObjectByPath(view.values, fieldPath(filter))
  else setObjectValueByKey(view.values, fieldPath(filter), value)
  view.apply()
  return true
}
