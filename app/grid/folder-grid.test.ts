import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import { RequestError } from 'app/data/http'
import type { Row } from 'app/data/vyx-rowset'
import { createListView } from 'app/folders/list-view'
import { startApp } from 'app/testing/start-app'
import { businessId } from 'core/brxl/testing/new-business'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { expect, test, vi } from 'vitest'
import { createFolderGrid } from './folder-grid'
import type { GridCustomization, GridRow } from './types'

type Posted = { txnId: string; id: number | null; userInput: Row }
const values = (penalty: unknown, more: Row = {}) => ({
  attributes: { customFields: { penalty, month: { id: '08', label: 'Aug' }, ...more } },
})
const fieldsAt = `folders.folder.${businessId}.deductions.customField`

/** The sheet of payroll deductions with three stored ones, on a server that refuses what `refuses` gives a reason for. */
async function openSheet({
  settings = {} as Row,
  filterParams = {} as Row,
  groups = undefined as string[] | undefined,
  customization = {} as GridCustomization,
} = {}) {
  const server = {
    stored: [3, 2, 1].map((id) => ({ id, ...values(id * 100) })),
    refuses: (_txn: Posted): string | undefined => undefined,
    lastId: 10,
  }
  const apply = (batch: Posted[]) => {
    const message: Row[] = []
    const rows = batch.map((txn) => {
      const err = server.refuses(txn)
      if (err) message.push({ err })
      if (err) return null
      if (txn.txnId === 'delete') server.stored = server.stored.filter(({ id }) => id !== txn.id)
      const before = server.stored.find(({ id }) => id === txn.id)
      const row = { ...vyxUtility.merge(vyxUtility.clone(before ?? {}), txn.userInput), id: txn.id ?? ++server.lastId }
      if (!txn.id) server.stored.unshift(row as never)
      return row
    })
    return [...rows, { status: message.length ? 'error' : 'ok', message }]
  }
  const list = ({ filters }: { filters: { id?: number } }) => {
    const result = server.stored.filter(({ id }) => id === (filters.id ?? id))
    return { result, rowCount: result.length }
  }
  const { services, asked } = await startApp({
    settings,
    groups,
    answers: { '/txn/list': list, '/txn/apply': apply, '/control/dbq': {} },
  })
  vi.spyOn(services.dialogs, 'showStatusDetail').mockResolvedValue()
  const folder = folderService(services, folderRef('deductions'))
  const view = createListView(
    folder,
    { filterParams: { template: 'vgrid', ...filterParams } },
    () => {},
    () => true,
  )
  const sheet = createFolderGrid({ folder, view, customization })
  await vi.waitFor(() => expect(services.vyxRowset.isWhole(view.name)).toBe(true))
  const field = (id: string) => sheet.columns.find((column) => column.id === id)!.field!
  const enter = (row: GridRow, id: string, value: unknown) => sheet.updateRow(row, field(id), value)
  const penalties = () =>
    sheet.rows.filter(sheet.isShown).map(({ record }) => vyxUtility.getObjectValueByKey(record, 'attributes.customFields.penalty'))
  const posted = () => asked.filter(({ route }) => route === '/txn/apply').map(({ body }) => body as Posted[])
  return { services, server, sheet, view, enter, penalties, posted, queue: services.vyxTxnQueueService }
}

test('new rows, edits and deletions go in one request, and rows keep their place and focus', async () => {
  const { sheet, enter, posted, penalties, queue } = await openSheet()
  const first = sheet.insertRow()!
  enter(first, 'penalty', 250)
  const second = sheet.insertRow()!
  enter(second, 'penalty', 260)
  enter(sheet.getRowById(2)!, 'penalty', null)
  sheet.deleteRow([sheet.getRowById(1)!])
  const dropped = sheet.insertRow()!
  sheet.deleteRow([dropped])
  sheet.setFocusedCell({ row: second, column: sheet.columns.find(({ id }) => id === 'penalty')! })
  const before = [...sheet.rows.filter(sheet.isShown)]
  await sheet.saveRows()

  expect(posted()).toHaveLength(1)
  expect(posted()[0]).toMatchObject([
    { txnId: 'create', id: null, userInput: values(250, { month: expect.anything() }) },
    { txnId: 'create', id: null },
    { txnId: 'edit', id: 2, userInput: { attributes: { customFields: { penalty: null } } } },
    { txnId: 'delete', id: 1 },
  ])
  await vi.waitFor(() => expect(sheet.rows).toHaveLength(4))
  expect(sheet.rows).toEqual(before)
  expect(penalties()).toEqual([260, 250, 300, null])
  expect([first.id, second.id, sheet.getFocusedCell()?.row]).toEqual([11, 12, second])
  expect(queue.isEmpty()).toBe(true)

  enter(second, 'penalty', 261)
  await sheet.saveRows()
  expect(posted()[1]).toMatchObject([{ txnId: 'edit', id: 12, userInput: { attributes: { customFields: { penalty: 261 } } } }])

  // The filter hides it, and others go.
  sheet.filterLocally(sheet.columns.find(({ id }) => id === 'penalty')!, '0')
  sheet.deleteRow([first])
  expect([penalties(), sheet.getFocusedCell()?.row]).toEqual([[300], second])
})

