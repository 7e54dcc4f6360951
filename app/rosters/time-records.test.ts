import type { FolderGrid, GridColumn, GridRow } from 'app/grid/customizations'
import { expect, test, vi } from 'vitest'
import type { FormColumn } from './cell-form'
import { timeRecords } from './time-records'

const record = (key: string, customFields: Record<string, unknown>) =>
  ({ key, id: key, record: { attributes: { customFields } } }) as unknown as GridRow

/** The sheet of a firm, with its columns as the view of this name shows them. */
function openView(queryName: string, businessName = 'TEMBROOK Guards') {
  const switches = ['shiftA', 'shiftB', 'shiftC'].map((id) => ({ id, label: id, type: 'switch' }))
  const reasons = { data: [{ id: 'reason1', label: 'Reason1' }] }
  const fields = [
    ...switches,
    { id: 'timeAdjustReason', label: 'Reason', type: 'select', source: reasons },
    { id: 'adjustedStatus', type: 'text' },
  ]
  const rows = [
    record('1', { shiftA: true, shiftB: true, timein_date: '2019-05-05T18:30:00.000Z', timeStatus: 'rejected' }),
    record('2', { shiftB: false, timein_date: '2019-05-06T18:30:00.000Z' }),
  ]
  const updateRow = vi.fn()
  const services = { session: { isCurrentSessionValid: () => ({ businessName }) } }
  const folder = { ref: { doctypeId: 'attendancerecords', shared: false }, services, ask: () => fields }
  const grid = { folder, rows, updateRow, checkTxn: () => true, view: { values: { queryName } } } as unknown as FolderGrid
  const columns = fields.map((field) => ({ id: field.id, label: field.id, field }) as GridColumn)
  timeRecords().configureGridCustomizations!(grid, columns)
  const column = (id: string) => columns.find((each) => each.id === id) as FormColumn
  const changes = () => updateRow.mock.calls.map(([row, field, value]) => [row.key, field.id, value])
  return { rows: rows as [GridRow, GridRow], column, changes }
}

test('a shift moves to a day on which the regular one is free', () => {
  const { rows, column, changes } = openView('My shift   adjustment')
  const canEdit = (id: string) => rows.map((row) => column(id).canEdit!(row))
  expect([canEdit('shiftB'), canEdit('shiftA')]).toEqual([
    [true, false],
    [false, false],
  ])
  const { values } = column('shiftB').formOf(rows[0])
  expect(values.picked).toEqual({ id: '2', label: 'May 07, shift A' })
  column('shiftB').accepted!(rows[0], values)
  expect(changes()).toEqual([
    ['1', 'shiftB', false],
    ['2', 'shiftA', true],
  ])
})

test('a reason accepts a rejected record', () => {
  const { rows, column, changes } = openView('Attendance Adjustment')
  expect(rows.map((row) => column('timeAdjustReason').canEdit!(row))).toEqual([true, false])
  column('timeAdjustReason').accepted!(rows[0], column('timeAdjustReason').formOf(rows[0]).values)
  expect(changes()).toEqual([
    ['1', 'timeAdjustReason', 'reason1'],
    ['1', 'adjustedStatus', 'accepted'],
  ])
})

test.each([
  ['Shift Adjustment', 'North Gate'],
  ['ShiftAdjustment', 'Tembrook'],
])('the view "%s" of %s is an ordinary one', (queryName, businessName) => {
  expect(openView(queryName, businessName).column('shiftB').editor).toBeUndefined()
})
