import { settled, startApp } from 'app/testing/start-app'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { expect, test } from 'vitest'
import { folderRef } from './folder-ref'
import { folderService } from './folder-service'

const leave = (id: number, name = `Leave ${id}`) => ({ id, name, type: 'leaves' })

test('an answer reaches the lists of the folder that was asked, and each of its copies', async () => {
  const answers = {
    '/txn/list': ({ filters }: { filters: { doctypeId: string } }) =>
      filters.doctypeId === 'leaves' ? { result: [leave(2), leave(1)], rowCount: 2 } : { result: [leave(1, 'Not a leave')], rowCount: 1 },
    '/txn/apply': [leave(1, 'Changed')],
  }
  const { services, asked } = await startApp({ answers })
  const leaves = folderService(services, folderRef('leaves'))
  const others = folderService(services, folderRef('holidays'))
  const names = [leaves.takeListName(), leaves.takeListName()]
  for (const name of names) leaves.rowset({}, name)
  others.rowset()
  await settled()
  await leaves.applyTransaction({ txnId: 'approve', id: 1, userInput: { id: 1 } })
  expect(names).toEqual(['leavesList', 'leavesList__2'])
  for (const name of names) expect(services.vyxRowset.arr(name)!.map((row) => row!.name)).toEqual(['Leave 2', 'Changed'])
  expect(services.vyxRowset.arr('holidaysList')![0]!.name).toBe('Not a leave')
  expect(asked.at(-1)!.body).toEqual({ txnId: 'approve', id: 1, userInput: { id: 1 }, doctypeId: 'leaves' })
  leaves.giveListName('leavesList')
  expect(leaves.takeListName()).toBe('leavesList')
})

test('list requests carry conditions only: ids in place of records, and nothing empty', async () => {
  const { services, asked } = await startApp()
  const values = {
    ...{
      name: '',
      txnDate: null,
      template: 'list',
      previewTemplate: '<b>{{ row.name }}</b>',
      gridCols: [{ id: 'a' }],
      orderBy: { value: 'name' },
    },
    attributes: {
      customFields: { employeeId: [{ id: 7, name: 'Ravi' }], leaveStatus: { id: 'created', label: 'Created' }, leaveType: [] },
    },
  }
  folderService(services, folderRef('leaves')).rowset(values)
  await settled()
  const customFields = { employeeId: [7], leaveStatus: 'created' }
  expect(asked[0]!.body.filters).toEqual({ doctypeId: 'leaves', orderBy: 'name', attributes: { customFields } })
  expect(valuesOf(values).employeeId).toEqual([{ id: 7, name: 'Ravi' }])
})

test('the own folder is the own folder, whether its business is named or not', async () => {
  const { services } = await startApp()
  const { businessId } = services.vyxShell.getEnv()
  const named = folderService(services, folderRef('leaves', businessId))
  expect(named).toBe(folderService(services, folderRef('leaves')))
  expect([named.ref.shared, named.rowsetParams().name]).toEqual([false, 'leavesList'])
})

test('a record that may only be viewed opens to view, and one that may not stays closed', async () => {
  const { services } = await startApp({ groups: ['team'] })
  const opened: unknown[] = []
  services.navigator.push = async (address, options) => void opened.push([address, options!.txnId, options!.label])
  const partners = folderService(services, folderRef('partners'))
  expect(await partners.openRowDetails({ id: 4 }, 'edit')).toBe(true)
  expect(await folderService(services, folderRef('leaves')).openRowDetails({ id: 4 }, 'edit')).toBe(false)
  expect(opened).toEqual([['partials/tracking-details.html', 'view', 'Edit Partners']])
  expect(services.dialogs.notice).toBeTruthy()
})

test('a contact opens with the form of its kind, and everybody with his own record', async () => {
  const { services } = await startApp()
  const { businessId, addressbookId = 8 } = Object.assign(services.vyxShell.getEnv(), { addressbookId: 8 })
  const opened: unknown[] = []
  services.navigator.push = async (address, options) => void opened.push([address, options!.txnId])
  const contacts = folderService(services, folderRef('addressbook'))
  const rows = [
    { id: addressbookId, type: 'team' },
    { id: 9, type: 'team' },
    { id: 10, type: 'accounts', businessId, ownerBusinessId: businessId },
    { id: 11, type: 'accounts', ownerBusinessId: businessId },
  ]
  for (const row of rows) await contacts.openRowDetails(row, 'edit')
  const txns = ['editMyProfile', 'editTeamMember', 'editBusinessProfile', 'editAccount']
  expect(opened).toEqual(txns.map((txnId) => ['partials/addressbook-details.html', txnId]))
})

test('a new team member enters the list of the team, whichever is open', async () => {
  const answers = { '/txn/apply': [{ id: 3, type: 'team', name: 'Mira' }] }
  const { services, asked } = await startApp({ answers })
  const contacts = folderService(services, folderRef('addressbook'))
  for (const type of ['team', 'accounts']) contacts.rowset({ type }, contacts.takeListName(type))
  await settled()
  await contacts.applyTransaction({ txnId: 'createTeamMember', userInput: { name: 'Mira' } })
  const changed = (name: string) => services.vyxRowset.getRows(name, 0)
  expect([changed('addressbookList_team'), changed('addressbookList_accounts')]).toEqual([true, true])
  await new Promise((resolve) => setTimeout(resolve, 150))
  expect(asked.slice(3).map(({ body }) => body.filters.type)).toEqual(['team'])
})

test('look-ups ask the server for their folder, once for all who ask at the same time', async () => {
  const boots = { id: 1, attributes: { customFields: { productCategory: 'Boots' } } }
  const { services, asked } = await startApp({ answers: { '/txn/list': { result: [boots], rowCount: 1 } } })
  const { getElementsByPath, getPath } = services.vyxProductsService.getQueryInterface('productCategory')
  expect(await Promise.all([getElementsByPath!('Boots' as never), getElementsByPath!('Boots' as never)])).toEqual([[boots], [boots]])
  expect(asked.map(({ body }) => body.filters)).toEqual([{ doctypeId: 'products', 'attributes.customFields.productCategory': 'Boots' }])
  expect(await getPath!(boots as never)).toBe('Boots')
  expect(services.vyxProductsService.getQueryInterface('size').getPath).toBeUndefined()
})

test('a message is fetched from the inbox and opens on the page of its sort, and one of an unknown sort stays closed', async () => {
  const { services, asked } = await startApp({ answers: { '/notifications/list': { result: [{ id: 5 }], rowCount: 1 } } })
  const opened: unknown[] = []
  services.navigator.push = async (address) => void opened.push(address)
  const inbox = folderService(services, folderRef('notifications'))
  expect(await inbox.getRow(5)).toMatchObject({ id: 5 })
  expect(asked.at(-1)!.body).toEqual({ filters: { id: 5, doctypeId: 'notifications' } })
  Object.assign(services.vyxShell.getEnv(), { loginName: '9000012345', loginCountryId: 116 })
  const message = { id: 5, mobile: '9000012345', mobileCountryId: 116 }
  expect(await inbox.openRowDetails({ ...message, templateId: 'folderPubSub' }, 'view')).toBe(true)
  expect(await inbox.openRowDetails({ ...message, templateId: 'constructor' }, 'view')).toBe(false)
  expect(opened).toEqual(['partials/notifications-folder-publish-subscribe.html'])
})
