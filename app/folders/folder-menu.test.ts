import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import { settingsOf, startApp } from 'app/testing/start-app'
import { expect, test, vi } from 'vitest'
import { folderMenu, selectionMenu, transactionsForAll } from './folder-menu'
import { createSelection } from './selection'

vi.mock('app/shell/pages', async (original) => ({
  ...(await original<typeof import('app/shell/pages')>()),
  hasPage: (path: string) => path !== 'partials/backoffice-generate-invoice.html',
}))

const view = (title: string) => ({ title, doctypeId: 'leaves' })
const names = (entries: { name: string }[]) => entries.map(({ name }) => name)

test.each([
  [
    ['A', 'B', 'C'],
    ['New Leaves', 'Filter', 'A', 'B', 'C'],
  ],
  [
    ['A', 'B', 'C', 'D', 'E'],
    ['New Leaves', 'Filter', 'A', 'B', 'C', 'more...'],
  ],
])('with the saved views %j the menu shows %j', async (titles, expected) => {
  const { services } = await startApp({ settings: Object.fromEntries(titles.map((title) => [settingsOf('filter', title), view(title)])) })
  const menu = folderMenu(folderService(services, folderRef('leaves')))
  expect(names(menu).slice(0, expected.length)).toEqual(expected)
  expect(menu.every(({ params }) => params.doctypeId === 'leaves' && params.label)).toBe(true)
})

test('an entry whose page does not exist is not offered', async () => {
  const { services } = await startApp()
  const offered = names(folderMenu(folderService(services, folderRef('invoices'))))
  expect(offered).toContain('Filter')
  expect(offered).not.toContain('Generate Invoice')
})

test('charts of contacts are offered to whom the server shows where people went', async () => {
  const offeredTo = async (...groups: string[]) => {
    const { services } = await startApp({ groups })
    return names(folderMenu(folderService(services, folderRef('addressbook'))))
  }
  expect(await offeredTo('sales-manager')).toContain('Reports')
  expect(await offeredTo('guards', 'team')).not.toContain('Reports')
})

test('selected records are offered only what can be done with all of them', async () => {
  const { services } = await startApp()
  const steps = (doctypeId: string) => {
    const folder = folderService(services, folderRef(doctypeId))
    return names(selectionMenu(folder, folder.permittedTxns({ id: 1, attributes: { customFields: {} } })))
  }
  expect(steps('esiPolicyMap')).toEqual(['Edit', 'Delete'])
  expect(steps('contracts')).toEqual(['Print', 'Edit', 'Delete'])
  expect(steps('payslips')).not.toContain('Generate Payroll')
})

test('what all records permit, as the last one defines it', () => {
  const txns = (...ids: string[]) => ids.map((id) => ({ id, label: `${id} ${ids.length}` }))
  expect(transactionsForAll([txns('edit', 'delete', 'approve'), txns('edit', 'delete')])).toEqual(txns('edit', 'delete'))
  expect(transactionsForAll([txns('edit'), txns('approve')])).toEqual([])
  expect(transactionsForAll([])).toEqual([])
})

test('the steps follow each change of the selection and of its records', async () => {
  const { services } = await startApp()
  const folder = folderService(services, folderRef('leaves'))
  const leave = (id: number, status: string) => ({ id, attributes: { customFields: { leaveStatus: { id: status } } } })
  const [one, two] = [leave(1, 'created'), leave(2, 'approved')]
  const selection = createSelection(folder)
  const steps = () => names(selectionMenu(folder, selection.permittedTxns))
  expect(steps()).toEqual([])
  selection.toggleSeveral()
  selection.toggleRow(one)
  expect(steps()).toEqual(['Print', 'Edit', 'Approve', 'Reject', 'Delete'])
  selection.toggleRow(two)
  expect(steps()).toEqual(['Print', 'Edit', 'Delete'])
  selection.toggleRow(two)
  expect(steps()).toEqual(['Print', 'Edit', 'Approve', 'Reject', 'Delete'])
  selection.end()

  selection.toggleAll([one, two])
  expect([selection.mode, selection.ids]).toEqual(['all', [1, 2]])
  selection.toggleRow(one)
  expect([selection.mode, selection.ids]).toEqual(['several', [2]])
})

test('the rights of a selected record are asked for once, and again when it has changed', async () => {
  const row = { id: 1, attributes: { customFields: { leaveStatus: { id: 'created' } } } }
  const { services } = await startApp({ answers: { '/txn/list': { result: [row], rowCount: 1 } } })
  const folder = folderService(services, folderRef('leaves'))
  folder.rowset()
  await expect.poll(() => services.vyxRowset.arr('leavesList')?.length).toBe(1)
  let asked = 0
  const counting: typeof folder.permittedTxns = (record) => {
    asked++
    return folder.permittedTxns(record)
  }
  const selection = createSelection({ ...folder, permittedTxns: counting })
  selection.toggleRow(services.vyxRowset.arr('leavesList')![0]!)
  selection.toggleRow({ id: 2 })
  void selection.permittedTxns
  void selection.permittedTxns
  expect(asked).toBe(2)
  const approved = { id: 1, attributes: { customFields: { leaveStatus: { id: 'approved' } } } }
  await services.vyxRowset.updateRowset('leavesList', 'upsert', [approved])
  selection.toggleRow({ id: 2 })
  expect(selection.permittedTxns.map(({ id }) => id)).not.toContain('approve')
  expect(asked).toBe(3)
})
