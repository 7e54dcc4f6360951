import { RequestError } from 'app/data/http'
import type { Row } from 'app/data/vyx-rowset'
import { createServices } from 'app/services'
import { createLocalStore } from 'app/shell/local-store'
import { answering } from 'app/testing/answering'
import { businessId, newBusinessArgs } from 'core/brxl/testing/new-business'
import { expect, test, vi } from 'vitest'
import { getRowsetCacheFileName } from './list-files'
import { deleteRowsetCache, updateRowsetCache, useRowsetCache } from './rowset-cache'

const { env } = newBusinessArgs()
const ravi = { employeeId: 12, businessId }
const tenThousand = Array.from({ length: 10_000 }, (_, index) => ({ id: 10_000 - index, name: `Contact ${10_000 - index}`, type: 'team' }))

/** A phone with these files on it, and a server whose members a test may change. */
function takePhone(files = new Map<string, string>(), person = ravi) {
  const server = {
    contacts: tenThousand.slice(-3) as Row[],
    version: 1,
    labels: { [businessId]: 'Visits', 99: 'Shifts' },
    failure: undefined as RequestError | undefined,
    mayList: true,
  }
  const one = (row: Row) => ({ result: [row], rowCount: 1 })
  const answer = (reply: (body: any) => unknown) => (body: unknown) => {
    if (server.failure) throw server.failure
    return reply(body)
  }
  const http = answering({
    '/shells/list': answer(() => one({ id: 5, env: { ...env, businessId, settingsVersion: server.version } })),
    '/shells/business-env-list': answer(({ filters: { ownerBusinessId: id = businessId } }) => {
      const folder = Object.entries(server.labels).map(([owner, label]) => [
        owner,
        { visits: { id: 'visits', label, templateId: 'tracking' } },
      ])
      return one({ id, settingsVersion: server.version, bsettings: { folders: { folder: Object.fromEntries(folder) } } })
    }),
    '/shells/partner-env-list': answer(() => one({ id: 7, groups: ['customers'] })),
    '/txn/list': answer(({ controlParams: { offset, limit } }) => {
      if (!server.mayList) throw new RequestError('You may not see these records.', 403)
      return { result: server.contacts.slice(offset, offset + limit), rowCount: server.contacts.length }
    }),
    '/control/dbq': {},
  })
  const storage = {
    names: async (beginning: string) => [...files.keys()].filter((name) => name.startsWith(beginning)),
    read: async (name: string) => (files.has(name) ? new Blob([files.get(name)!]) : undefined),
    readText: async (name: string) => files.get(name),
    write: async (name: string, content: string | Blob) => void files.set(name, String(content)),
    remove: async (name: string) => void files.delete(name),
  }
  const { device } = createServices()
  const services = createServices({ http, localStore: createLocalStore(), device: { ...device, storage } })
  services.session.createSession(person)
  services.vyxRowset.keepIn(useRowsetCache(services))
  const contacts = (filters: Row = {}, list = 'addressbookList_team') => {
    const params = { name: list, url: '/txn/list', doctypeId: 'addressbook', uniqueKey: 'id', insertPos: 'start' as const, cache: true }
    return services.vyxRowset.load(params, { ...filters, type: 'team', doctypeId: 'addressbook' })
  }
  const shown = (list = 'addressbookList_team') => services.vyxRowset.arr(list)!.map((row) => row!.name)
  const asked = () => http.asked.splice(0).map(({ route }) => route)
  const written = (...names: string[]) => vi.waitFor(() => expect([...files.keys()].sort()).toEqual(names))
  return { ...services, http, services, server, files, contacts, shown, asked, written }
}

const contactFiles = ['rowset-addressbookList_accounts.json', 'rowset-addressbookList_team.json']
const shellFiles = ['rowset-businesses.json', 'rowset-employees.json']

test.each([
  ['employees', 'shellsList', 'rowset-employees.json'],
  ['addressbook', 'addressbookList_team', 'rowset-addressbookList_team.json'],
  ['addressbook', 'addressbookList_team__2', 'rowset-addressbookList_team.json'],
  ['addressbook__12', 'addressbook__12List_accounts', 'rowset-addressbook__12List_accounts.json'],
  ['addressbook', 'addressbookList_other', 'rowset-addressbook.json'],
  [undefined, 'fooList', 'rowset-fooList.json'],
])('the file of %s, %s is %s', (doctypeId, name, file) => {
  expect(getRowsetCacheFileName(doctypeId, name)).toBe(file)
})

