/**
 * A folder as a sheet: its rows, columns, commands and totals. It runs without a document; `data-grid.vue` draws it and enters
 * itself as `screen`.
 */
import type { FilterValues } from 'app/data/filter-values'
import { listName } from 'app/data/folder-ref'
import type { Folder } from 'app/data/folder-service'
import type { TxnQueueResult } from 'app/data/txn-queue'
import type { Row } from 'app/data/vyx-rowset'
import { copyOfRecord } from 'app/folders/copy-record'
import type { ListView } from 'app/folders/list-view'
import { hasControl } from 'app/forms/control-types'
import { typeOf } from 'app/forms/field-list'
import type { RecordForm } from 'app/forms/record-form'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { clone } from 'core/utils/vyx-utility/objects'
import { deleteObjectByPath, setObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { computed, effectScope, shallowReactive, shallowRef, toRaw, watch } from 'vue'
import { chosenColumns, gridColumns } from './grid-columns'
import { columnFilters, isFixedByFilter, passesLocalFilter, valuesOfFilters } from './grid-filters'
import { createGridRows, type SheetRow } from './grid-rows'
import { createTotals, type GridTotals } from './grid-totals'
import { rowMarks } from './row-marks'
import type { FolderGrid, GridCell, GridColumn, GridCustomization, GridFooterButton, GridRow, GridScreen, KeyboardCommand } from './types'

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

interface SheetOptions {
  folder: Folder
  view: ListView
  customization: GridCustomization
}

/** Lists of records, sheets, files and maps are too much for a cell. */
const neverEdited = ['recordset', 'grid', 'label', 'media', 'location', 'map-marker']

export function createFolderGrid({ folder, view, customization }: SheetOptions): Sheet {
  const { services, ref } = folder
  const { dialogs, events, vyxRowset, vyxTxnQueueService: queue } = services
  const id = listName(ref)
  const scope = effectScope(true)
  const cleanUps: (() => void)[] = []
  const columns = shallowRef<GridColumn[]>([])
  const cellColumns = computed(() => columns.value.flatMap((column) => column.children ?? column))
  const footerButtons = shallowReactive<GridFooterButton[]>([])
  const failure = shallowRef<string>()
  const isPrepared = shallowRef(customization.prepare === undefined)
  const revision = shallowRef(0)
  const marks = rowMarks(services, id)
  const localFilters = shallowReactive(new Map<string, string>())
  let filters = columnFilters(folder)
  const focus = shallowRef<{ key: string; column: string }>()
  const searches = new Set<Promise<void>>()
  let copied: Row[] = []
  let isReady = false

  view.ofLayout = customization.notSent ?? []
  const rows = createGridRows({ folder, listName: view.name, sent: customization.sent, changed: rowsChanged })

  const grid: Sheet = {
    id,
    folder,
    view,
    customization,
    get rows() {
      return rows.all
    },
    get columns() {
      return columns.value
    },
    get cellColumns() {
      return cellColumns.value
    },
    get filters() {
      return filters
    },
    get revision() {
      return revision.value
    },
    get failure() {
      return failure.value
    },
    get isPrepared() {
      return isPrepared.value
    },
    totals: createTotals({ gridId: id, folder, rows: () => rows.all, columns: () => grid.cellColumns }),
    load,
    retry: () => (vyxRowset.getFailure(view.name) ? load() : void loadAdditionalData()),
    getRowById: rows.byId,
    getRowByIndex: (position) => shownRows()[position],

    updateRow,
    settleRow: rows.settle,
    insertRow,
    deleteRow,
    saveRows,
    checkTxn: rows.checkTxn,
    canEdit,
    formOf: rows.formOf,
    accept,
    acceptLater,
    whenFound: () => Promise.all(searches),

    loadAdditionalData,
    refreshGridCols,
    refreshGridCells: (given) => grid.screen?.redraw(given),
    recalcAgg: (changed) => grid.totals.recalculate(changed),
    recalcHideRow,
    isShown,

    getFocusedCell,
    setFocusedCell,
    focused(cell) {
      focus.value = cell && { key: cell.row.key, column: cell.column.id }
    },
    moveFocus(direction) {
      const cell = getFocusedCell()
      const next = cell && grid.cellColumns[grid.cellColumns.indexOf(cell.column) + (direction === 'left' ? -1 : 1)]
      if (next) setFocusedCell({ row: cell.row, column: next })
    },

    markRow: (row) => mark([row], true),
    isMarked: (row) => marks.isMarked(row.id, viewKey()),
    get trackChanges() {
      return marks.trackChanges
    },
    set trackChanges(value) {
      marks.trackChanges = value
    },
    resetHighlight(milliseconds = 1500) {
      setTimeout(() => {
        const highlighted = rows.all.filter(({ state }) => state.highlight)
        for (const { state } of highlighted) state.highlight = false
        grid.screen?.redraw(highlighted)
      }, milliseconds)
    },

    filterBy,
    filterLocally(column, typed) {
      if (typed) localFilters.set(column.id, typed)
      else localFilters.delete(column.id)
      showRows()
    },
    localFilter: (column) => localFilters.get(column.id) ?? '',
    orderColumns,
    async mayLeave() {
      grid.screen?.acceptEdit()
      await Promise.all(searches)
      const isFree = await queue.askUserToSaveOrDiscardTxnQueue(view.name)
      // Another page may still hold the user back.
      if (isFree) {
        customization.discarded?.()
        rows.discard()
      }
      return isFree
    },

    commonKeyboardCommands: commands(),
    footerButtons,
    addFooterButton(button) {
      if (!footerButtons.some((each) => each.id === button.id)) footerButtons.push(button)
    },
    onLeave: (cleanUp) => void cleanUps.push(cleanUp),
    close() {
      scope.stop()
      for (const cleanUp of cleanUps.splice(0)) cleanUp()
    },
  }

  buildColumns()
  void customization.prepare?.().finally(() => {
    isPrepared.value = true
    showRows()
  })
  follow()
  return grid

  function follow() {
    const isOwn = ({ name }: { name: string }) => name === view.name
    const fetched = (page: { name: string }) => {
      if (!isOwn(page)) return
      rows.follow(true)
      // What somebody is changing stays in sight.
      hideRows(rows.all.filter((row) => row.state.hide || !row.isEdited()))
      if (!isReady) events.broadcast('gridDataReady', { id })
      isReady = true
    }
    cleanUps.push(
      events.on('vyxRowsetInitialized', fetched),
      events.on('vyxRowsetRefreshed', fetched),
      events.on('vyxRowsetRowsFetched', fetched),
      events.on('vyxRowsetUpdated', (change) => isOwn(change) && change.action === 'update' && rows.followRecord(change.data?.id)),
      events.on('changesAnswered', ({ txnQueue, rows: records }) => {
        for (const [at, txn] of txnQueue.entries())
          if (records[at] && txn.list === view.name) marks.rename(txn.id, records[at].id as number)
        rows.followAnswers(txnQueue, records)
      }),
      events.on('changesUnanswered', ({ txnQueue }) => rows.followUnanswered(txnQueue)),
    )
    scope.run(() => {
      watch(
        () => vyxRowset.changes(view.name),
        () => rows.follow(false),
      )
      watch(
        () => vyxRowset.isWhole(view.name),
        (isWhole) => isWhole && complete(),
        { immediate: true },
      )
      watch(
        () => marks.version,
        () => grid.screen?.redraw(rows.all),
      )
      watch(() => view.applied, load, { immediate: true })
    })
    // The list of an earlier visit is there until it has been fetched anew.
    if (vyxRowset.arr(view.name)?.length) fetched({ name: view.name })
  }

  /** The list of the view, without what only the sheet uses. */
  function load() {
    if (view.values.template !== 'vgrid') return
    const values = clone(toRaw(view.values)) as FilterValues
    for (const path of customization.notSent ?? []) deleteObjectByPath(values, path)
    folder.rowset(values, view.name, { pageSize: 1000, whole: true })
    filters = columnFilters(folder)
    buildColumns()
  }

  /** All rows are in. */
  async function complete() {
    if (!view.isNarrowed && vyxRowset.getRowCount(view.name) === vyxRowset.arr(view.name)?.length)
      marks.keepOnly(rows.all.map((row) => row.id))
    await loadAdditionalData()
    recalcHideRow()
    grid.totals.recalculate()
  }

  async function loadAdditionalData() {
    failure.value = undefined
    try {
      await customization.loadAdditionalData?.(grid)
    } catch (reason) {
      failure.value = (reason as Error).message
    }
  }

  function rowsChanged(changed?: readonly SheetRow[]) {
    if (changed) grid.screen?.redraw(changed)
    else showRows()
    if (vyxRowset.isWhole(view.name)) grid.totals.recalculate(changed)
  }

  function showRows() {
    revision.value++
    grid.screen?.showRows()
  }

  function buildColumns() {
    const built = gridColumns(folder, view.values)
    customization.configureGridCustomizations?.(grid, built)
    columns.value = built
  }

  function refreshGridCols() {
    buildColumns()
    grid.totals.recalculate()
  }

  /** The first drag makes a column list of the view. Hidden columns move to its front. */
  function orderColumns(ids: string[]) {
    const chosen = chosenColumns(view.values.gridCols)
    const shown = columns.value.filter(({ field }) => field)
    const all =
      chosen.length > 0 ? chosen : shown.map(({ id, label, frozen }) => ({ id, label, visible: true, cellFreeze: frozen === 'left' }))
    const placeOf = ({ id }: { id: string }) => ids.indexOf(columns.value.find((column) => column.id === id)?.children?.[0]?.id ?? id)
    view.values.gridCols = [...all].sort((one, other) => placeOf(one) - placeOf(other))
    view.keepValues()
    columns.value = [...columns.value].sort((one, other) => placeOf(one) - placeOf(other))
  }

  function accept(row: GridRow, column: GridColumn, value: unknown) {
    if (column.accepted) column.accepted(row, value)
    else if (column.field) updateRow(row, column.field, value)
  }

  function acceptLater(row: GridRow, column: GridColumn, text: string, value: Promise<unknown>) {
    const { waiting } = row as SheetRow
    const path = fieldPath(column.field!)
    waiting.set(path, text)
    const arrival = value.then((found) => {
      searches.delete(arrival)
      waiting.delete(path)
      if (found) accept(row, column, found)
      else {
        grid.screen?.redraw([row])
        dialogs.showNotice(`Nothing was found for "${text}". "${column.label}" stays as it was.`)
      }
    })
    searches.add(arrival)
  }

  function updateRow(row: GridRow, field: FieldDef, value: unknown) {
    if (grid.trackChanges) mark([row], true)
    rows.update(row, field, value)
  }

  function insertRow(values?: Row): GridRow | undefined {
    if (!rows.checkTxn('create')) return undefined
    const start = values ?? {}
    if (!values)
      for (const [path, value] of valuesOfFilters(folder, columns.value, filters, view.values)) setObjectValueByKey(start, path, value)
    const row = rows.insert(start)
    setFocusedCell({ row, column: firstToEnter(row) })
    return row
  }

  /** Where somebody begins to type. */
  function firstToEnter(row: GridRow): GridColumn {
    return grid.cellColumns.find((column) => canEdit(row, column)) ?? grid.cellColumns[0]!
  }

  function deleteRow(given = focusedRows()) {
    const permitted = given.filter((row) => rows.checkTxn('delete', row))
    if (permitted.length === 0) return
    const cell = getFocusedCell()
    const shown = shownRows()
    const others = shown.filter((row) => !permitted.includes(row))
    const next = others[Math.min(cell ? shown.indexOf(cell.row) : 0, others.length - 1)]
    for (const row of permitted) rows.remove(row)
    if (cell && next) setFocusedCell({ row: next, column: cell.column })
  }

  function focusedRows(): GridRow[] {
    return [getFocusedCell()?.row ?? []].flat()
  }

  async function saveRows(): Promise<TxnQueueResult> {
    grid.screen?.acceptEdit()
    const cell = getFocusedCell()
    await Promise.all(searches)
    const result = await queue.processTxnQueue()
    // Whoever went on meanwhile keeps his place.
    if (cell && !grid.screen?.hasFocus()) setFocusedCell(cell)
    return result
  }

  function canEdit(row: GridRow, column: GridColumn): boolean {
    if (column.canEdit) return column.canEdit(row)
    const { field } = column
    if (!field || field.id === 'id' || row.state.deleted || neverEdited.includes(typeOf(field)) || !hasControl(field)) return false
    if (field.readonly || isFixedByFilter(field, filters, view.values) || !rows.checkTxn('edit', row)) return false
    return !rows.isLocked(row, field)
  }

  function isShown(row: GridRow): boolean {
    if (row.state.deleted || row.state.hide) return false
    for (const column of columns.value) {
      const typed = localFilters.get(column.id)
      if (typed && column.field && !passesLocalFilter(column.field, row.record, typed)) return false
    }
    return true
  }

  function recalcHideRow() {
    hideRows(rows.all)
  }

  function hideRows(given: readonly GridRow[]) {
    const { isHidden } = customization
    if (!isHidden) return
    const others = given.filter((row) => isHidden(row) !== row.state.hide)
    for (const { state } of others) state.hide = !state.hide
    if (others.length === 0) return
    showRows()
    if (vyxRowset.isWhole(view.name)) grid.totals.recalculate(others)
  }

  function shownRows(): readonly GridRow[] {
    return grid.screen?.shownRows() ?? rows.all.filter(isShown)
  }

  function getFocusedCell(): GridCell | undefined {
    const row = focus.value && rows.all.find(({ key }) => key === focus.value!.key)
    const column = focus.value && grid.cellColumns.find(({ id }) => id === focus.value!.column)
    return row && column && !row.state.deleted && !row.state.hide ? { row, column } : undefined
  }

  function setFocusedCell(given?: GridCell) {
    const [row] = shownRows()
    const column = grid.cellColumns.find(({ id }) => id === focus.value?.column) ?? grid.cellColumns[0]!
    const cell = given ?? (row && { row, column })
    if (!cell) return
    grid.focused(cell)
    grid.screen?.focus(cell)
  }

  function viewKey(): string {
    return customization.viewKey?.(grid) ?? '_na_'
  }

  function mark(given: readonly GridRow[], isMarked: boolean) {
    for (const row of given) if (marks.isMarked(row.id, viewKey()) !== isMarked) marks.mark(row.id, viewKey(), isMarked)
  }

  async function filterBy(filter: FieldDef, value: unknown): Promise<boolean> {
    grid.screen?.acceptEdit()
    const column = grid.cellColumns.find(({ field }) => field && fieldPath(field) === fieldPath(filter))
    const cell = getFocusedCell()
    if (cell && column) setFocusedCell({ row: cell.row, column })
    await Promise.all(searches)
    const isSaved = await queue.processTxnQueue().then(
      ({ refused }) => refused.length === 0,
      () => false,
    )
    if (!isSaved) return false
    if ((value ?? '') === '') deleteObjectByPath(view.values, fieldPath(filter))
    else setObjectValueByKey(view.values, fieldPath(filter), value)
    view.apply()
    return true
  }

  function commands(): KeyboardCommand[] {
    const mayInsert = () => rows.checkTxn('create')
    const ofRow = (work: (row: GridRow) => void) => (cell?: GridCell) => cell && work(cell.row)
    return [
      { keys: 'Alt+I', text: 'Insert Row', group: 'Rows', active: mayInsert, run: () => void insertRow() },
      { keys: 'Alt+R', text: 'Delete Row', group: 'Rows', run: () => deleteRow() },
      { keys: 'Alt+C', text: 'Copy Row', group: 'Rows', run: ofRow((row) => (copied = [copyOfRecord(folder, row.record)])) },
      {
        keys: 'Alt+V',
        text: 'Paste Row',
        group: 'Rows',
        active: mayInsert,
        run() {
          for (const row of copied) insertRow(clone(row))
        },
      },
      { keys: 'Alt+M', text: 'Mark/Unmark', group: 'Rows', run: ofRow((row) => mark([row], !grid.isMarked(row))) },
      { keys: 'Alt+Z', text: 'Unmark All', group: 'Rows', run: unmarkAll },
      { keys: 'Alt+F', text: 'Show Filter', group: 'Filters', run: (cell) => cell && grid.screen?.openFilter(cell.column) },
      // What was refused is told by the queue.
      { keys: 'Alt+S', text: 'Save', group: 'Grid', run: () => void saveRows().catch(() => {}) },
    ]
  }

  async function unmarkAll() {
    const marked = rows.all.filter(grid.isMarked)
    if (marked.length > 0 && (await dialogs.showConfirm({ message: 'Are you sure ?' }))) mark(marked, false)
  }
}
