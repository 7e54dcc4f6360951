import type { Folder } from 'app/data/folder-service'
import { withoutListMarks } from 'app/data/list-marks'
import { withPickedIds } from 'app/data/picked-ids'
import type { Row } from 'app/data/vyx-rowset'
import { type FieldDef, type TxnDef, writtenText } from 'core/lib/vyx-doctypes'
import { vyxExpressionUtils } from 'core/utils/vyx-expression-utils'
import { vyxUtility } from 'core/utils/vyx-utility'
import { fieldPath } from 'core/utils/vyx-utility/records'

/** Belong to the record that is copied, not to its content. */
const ownValues = ['id', 'createdBy', 'attributes.available_txns', 'attributes.viewPermissions', 'attributes.schedulingConstraints']

/** A record to start a new one from. What only a step may set is left out, so that the copy of an approved leave is a new one. */
export function copyOfRecord(folder: Folder, row: Row): Row {
  const copy = withoutListMarks(row)
  for (const path of [...ownValues, ...lockedSteps(folder)]) vyxUtility.deleteObjectByPath(copy, path)
  return copy
}

/** Fields that only steps change, and locked ones to which a transaction of the folder assigns a value. */
function lockedSteps(folder: Folder): string[] {
  const txns = folder.ask<TxnDef[]>('txns') ?? []
  const editsOf = vyxExpressionUtils.lexprExportFn(folder.doctypes, 'txnActions', 'editObj')
  const assignedBy = ({ actions }: TxnDef) => {
    try {
      return editsOf(writtenText(actions), folder.ref.doctypeId).edits.map(({ field }) => field)
    } catch {
      return [] // A text that cannot be read assigns nothing.
    }
  }
  const assigned = new Set(txns.flatMap(assignedBy))
  const fields = folder.ask<FieldDef[]>('fields', { selTxn: 'edit' }) ?? []
  const closed = folder.doctypes.closedBySteps(folder.ref.doctypeId, 'edit', {}, {})
  return fields.filter((field) => closed.has(fieldPath(field)) || (field.readonly && assigned.has(field.id ?? ''))).map(fieldPath)
}

/** Picked records and options as their ids, the way a record is sent. */
export function plainRecord(folder: Folder, record: Row): Row {
  return withPickedIds(folder.ask<FieldDef[]>('fields', { selTxn: 'create' }) ?? [], record)
}