test('a start takes what lies on the phone, and only a newer version of the settings is fetched', async () => {
  const first = takePhone()
  await first.vyxShell.loadEnvironment()
  await updateRowsetCache(first.services)
  await first.written(...shellFiles)
  // On a slow machine the businesses are written once before the one that shares its folders is among them.
  await expect.poll(() => first.files.get('rowset-businesses.json')).toContain('partnerEnv')

  const phone = takePhone(first.files)
  phone.server.failure = new RequestError('No network connection')
  await phone.vyxShell.loadEnvironment()
  await phone.vyxShell.loadBusiness(99)
  expect(phone.vyxShell.getPartnerEnv(99)?.groups).toEqual(['customers'])
  const label = (id: number) => phone.vyxShell.getFolderById('visits', id)?.label
  expect([label(businessId), label(99)]).toEqual(['Visits', 'Shifts'])
  expect(phone.asked()).toEqual([])
  await expect(updateRowsetCache(phone.services)).rejects.toThrow('No network connection')

  phone.server.failure = undefined
  phone.asked()
  await updateRowsetCache(phone.services)
  expect(phone.asked()).toEqual(['/shells/list'])
  Object.assign(phone.server, { version: 2, labels: { [businessId]: 'Tours', 99: 'Nights' } })
  await updateRowsetCache(phone.services)
  expect([label(businessId), label(99)]).toEqual(['Tours', 'Nights'])
})

test('all contacts are kept, and a search among them changes what is shown alone', async () => {
  const phone = takePhone()
  phone.server.contacts = tenThousand.slice(-2500)
  await phone.contacts({ name: 'Contact 2500' })
  await phone.written(...contactFiles)
  phone.asked()
  await phone.contacts({ name: 'contact 249' })
  expect(phone.shown()).toHaveLength(11)
  await phone.vyxRowset.updateRowset('addressbookList_team', 'upsert', [{ id: 2499, name: 'Asha', type: 'team' }])
  await phone.vyxRowset.updateRowset('addressbookList_team', 'create', [{ id: 3000, name: 'Mira', groups: ['guards'], type: 'team' }])
  await phone.vyxRowset.updateRowset('addressbookList_team', 'delete', '1,2')
  await phone.contacts({ groups: ['guards'] })
  expect(phone.shown()).toEqual(['Mira'])
  await phone.contacts()
  expect(phone.shown()).toHaveLength(2499)
  expect(phone.shown().slice(0, 3)).toEqual(['Mira', 'Contact 2500', 'Asha'])
  expect(phone.asked().filter((route) => route === '/txn/list')).toEqual([])
  await vi.waitFor(() => expect(phone.files.get('rowset-addressbookList_team.json')).toContain('Mira'))

  const again = takePhone(phone.files)
  const heard: string[] = []
  again.events.on('vyxRowsetRefreshed', ({ name }) => heard.push(name))
  again.server.contacts = tenThousand.slice(-2)
  await again.vyxShell.loadEnvironment()
  await again.contacts({ name: 'Mira' }, 'addressbookList_team__2')
  await again.contacts()
  expect(again.shown()).toHaveLength(2499)
  await updateRowsetCache(again.services)
  expect(again.shown()).toEqual(['Contact 2', 'Contact 1'])
  expect(again.shown('addressbookList_team__2')).toEqual([])
  expect(heard).toEqual(['shellsList', 'addressbookList_team__2', 'addressbookList_team'])
  again.server.mayList = false
  await updateRowsetCache(again.services)
  await again.written(...shellFiles)
})

test('more contacts than a phone keeps are asked for', async () => {
  const phone = takePhone()
  phone.server.contacts = tenThousand
  for (const filters of [{}, { name: 'Contact 1' }, {}]) await phone.contacts(filters)
  const ofTeam = phone.http.asked.filter(({ body }) => body.filters.type === 'team')
  expect(ofTeam).toHaveLength(3)
  expect(phone.files.size).toBe(0)
})

test('a browser keeps no list', async () => {
  const http = answering({ '/shells/list': { result: [{ id: 5 }], rowCount: 1 } })
  const { vyxRowset } = createServices({ http })
  const params = { name: 'shellsList', url: '/shells/list', uniqueKey: 'id', insertPos: 'start', cache: true } as const
  for (let time = 0; time < 2; time++) await vyxRowset.load(params)
  expect(http.asked).toHaveLength(2)
})

test('lists belong to their owner, and go when he signs out', async () => {
  const phone = takePhone()
  await phone.contacts()
  await phone.written(...contactFiles)
  const other = takePhone(phone.files, { ...ravi, employeeId: 13 })
  other.server.contacts = [{ id: 1, name: 'Of Asha', type: 'team' }]
  await other.contacts()
  expect(other.shown()).toEqual(['Of Asha'])
  await other.vyxRowset.updateRowset('addressbookList_team', 'create', [{ id: 2, name: 'Late', type: 'team' }])
  await deleteRowsetCache(other.services)
  await new Promise((resolve) => setTimeout(resolve, 400))
  expect(other.files.size).toBe(0)
})

test.each(['{"owner":', '[]', 'null', '{"owner":"12@1","data":{"result":5}}'])(
  'a damaged file means that the server is asked: %s',
  async (text) => {
    const phone = takePhone(new Map([['rowset-addressbookList_team.json', text]]))
    await phone.contacts()
    expect(phone.shown()).toHaveLength(3)
  },
)