test('what is set back is no change, and the list shows what is stored', async () => {
  const { sheet, enter, queue, services, view } = await openSheet()
  const row = sheet.getRowById(2)!
  enter(row, 'penalty', 300)
  expect(queue.getTxnQueue()).toHaveLength(1)
  expect(services.vyxRowset.arr(view.name)![1]).toMatchObject(values(200))
  enter(row, 'penalty', 200)
  expect(queue.isEmpty()).toBe(true)
})

const penalty = (amount: number) => ({ attributes: { customFields: { penalty: amount } } })

test('what is set back after a lost answer is sent, for the first try may be stored', async () => {
  const { server, sheet, enter, posted, queue } = await openSheet()
  const [row, other] = [sheet.getRowById(2)!, sheet.getRowById(1)!]
  enter(row, 'penalty', 250)
  enter(other, 'penalty', 150)
  server.refuses = () => {
    // This one is set back while it is on its way.
    enter(other, 'penalty', 100)
    throw new RequestError('No network connection')
  }
  await expect(sheet.saveRows()).rejects.toThrow('No network connection')
  enter(row, 'penalty', 200)
  server.refuses = () => undefined
  await sheet.saveRows()
  expect(posted()[1]).toMatchObject([
    { id: 2, userInput: { ...penalty(200), before: { ...penalty(200), unanswered: [penalty(250)] } } },
    { id: 1, userInput: { ...penalty(100), before: { ...penalty(100), unanswered: [penalty(150)] } } },
  ])
  expect(queue.isEmpty()).toBe(true)
  enter(row, 'penalty', 201)
  enter(row, 'penalty', 200)
  expect(queue.isEmpty()).toBe(true)
})

test('an edited row that a colleague has deleted leaves the sheet when it is deleted here, too', async () => {
  const { server, sheet, enter, posted, queue, view } = await openSheet()
  const row = sheet.getRowById(2)!
  enter(row, 'penalty', 250)
  server.stored = server.stored.filter(({ id }) => id !== 2)
  server.refuses = ({ txnId }) => (txnId === 'edit' ? 'This record does not exist.' : undefined)
  view.apply()
  await vi.waitFor(() => expect(sheet.rows[0]).toBe(row))
  await sheet.saveRows()
  sheet.deleteRow([row])
  await sheet.saveRows()
  expect(posted()[1]).toMatchObject([{ txnId: 'delete', id: 2 }])
  expect(queue.isEmpty()).toBe(true)
  expect(sheet.rows.map(({ id }) => id)).toEqual([3, 1])
})

test('refused changes stay with their reason until they are corrected or taken back', async () => {
  const { server, sheet, enter, posted, queue } = await openSheet()
  server.refuses = ({ txnId, userInput }) =>
    txnId === 'delete'
      ? 'Keep it.'
      : (vyxUtility.getObjectValueByKey<number>(userInput, 'attributes.customFields.penalty') ?? 0) > 900
        ? 'Too much.'
        : undefined
  const [third, second, first] = [3, 2, 1].map((id) => sheet.getRowById(id)!)
  enter(third!, 'penalty', 901)
  enter(second!, 'penalty', 902)
  sheet.deleteRow([first!])
  expect((await sheet.saveRows()).refused).toHaveLength(3)
  expect([third, second, first].map((row) => row!.state)).toMatchObject([
    { refused: 'Too much.' },
    { refused: 'Too much.' },
    { refused: 'Keep it.', deleted: false },
  ])
  enter(third!, 'penalty', 300)
  enter(second!, 'penalty', 250)
  expect([third!.state.refused, second!.state.refused]).toEqual([undefined, undefined])
  await sheet.saveRows()
  expect(posted()[1]).toMatchObject([{ id: 2, txnId: 'edit' }])
  expect(queue.isEmpty()).toBe(true)
})

test('a new row waits for a name that somebody has, and a deleted one stays away when its name comes', async () => {
  const { sheet, enter, posted, queue } = await openSheet()
  const column = sheet.columns.find(({ id }) => id === 'employeeId')!
  const row = sheet.insertRow()!
  sheet.acceptLater(row, column, 'xyz', Promise.resolve(undefined))
  enter(sheet.getRowById(2)!, 'penalty', 250)
  expect((await sheet.saveRows()).refused).toHaveLength(1)
  enter(row, 'penalty', 5)
  await sheet.saveRows()
  expect(posted().map((batch) => batch.map(({ id }) => id))).toEqual([[2]])
  expect(row.state.refused).toContain('"xyz"')
  enter(row, 'employeeId', [{ id: 7 }])
  await sheet.saveRows()
  expect(posted()[1]).toMatchObject([{ txnId: 'create' }])

  const gone = sheet.insertRow()!
  sheet.acceptLater(gone, column, 'rav', Promise.resolve([{ id: 7 }]))
  sheet.deleteRow([gone])
  await sheet.whenFound()
  expect(queue.isEmpty()).toBe(true)
})

