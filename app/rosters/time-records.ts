/** The views in which one client firm corrects its guards' daily time records. */
import type { FolderGrid, GridColumn, GridCustomization, GridRow } from 'app/grid/customizations'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { displayText } from 'core/utils/vyx-template/display-text'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { choice } from './allocation-days'
import type { FormColumn } from './cell-form'
import CellFormEditor from './cell-form.vue'

type Choice = { id: string; label: string }

export const timeRecords = (): GridCustomization => ({
  configureGridCustomizations(grid, columns) {
    const { session } = grid.folder.services
    if (grid.folder.ref.shared || !/tembrook/i.test(session.isCurrentSessionValid()?.businessName ?? '')) return
    const queryName = String(grid.view.values.queryName ?? grid.view.queryName ?? '')
    if (/shift\s+adjustment/i.test(queryName)) adjustShifts(grid, columns)
    else if (/attendance\s+adjustment/i.test(queryName)) adjustReasons(grid, columns)
    for (const column of columns) colour(column)
  },
})

/** Chosen is the first entry until somebody takes another. */
function offer(column: GridColumn, isOpen: (row: GridRow) => boolean, optionsOf: () => Choice[], take: (row: GridRow, id: string) => void) {
  const form: Partial<FormColumn<{ picked?: Choice | null } | null>> = {
    canEdit: isOpen,
    editor: CellFormEditor,
    formOf() {
      const options = optionsOf()
      return { controls: [choice('picked', column.label, { data: options }, true)], values: { picked: options[0] ?? null } }
    },
    accepted(row, entered) {
      if (entered?.picked) take(row, entered.picked.id)
    },
  }
  Object.assign(column, form)
}

/** A shift B or C moves to a day on which shift A is free. */
function adjustShifts(grid: FolderGrid, columns: GridColumn[]) {
  const fields = grid.folder.ask<FieldDef[]>('fields') ?? []
  const regular = fields.find(({ id }) => id === 'shiftA')
  const freeDays = () =>
    grid.rows
      .filter((row) => !valuesOf(row.record).shiftA)
      .map((row) => ({ id: row.key, label: `${dayText(valuesOf(row.record).timein_date)}, shift A` }))
  for (const column of columns) {
    const { field } = column
    if (field?.type !== 'switch') continue
    const isOpen = (row: GridRow) =>
      ['shiftB', 'shiftC'].includes(column.id) && valuesOf(row.record)[column.id] === true && grid.checkTxn('edit', row)
    offer(column, isOpen, freeDays, (row, key) => {
      const target = grid.rows.find((each) => each.key === key)
      if (!target || !regular) return
      grid.updateRow(row, field, false)
      grid.updateRow(target, regular, true)
    })
  }
}

/** A record's day begins at the midnight that its time names. */
function dayText(time: unknown): string {
  const day = new Date(String(time ?? '').replace(/Z$/, '-12:30'))
  if (Number.isNaN(day.getTime())) return '–'
  return `${day.toLocaleString('en', { month: 'short' })} ${String(day.getDate()).padStart(2, '0')}`
}

/** A reason accepts a rejected record. */
function adjustReasons(grid: FolderGrid, columns: GridColumn[]) {
  const status = (grid.folder.ask<FieldDef[]>('fields') ?? []).find(({ id }) => id === 'adjustedStatus')
  for (const column of columns) {
    const { field } = column
    if (!field || column.id !== 'timeAdjustReason') {
      column.canEdit = () => false
      continue
    }
    const isOpen = (row: GridRow) => valuesOf(row.record).timeStatus === 'rejected' && grid.checkTxn('edit', row)
    const reasons = () => (field.source?.data ?? []) as Choice[]
    offer(column, isOpen, reasons, (row, reason) => {
      grid.updateRow(row, field, reason)
      if (status) grid.updateRow(row, status, 'accepted')
    })
  }
}

const looks: Record<string, (value: unknown) => string> = {
  timeStatus: (value) => (value === 'rejected' ? 'time-rejected' : 'time-accepted'),
  adjustedStatus: (value) => (value === 'rejected' ? 'time-rejected' : 'time-accepted'),
  shiftA: () => 'time-accepted time-strong',
  timeAdjustReason: () => 'time-strong',
}

function colour(column: GridColumn) {
  const { field, id } = column
  const look = Object.hasOwn(looks, id) ? looks[id] : undefined
  if (!look || !field) return
  column.draw = (row) => {
    const value = valuesOf(row.record)[id]
    const text = document.createElement('span')
    text.className = look(value)
    text.textContent = displayText(field, value)
    return text
  }
}
