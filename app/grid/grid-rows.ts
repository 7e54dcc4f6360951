/**
 * The rows of a sheet: those that the list holds, with the unsaved values over them. The list itself stays what the server has
 * said. A row that somebody changes gets a form, which computes, locks, checks and knows what is to be sent.
 */
import { inFolder } from 'app/data/folder-ref'
import type { Folder } from 'app/data/folder-service'
import { withoutListMarks } from 'app/data/list-marks'
import type { QueuedTxn } from 'app/data/txn-queue'
import type { Row } from 'app/data/vyx-rowset'
import { getCurrentDateTimeInBusinessTimezone } from 'app/folders/business-now'
import { isShown } from 'app/forms/field-list'
import { createRecordForm } from 'app/forms/record-form'
import type { FieldDef, TxnDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { createRowEdits } from './row-edits'
import { hasEdits, type OpenRow, openRow, type SheetRow } from './sheet-row'
import type { GridRow } from './types'

interface RowsOptions {
  folder: Folder
  /** The open list. */
  listName: string
  /** May add to what is sent. */
  sent?(row: GridRow, userInput: Row): Row
  /** Rows have changed; without any, others came or went. */
  changed(rows?: SheetRow[]): void
}

export function createGridRows({ folder, listName, sent, changed }: RowsOptions) {
  const { vyxRowset, vyxShell, vyxTxnQueueService: queue } = folder.services
  const { ref } = folder
  const byId = new Map<string, OpenRow>()
  let all: OpenRow[] = []
  let lastKey = 0
  const { formOf, write, keep, put, forget, changesOf } = createRowEdits({ folder, listName, sent })

  return {
    get all(): readonly SheetRow[] {
      return all
    },
    byId: (id: number | string): SheetRow | undefined => byId.get(String(id)),
    follow,
    followRecord,
    followAnswers,
    followUnanswered,
    checkTxn,
    isLocked,
    formOf: (row: GridRow) => formOf(row as OpenRow),
    update(row: GridRow, field: FieldDef, value: unknown) {
      write(row as OpenRow, fieldPath(field), value)
      keep(row as OpenRow)
      changed([row as OpenRow])
    },
    settle(given: GridRow, field: FieldDef, value: unknown) {
      const row = given as OpenRow
      if (hasEdits(row)) formOf(row).settle(fieldPath(field), value)
      else vyxUtility.setObjectValueByKey(row.stored, fieldPath(field), value)
      changed([row])
    },
    /** Answers whether the row waits for a right value before it is saved: others keep what they have. */
    hold(given: GridRow, field: FieldDef, reason: string): boolean {
      const row = given as OpenRow
      if (!row.isNew()) return false
      row.unfound.set(fieldPath(field), reason)
      keep(row)
      return true
    },
    release(given: GridRow, field: FieldDef) {
      const row = given as OpenRow
      if (!row.unfound.delete(fieldPath(field))) return
      keep(row)
      changed([row])
    },
    insert,
    remove,
    discard,
  }

  /**
   * Takes over which rows the list holds. After a new fetch its order counts, else the rows stay where they are. What is not saved
   * stays, also when the list no longer has it.
   */
  function follow(isFetched: boolean) {
    const records = vyxRowset.arr(listName) ?? []
    // Until the first answer to another question the former rows stay.
    if (!isFetched && records.length === 0 && !vyxRowset.isWhole(listName)) return
    const held = new Set<OpenRow>()
    const stored = records.flatMap((record) => {
      if (!record) return []
      const row = byId.get(String(record.id)) ?? addRow(record.id as number, record)
      held.add(row)
      if (row.stored !== record) Object.assign(row, { stored: record, rights: undefined })
      if (isFetched) renew(row)
      return row
    })
    const known = new Set(all)
    const next = isFetched
      ? [...all.filter((row) => !held.has(row) && hasEdits(row)), ...stored]
      : [...stored.filter((row) => !known.has(row)), ...all.filter((row) => held.has(row) || hasEdits(row))]
    for (const row of all) if (!held.has(row) && !hasEdits(row)) byId.delete(String(row.id))
    const isSame = next.length === all.length && next.every((row, at) => row === all[at])
    all = next
    if (!isSame) changed()
    if (isFetched) changed(all)
  }

  function renew(row: OpenRow) {
    row.isRecent = false
    row.rights = undefined
    if (row.edited.size > 0) takeOver(row)
  }

  /** A record was changed, here or elsewhere. */
  function followRecord(id: unknown) {
    const row = byId.get(String(id))
    if (!row) return
    row.stored = vyxRowset.getRowset(listName)?.getRowByLookup(String(id)) ?? row.stored
    row.rights = undefined
    if (row.edited.size > 0) takeOver(row)
    else row.form = undefined
    changed([row])
  }

  function takeOver(row: OpenRow) {
    row.form!.takeOver(withoutListMarks(row.stored))
    keep(row)
  }

  function addRow(id: number | string, stored: Row): OpenRow {
    const row = openRow(String(++lastKey), id, stored)
    byId.set(String(id), row)
    return row
  }

  function insert(values: Row): SheetRow {
    const txnDate = getCurrentDateTimeInBusinessTimezone(vyxShell.getEnv().timezone, folder.settings?.disableTxnDateSelection !== true)
    const id = queue.newRowId()
    const start = { ...values, txnDate, type: ref.doctypeId }
    const row = addRow(id, start)
    row.form = createRecordForm({ folder, context: 'create', row: start })
    row.isRecent = true
    keep(row)
    all = [row, ...all]
    changed()
    return row
  }

  function remove(row: GridRow) {
    const gone = row as OpenRow
    // Its edits would be refused when a colleague has deleted it as well.
    if (!gone.isNew()) put(gone, {})
    const userInput = gone.isNew() ? {} : { before: { lastModified: gone.stored.lastModified } }
    queue.addToTxnQueue({ txnId: 'delete', ...inFolder(ref), id: gone.id, userInput }, listName)
    gone.state.deleted = true
    gone.state.refused = undefined
    if (gone.isNew()) leave(new Set([gone]))
    else changed()
  }

  function leave(gone: ReadonlySet<OpenRow>) {
    for (const { id } of gone) byId.delete(String(id))
    all = all.filter((row) => !gone.has(row))
    changed()
  }

  /** The queue has dropped everything: the rows are again as they are stored. */
  function discard() {
    for (const row of all) {
      for (const places of [row.edited, row.touched, row.sent, row.faults, row.bases]) places.clear()
      Object.assign(row.state, { deleted: false, refused: undefined })
      row.form = undefined
    }
    for (const row of all) if (row.isNew()) byId.delete(String(row.id))
    all = all.filter((row) => !row.isNew())
    changed()
    changed(all)
  }

  function followAnswers(txns: QueuedTxn[], records: (Row | null)[]) {
    const touched: OpenRow[] = []
    const gone = new Set<OpenRow>()
    for (const [at, txn] of txns.entries()) {
      const row = txn.list === listName ? byId.get(String(txn.id)) : undefined
      if (!row) continue
      const record = records[at]
      const isDeleted = record && txn.txnId === 'delete'
      if (isDeleted) gone.add(row)
      else touched.push(row)
      if (!record) refused(row, txn)
      else if (!isDeleted) saved(row, txn.userInput, record)
    }
    if (gone.size > 0) leave(gone)
    if (touched.length > 0) changed(touched)
  }

  /** Values that were set back while they were on their way are edits again. */
  function followUnanswered(txns: QueuedTxn[]) {
    for (const { id, list, txnId, userInput } of txns) {
      const row = list === listName ? byId.get(String(id)) : undefined
      if (!row || txnId === 'delete') continue
      for (const path of [...row.touched]) {
        const value = vyxUtility.getObjectValueByKey(userInput, path)
        const earlier = row.unanswered(path)
        if (value === undefined || earlier.some((each) => vyxUtility.isEqual(each, value))) continue
        row.sent.set(path, [...earlier, value])
        write(row, path, vyxUtility.getObjectValueByKey(row.record, path))
      }
      // A new record is sent once more as it was.
      if (!row.isNew()) keep(row)
    }
  }

  function refused(row: OpenRow, txn: QueuedTxn) {
    // What was entered since then waits for the next save.
    const reason = queue.getTxnQueue().find(({ id, list }) => id === txn.id && list === listName)?.error
    if (txn.txnId === 'delete') {
      row.state.deleted = false
      keep(row)
      changed()
      void lookAgain(row)
    }
    row.state.refused = reason
  }

  /** A colleague may have changed it. */
  async function lookAgain({ id }: OpenRow) {
    const record = await folder.getRow(id).catch(() => undefined)
    if (record) await vyxRowset.updateRowset(listName, 'upsert', [record])
  }

  /** What was sent is no edit any more. What was entered since is one of the stored record. */
  function saved(row: OpenRow, posted: Row, record: Row) {
    const now = row.form ? changesOf(row) : {}
    const isLater = (path: string) =>
      !vyxUtility.isEqual(vyxUtility.getObjectValueByKey(now, path) ?? null, vyxUtility.getObjectValueByKey(posted, path) ?? null)
    const later = [...row.touched].filter(isLater).map((path) => [path, vyxUtility.getObjectValueByKey(row.record, path)] as const)
    byId.delete(String(row.id))
    Object.assign(row, { id: record.id, stored: record, form: undefined, rights: undefined })
    byId.set(String(row.id), row)
    row.edited.clear()
    row.touched.clear()
    row.sent.clear()
    row.bases.clear()
    if (later.length === 0) return forget(row)
    // These were made from what has been sent, not from what others have added to it.
    for (const [path] of later)
      row.bases.set(path, vyxUtility.getObjectValueByKey(posted, path) ?? vyxUtility.getObjectValueByKey(record, path))
    for (const [path, value] of later) write(row, path, value)
    keep(row)
  }

  function checkTxn(txnId: string, given?: GridRow): boolean {
    const row = given as OpenRow | undefined
    if (!row) return folder.permittedTxns().some(({ id }) => id === txnId)
    // Until it is stored, only its maker knows it.
    if (row.isNew()) return true
    row.rights ??= new Set(folder.permittedTxns(row.stored).map(({ id }: TxnDef) => id))
    return row.rights.has(txnId)
  }

  /** The rule of the field on this record, with its unsaved values. */
  function isLocked(row: GridRow, field: FieldDef): boolean {
    const form = formOf(row as OpenRow)
    const own = form.fields.find((each) => fieldPath(each) === fieldPath(field))
    return !own || !isShown(own) || form.isLocked(own)
  }
}