test('what a colleague has entered meanwhile is told once, and whoever saves again keeps his own', async () => {
  const { server, sheet, enter, posted } = await openSheet()
  enter(sheet.getRowById(2)!, 'penalty', 250)
  server.refuses = ({ userInput }) => (userInput.before ? 'Somebody else has entered 99.' : undefined)
  await sheet.saveRows()
  await sheet.saveRows()
  const sent = posted().map(([{ userInput }]: any) => [valuesOf<any>(userInput).penalty, valuesOf<any>(userInput.before).penalty])
  expect(sent).toEqual([
    [250, 200],
    [250, undefined],
  ])
})

test('what is entered during a save is still to be saved, and a change from elsewhere leaves edits alone', async () => {
  const { server, sheet, enter, posted, services, view } = await openSheet()
  const row = sheet.insertRow()!
  enter(row, 'penalty', 5)
  const other = sheet.getRowById(2)!
  enter(other, 'penalty', 201)
  server.refuses = () => {
    server.refuses = () => undefined
    enter(row, 'penalty', 6)
    enter(other, 'penalty', 200)
    return undefined
  }
  await sheet.saveRows()
  await sheet.saveRows()
  expect(posted()[1]).toMatchObject([
    { txnId: 'edit', id: 11, userInput: { attributes: { customFields: { penalty: 6 } } } },
    { txnId: 'edit', id: 2, userInput: { attributes: { customFields: { penalty: 200 } } } },
  ])
  enter(other, 'penalty', 222)
  await services.vyxRowset.updateRowset(view.name, 'upsert', { id: 2, ...values(200, { otherDeductions: 7 }) })
  expect(other.record).toMatchObject(values(222, { otherDeductions: 7 }))
  await services.vyxRowset.updateRowset(view.name, 'upsert', { id: 2, ...values(250) })
  expect(other.before('attributes.customFields.penalty')).toBe(200)
})

test('what is not saved stays on the sheet when another question brings other rows, and goes when it is dropped', async () => {
  const { server, sheet, enter, view, penalties, services } = await openSheet()
  enter(sheet.getRowById(2)!, 'penalty', 201)
  sheet.deleteRow([sheet.getRowById(1)!])
  sheet.insertRow()
  server.stored = server.stored.filter(({ id }) => id === 3)
  view.values.name = 'x'
  view.apply()
  await vi.waitFor(() => expect(penalties()).toEqual([0, 201, 300]))
  vi.spyOn(services.dialogs, 'showChoice').mockResolvedValue(false)
  expect(await sheet.mayLeave()).toBe(true)
  expect(penalties()).toEqual([200, 300])
})

test('cells open for those who may edit, as the rule of the field allows on this record', async () => {
  const rule = { [`${fieldsAt}.otherDeductions.readonlyExpr`]: 'penalty > 500' }
  const { sheet, enter } = await openSheet({ settings: rule, filterParams: values(null, { employeeId: [{ id: 7 }] }) })
  const row = sheet.getRowById(1)!
  const canEdit = (id: string) => sheet.canEdit(row, sheet.columns.find((column) => column.id === id)!)
  expect(['otherDeductions', 'penalty', 'id', 'createdBy', 'employeeId'].map(canEdit)).toEqual([true, true, false, false, false])
  enter(row, 'penalty', 600)
  expect(canEdit('otherDeductions')).toBe(false)

  const reader = await openSheet({ groups: [] })
  expect(reader.sheet.insertRow()).toBeUndefined()
  expect(reader.sheet.canEdit(reader.sheet.getRowById(1)!, reader.sheet.columns.at(-1)!)).toBe(false)
})

test('a new row begins with what the list is narrowed to, as far as that can be its value', async () => {
  const employeeId = [{ id: 7, name: 'Ravi' }]
  const { sheet } = await openSheet({ filterParams: { ...values(250, { employeeId }), txnDate: { min: '2026-08-01' } } })
  const { record } = sheet.insertRow()!
  expect(record).toMatchObject({ ...values(250, { employeeId }), txnDate: expect.stringMatching(/^\d{4}-/) })
})

test('the total reads all rows by the name of the sheet and follows unsaved edits', async () => {
  const aggExpr = 'reduce(deductionsList, [sum, row], sum + row.attributes.customFields.penalty, 0)'
  const { sheet, enter } = await openSheet({ settings: { [`${fieldsAt}.penalty.aggExpr`]: aggExpr } })
  const total = () => sheet.totals.textOf(sheet.columns.find(({ id }) => id === 'penalty')!)
  await vi.waitFor(() => expect(total()).toBe('600.00'))
  enter(sheet.getRowById(1)!, 'penalty', 150)
  await vi.waitFor(() => expect(total()).toBe('650.00'))
})

test('marks are still there at the next visit', async () => {
  const { sheet, view } = await openSheet()
  sheet.markRow(sheet.getRowById(2)!)
  sheet.close()
  view.close()
  const next = createListView(
    sheet.folder,
    { filterParams: { template: 'vgrid' } },
    () => {},
    () => true,
  )
  const again = createFolderGrid({ folder: sheet.folder, view: next, customization: {} })
  expect(again.rows.filter(again.isMarked).map(({ id }) => id)).toEqual([2])
})
