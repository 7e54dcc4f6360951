/**
 * A folder as a sheet: its rows, columns, commands and totals. It runs without a document; `data-grid.vue` draws it and enters
 * itself as `screen`.
 */
import type { FilterValues } from 'app/data/filter-values'
import { listName } from 'app/data/folder-ref'
import type { Folder } from 'app/data/folder-service'
import type { Row } from 'app/data/vyx-rowset'
import type { ListView } from 'app/folders/list-view'
import { hasControl } from 'app/forms/control-types'
import { typeOf } from 'app/forms/field-list'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { clone } from 'core/utils/vyx-utility/objects'
import { deleteObjectByPath, setObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { effectScope, shallowReactive, shallowRef, toRaw, watch } from 'vue'
import { commonCommands } from './common-commands'
import { columnFilters, createLocalFilters, isFixedByFilter, valuesOfFilters } from './grid-filters'
import { createGridRows } from './grid-rows'
import { createTotals } from './grid-totals'
import { createLateValues } from './late-values'
import { rowMarks } from './row-marks'
import type { Sheet } from './sheet'
import { createSheetColumns } from './sheet-columns'
import { createSheetFocus } from './sheet-focus'
import type { SheetRow } from './sheet-row'
import { filterBy, saveRows } from './sheet-saving'
import type { GridColumn, GridCustomization, GridFooterButton, GridRow } from './types'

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
  const footerButtons = shallowReactive<GridFooterButton[]>([])
  const failure = shallowRef<string>()
  const isPrepared = shallowRef(customization.prepare === undefined)
  const revision = shallowRef(0)
  const marks = rowMarks(services, id)
  let filters = columnFilters(folder)
  let isReady = false

  view.ofLayout = customization.notSent ?? []
  const rows = createGridRows({ folder, listName: view.name, sent: customization.sent, changed: rowsChanged })
  const columns = createSheetColumns({ folder, view, configure: (built) => customization.configureGridCustomizations?.(grid, built) })
  const { focused, getFocusedCell, setFocusedCell, moveFocus } = createSheetFocus({
    rows: () => rows.all,
    columns: () => columns.withCells,
    shownRows,
    show: (cell) => grid.screen?.focus(cell),
  })
  const localFilters = createLocalFilters(() => columns.all)
  const late = createLateValues({ accept, notFound })
  const { acceptLater, whenFound } = late

  const grid: Sheet = {
    id,
    folder,
    view,
    customization,
    get rows() {
      return rows.all
    },
    get columns() {
      return columns.all
    },
    get cellColumns() {
      return columns.withCells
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
    totals: createTotals({ gridId: id, folder, rows: () => rows.all, columns: () => columns.withCells }),
    load,
    retry: () => (vyxRowset.getFailure(view.name) ? load() : void loadAdditionalData()),
    getRowById: rows.byId,
    getRowByIndex: (position) => shownRows()[position],

    updateRow,
    settleRow: rows.settle,
    hold: rows.hold,
    insertRow,
    deleteRow,
    saveRows: () => saveRows(grid),
    checkTxn: rows.checkTxn,
    canEdit,
    formOf: rows.formOf,
    accept,
    acceptLater,
    notFound,
    whenFound,

    loadAdditionalData,
    refreshGridCols,
    refreshGridCells: (given) => grid.screen?.redraw(given),
    recalcAgg: (changed) => grid.totals.recalculate(changed),
    recalcHideRow,
    isShown,

    getFocusedCell,
    setFocusedCell,
    focused,
    moveFocus,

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

    filterBy: (filter, value) => filterBy(grid, filter, value),
    filterLocally(column, typed) {
      localFilters.set(column, typed)
      showRows()
    },
    localFilter: localFilters.of,
    orderColumns: columns.order,
    async mayLeave() {
      grid.screen?.acceptEdit()
      // Whoever has entered an impossible day wants to correct it.
      if ((await whenFound()).includes(false)) return false
      customization.saving?.()
      const isFree = await queue.askUserToSaveOrDiscardTxnQueue(view.name)
      // Another page may still hold the user back.
      if (isFree) {
        customization.discarded?.()
        rows.discard()
      }
      return isFree
    },

    get commonKeyboardCommands() {
      return keyboardCommands
    },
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

  const keyboardCommands = commonCommands(grid, mark)
  columns.build()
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
    columns.build()
  }

  /** All rows are in the list. Of an earlier visit's list the sheet has taken over none yet. */
  async function complete() {
    if (isReady && !view.isNarrowed && vyxRowset.getRowCount(view.name) === vyxRowset.arr(view.name)?.length)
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

  function refreshGridCols() {
    columns.build()
    grid.totals.recalculate()
  }

  function accept(row: GridRow, column: GridColumn, value: unknown): unknown {
    // A name that was not found is given up now, or corrected.
    if (column.field) rows.release(row, column.field)
    const work = column.accepted?.(row, value)
    if (work instanceof Promise) late.follow(work)
    if (!column.accepted && column.field) updateRow(row, column.field, value)
    return work
  }

  /** A new row would be stored for nobody. */
  function notFound(row: GridRow, { label, field }: GridColumn, text: string) {
    const isHeld = field !== undefined && rows.hold(row, field, `"${label}" is missing: nothing was found for "${text}".`)
    grid.screen?.redraw([row])
    dialogs.showNotice(`Nothing was found for "${text}". ${isHeld ? 'The row is not saved yet.' : `"${label}" stays as it was.`}`)
  }

  function updateRow(row: GridRow, field: FieldDef, value: unknown) {
    if (grid.trackChanges) mark([row], true)
    rows.update(row, field, value)
  }

  function insertRow(values?: Row): GridRow | undefined {
    if (!rows.checkTxn('create')) return undefined
    const start = values ?? {}
    if (!values)
      for (const [path, value] of valuesOfFilters(folder, columns.all, filters, view.values)) setObjectValueByKey(start, path, value)
    const row = rows.insert(start)
    setFocusedCell({ row, column: firstToEnter(row) })
    return row
  }

  /** Where somebody begins to type. */
  function firstToEnter(row: GridRow): GridColumn {
    return columns.withCells.find((column) => canEdit(row, column)) ?? columns.withCells[0]!
  }

  function deleteRow(given = focusedRows()) {
    const permitted = given.filter((row) => rows.checkTxn('delete', row))
    if (permitted.length === 0) return
    const cell = getFocusedCell()
    const shown = shownRows()
    const stays = (row: GridRow) => !permitted.includes(row)
    // The focus only leaves a row that goes. A filter may hide it.
    const at = cell ? shown.indexOf(cell.row) : -1
    const next = at < 0 ? undefined : (shown.slice(at).find(stays) ?? shown.findLast(stays))
    for (const row of permitted) rows.remove(row)
    if (cell && next) setFocusedCell({ row: next, column: cell.column })
  }

  function focusedRows(): GridRow[] {
    return [getFocusedCell()?.row ?? []].flat()
  }

  function canEdit(row: GridRow, column: GridColumn): boolean {
    if (column.canEdit) return column.canEdit(row)
    const { field } = column
    if (!field || field.id === 'id' || row.state.deleted || neverEdited.includes(typeOf(field)) || !hasControl(field)) return false
    if (field.readonly || isFixedByFilter(field, filters, view.values) || !rows.checkTxn('edit', row)) return false
    return !rows.isLocked(row, field)
  }

  function isShown(row: GridRow): boolean {
    return !row.state.deleted && !row.state.hide && localFilters.pass(row)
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

  function viewKey(): string {
    return customization.viewKey?.(grid) ?? '_na_'
  }

  function mark(given: readonly GridRow[], isMarked: boolean) {
    for (const row of given) if (marks.isMarked(row.id, viewKey()) !== isMarked) marks.mark(row.id, viewKey(), isMarked)
  }
}
