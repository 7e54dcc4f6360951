/** A roster for August 2026 on a server that answers what it is given: one site, an early and a night shift, guards by number. */
import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import { createListView } from 'app/folders/list-view'
import { createFolderGrid } from 'app/grid/folder-grid'
import { startApp } from 'app/testing/start-app'
import type { RecordOf } from 'core/brxl/records'
import { vi } from 'vitest'
import { allocationRoster } from './grid-setup'

export const at = (date: string) => new Date(`${date}T00:00:00+05:30`).toISOString()
export const site = 'Dock 4'

const fields = (id: number, customFields: Record<string, unknown>, more = {}) => ({ id, attributes: { customFields }, ...more })

const customer = fields(2, {
  shiftItems: [
    { locationCode: { id: site }, shiftCode: 'E', inTime: { id: '0360', label: '06:00' }, outTime: { id: '0840', label: '14:00' } },
    { locationCode: { id: site }, shiftCode: 'N', inTime: { id: '1320', label: '22:00' }, outTime: { id: '0360', label: '06:00' } },
  ],
})
const designation = { id: 1, name: 'Guard' }
export const contract = fields(3, {
  customerId: [customer],
  contractPeriod: { min: at('2026-01-01'), max: at('2027-12-31') },
  contractItems: ['E', 'N', 'X'].map((id) => ({ locationCode: { id: site }, designation: [designation], shiftCode: { id } })),
})

export const run = (min: string, max?: string, shiftCode = 'E', more = {}) => ({
  min: at(min),
  ...(max && { max: at(max) }),
  shiftCode,
  shiftType: { id: 'regular', label: 'Regular' },
  ...more,
})

export const allocation = (id: number, allocationPeriod: unknown[], guard = id + 10_000) =>
  fields(id, {
    contractId: [contract],
    customerId: [customer],
    designation: [designation],
    locationCode: site,
    employeeId: [fields(guard, { employeeName: `Guard ${guard}` })],
    allocationPeriod,
  }) as RecordOf<'allocation'>

export async function openRoster(rows: RecordOf<'allocation'>[], answerTxn: (request: any) => unknown = () => [], places: unknown[] = []) {
  const basis = { holidays: [{ name: 'Independence Day', txnDate: at('2026-08-15') }], places }
  const lists: Record<string, unknown[]> = { allocation: rows }
  const list = ({ filters, controlParams }: { filters: { doctypeId: string }; controlParams?: { offset: number; limit: number } }) => {
    const all = lists[filters.doctypeId] ?? []
    const { offset = 0, limit = all.length } = controlParams ?? {}
    return { result: all.slice(offset, offset + limit), rowCount: all.length }
  }
  const { services, asked } = await startApp({
    answers: { '/txn/list': list, '/scheduling/basis': basis, '/txn/apply': answerTxn, '/control/dbq': {} },
  })
  vi.spyOn(services.dialogs, 'showAlert').mockResolvedValue()
  vi.spyOn(services.dialogs, 'showStatusDetail').mockResolvedValue()
  const folder = folderService(services, folderRef('allocation'))
  const month = { attributes: { customFields: { allocationPeriod: { month: 8, year: 2026 } } } }
  const view = createListView(
    folder,
    { filterParams: { template: 'vgrid', ...month } },
    () => {},
    () => true,
  )
  const grid = createFolderGrid({ folder, view, customization: allocationRoster() })
  await vi.waitFor(() => services.vyxRowset.isWhole(view.name) || Promise.reject(new Error('not yet')))
  const day = (date: number | string) => grid.cellColumns.find(({ id }) => id === String(date))!
  /** Runs the command of a key on a day. */
  const press = (keys: string, row: number | string, date: number) => {
    const cell = { row: grid.getRowById(row)!, column: day(date) }
    grid.setFocusedCell(cell)
    const command = [...(cell.column.keyboardCommands ?? []), ...grid.commonKeyboardCommands].find((each) => each.keys === keys)!
    if (command.active?.() !== false) command.run(cell)
  }
  const accept = (row: number, date: number | string, value: unknown) => grid.accept(grid.getRowById(row)!, day(date), value)
  return { services, asked, grid, view, day, press, accept, queue: services.vyxTxnQueueService }
}
