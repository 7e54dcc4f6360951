/** The columns of a sheet as the grid library wants them: what their cells show, how they look, and what stands in their heads. */
import type { CellClassParams, ColDef, Column } from 'ag-grid-community'
import type { Row } from 'app/data/vyx-rowset'
import { typeOf } from 'app/forms/field-list'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { openingOf } from './cell-editing'
import { ColumnHead, type HeadParams } from './column-head'
import { DrawnCell } from './drawn-cell'
import { cellOrder, cellTexts } from './grid-columns'
import { filterOf, filterText } from './grid-filters'
import type { Sheet } from './sheet'
import type { SheetRow } from './sheet-row'
import type { GridColumn } from './types'

interface ColumnsOptions {
  sheet: Sheet
  /** How much larger texts are than usual. */
  textScale: number
  isNarrow: boolean
  EditorFrame: ColDef['cellEditor']
  openFilter(column: GridColumn, event: Event): void
}

export function libraryColumns(options: ColumnsOptions): ColDef<SheetRow>[] {
  const { sheet, isNarrow } = options
  /** Beside several frozen columns a phone has no room left. */
  const onPhone = sheet.customization.frozenOnPhone ?? sheet.columns.find(({ frozen }) => frozen)?.id
  const pinnedOf = ({ id, frozen }: GridColumn) => (frozen && (!isNarrow || id === onPhone) ? frozen : null)
  return sheet.columns.flatMap((column) =>
    column.children
      ? column.children.map((child) => ({ ...columnDef(options, child, pinnedOf(column)), suppressMovable: true }))
      : columnDef(options, column, pinnedOf(column)),
  )
}

function columnDef(options: ColumnsOptions, column: GridColumn, pinned: 'left' | 'right' | null): ColDef<SheetRow> {
  const { sheet, textScale, EditorFrame } = options
  const { field, draw } = column
  const textOf = field ? cellTexts(sheet.folder, field) : () => ''
  const order = field && cellOrder(field, textOf)
  return {
    colId: column.id,
    headerName: column.label,
    initialWidth: (column.width ?? 100) * textScale,
    minWidth: Math.min(column.width ?? 60, 60),
    pinned,
    sortable: order !== undefined,
    cellDataType: false,
    valueGetter: ({ data, node }) => (node?.rowPinned ? sheet.totals.textOf(column) : data ? drawn(column, data, textOf) : ''),
    cellRenderer: draw && DrawnCell,
    comparator: (_one, _other, { data: one }, { data: other }, isDescending) => order?.(one!.record, other!.record, isDescending) ?? 0,
    editable: ({ data }) => data !== undefined && openingOf(column) !== 'itself' && sheet.canEdit(data, column),
    cellEditor: EditorFrame,
    cellEditorPopup: openingOf(column) === 'over',
    cellClassRules: cellClasses(sheet, column),
    tooltipValueGetter: ({ data, column: shown }) =>
      data?.state?.refused ??
      (field && data?.faults?.get(fieldPath(field))) ??
      (data?.record && (column.hint?.(data) ?? cutText(textOf(data.record), (shown as Column).getActualWidth()))),
    headerClass: () => (sheet.getFocusedCell()?.column.id === column.id ? 'focused-column' : undefined),
    headerComponentParams: { innerHeaderComponent: ColumnHead, innerHeaderComponentParams: headParams(options, column) },
  }
}

function drawn(column: GridColumn, row: SheetRow, textOf: (record: Row) => string): string | HTMLElement {
  const waiting = column.field && row.waiting.get(fieldPath(column.field))
  return waiting ? `${waiting}...` : (column.draw?.(row) ?? textOf(row.record))
}

/** What a cell may have no room for. */
const cutText = (text: string, width: number) => (text.length * letterWidth > width ? text : undefined)

type InCell = CellClassParams<SheetRow>

/** Of a total. */
const letterWidth = 9

/** As rules also those that never change: others the library takes off and puts on again whenever it draws a cell. */
function cellClasses(sheet: Sheet, column: GridColumn) {
  const { field, width = 100 } = column
  const isFirst = sheet.cellColumns[0]?.id === column.id
  return {
    ...(isFirst && { refused: ({ data }: InCell) => data?.state?.refused !== undefined }),
    marked: ({ data }: InCell) => data?.state !== undefined && sheet.isMarked(data),
    highlighted: ({ data }: InCell) => data?.state?.highlight === true,
    'long-total': ({ node, value }: InCell) => Boolean(node.rowPinned) && /^\S+$/.test(value) && value.length * letterWidth > width,
    ...(field ? classesOfField(field) : { drawn: () => true }),
  }
}

function classesOfField(field: FieldDef) {
  const path = fieldPath(field)
  return {
    edited: ({ data }: InCell) => data?.isEdited?.(path) === true,
    faulty: ({ data }: InCell) => data?.faults?.has(path) === true,
    number: () => typeOf(field) === 'number',
    locked: () => field.readonly === true || field.readonlyExpr === 'true' || field.id === 'id',
  }
}

function headParams({ sheet, openFilter }: ColumnsOptions, column: GridColumn): HeadParams {
  const filter = filterOf(column, sheet.filters)
  const head = { label: column.label, className: column.headClass, hint: column.headHint }
  if (!filter && !column.isLocalFilter) return head
  return {
    ...head,
    filterText: () => (filter ? filterText(sheet.folder, filter, sheet.view.values) : sheet.localFilter(column)),
    openFilter: (event) => openFilter(column, event),
    clearFilter() {
      if (filter) sheet.filterBy(filter, null)
      else sheet.filterLocally(column, '')
    },
  }
}
