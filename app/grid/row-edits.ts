import { inFolder } from 'app/data/folder-ref'
import type { Folder } from 'app/data/folder-service'
import { withoutListMarks } from 'app/data/list-marks'
import type { Row } from 'app/data/vyx-rowset'
import { typeOf } from 'app/forms/field-list'
import { createRecordForm, type RecordForm } from 'app/forms/record-form'
import { changesAfter } from 'app/forms/sent-values'
import { vyxUtility } from 'core/utils/vyx-utility'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { hasEdits, type OpenRow } from './sheet-row'
import type { GridRow } from './types'

interface EditsOptions {
  folder: Folder
  /** The open list. */
  listName: string
  /** May add to what is sent. */
  sent?(row: GridRow, userInput: Row): Row
}

/** Why a new row cannot be saved yet. */
const heldBy = ({ unfound }: OpenRow) => [...unfound.values()][0]

/** What somebody enters into the rows of a sheet. The row's form computes and checks it; what differs waits in the queue. */
export function createRowEdits({ folder, listName, sent }: EditsOptions) {
  const queue = folder.services.vyxTxnQueueService
  let lastOpened: OpenRow | undefined

  return { formOf, write, keep, put, forget, changesOf }

  function formOf(row: OpenRow): RecordForm {
    if (lastOpened && lastOpened !== row && !hasEdits(lastOpened)) lastOpened.form = undefined
    lastOpened = row
    row.form ??= createRecordForm({ folder, context: 'edit', row: withoutListMarks(row.stored) })
    return row.form
  }

  function write(row: OpenRow, path: string, value: unknown) {
    if (!row.bases.has(path)) row.bases.set(path, vyxUtility.getObjectValueByKey(row.stored, path))
    formOf(row).write(path, value ?? null)
    row.edited.add(path)
    row.touched.add(path)
    row.unfound.delete(path)
  }

  /** Computes the row and puts what differs into the queue. */
  function keep(row: OpenRow) {
    const form = formOf(row)
    const faults = form.faults()
    row.faults = new Map(faults.map((field) => [fieldPath(field), field.validFailMsg || `${field.label} is not right.`]))
    const changes = changesOf(row)
    if (!row.isNew()) for (const path of row.edited) if (vyxUtility.getObjectValueByKey(changes, path) === undefined) takeBack(row, path)
    row.state.refused = heldBy(row)
    if (hasEdits(row)) put(row, { ...(sent ? sent(row, changes) : changes), ...before(row, changes) })
    else forget(row)
  }

  /** What a colleague has entered since is not replaced without a word. The one list that a sheet changes has a way of its own. */
  function before(row: OpenRow, changes: Row): Row {
    if (row.isNew()) return {}
    const form = formOf(row)
    const lists = form.fields.filter((field) => typeOf(field) === 'recordset').map(fieldPath)
    const single = lists.reduce(vyxUtility.deletePathFromObject, vyxUtility.clone(changes))
    const known = form.valuesBefore(single) ?? { lastModified: row.stored.lastModified }
    return { before: row.sent.size > 0 ? { ...known, unanswered: unansweredIn(row) } : known }
  }

  /** One input for each try. */
  function unansweredIn({ sent }: OpenRow): Row[] {
    const tries: Row[] = []
    for (const [path, values] of sent) {
      for (const [at, value] of values.entries()) vyxUtility.setObjectValueByKey((tries[at] ??= {}), path, value)
    }
    return tries
  }

  function changesOf(row: OpenRow): Row {
    return changesAfter(formOf(row), row.isNew() ? [] : [...row.sent.keys()])
  }

  function put(row: OpenRow, userInput: Row) {
    const txnId = row.isNew() ? 'create' : 'edit'
    queue.putInTxnQueue({ txnId, ...inFolder(folder.ref), id: row.id, userInput, held: heldBy(row) }, listName)
  }

  function takeBack(row: OpenRow, path: string) {
    row.edited.delete(path)
    row.bases.delete(path)
  }

  /** Nothing of the row is left to save. */
  function forget(row: OpenRow) {
    row.edited.clear()
    row.bases.clear()
    row.faults.clear()
    put(row, {})
  }
}
