import { Readable } from 'node:stream'
import { disableAccounts } from 'server/accounts/account-changes'
import { findSession } from 'server/accounts/sessions'
import { keepUpload } from 'server/media'
import { joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { openTestServer, type TestClient, type TestServer } from './testing'

/** Stands in everything that the firm has. */
const secret = 'Sundari'

/** What one firm has, or numbers that nothing has. */
interface Things {
  firm: number
  person: number
  contact: number
  contract: number
  file: number
}

/** Addresses for people who are not signed in. All others want a session. */
const open = [
  ...['/health', '/config.json', '/js/fileCache.json', '/.well-known/assetlinks.json', '/.well-known/apple-app-site-association', '*'],
  ...['/dologin', '/internal-dologin', '/logout', '/auth/verifySession', '/registerDevice', '/client-errors'],
  ...['/acceptBusinessProfile', '/acceptMedium', '/verifyMobile', '/acceptAdminContact', '/setPassword'],
  '/common/getMinSupportedAppVersion',
]

const days = { start: '2026-08-01', end: '2026-08-31' }
const month = { month: '08', year: '2026' }
const contracts = ({ firm }: Things) => ({ doctypeId: 'contracts', targetBusinessId: firm })
const chart = { range: '1M', _start: days.start, _end: days.end }
const settings = ({ firm }: Things) => ({ txnId: 'edit', userInput: { edits: { [`folders.folder.${firm}.contracts.enabled`]: false } } })
const list = (things: Things) => ({ filters: { ...contracts(things), id: things.contract } })
const change = (things: Things) => ({ ...contracts(things), txnId: 'edit', id: things.contract, userInput: { name: 'Changed' } })
const travels = ({ person }: Things) => ({
  ...{ report: { enum1: 'employees', aggBy: { route: 'visits' } }, chart: { ...chart, employees: { id: [person] } }, control: {} },
})
const nothing = () => ({})

/** Every other address, asked for what belongs to a firm. What stands in the address itself is named like there. */
const asked: Record<string, (things: Things) => object> = {
  '/shells/list': nothing,
  '/shells/business-env-list': ({ firm }) => ({ filters: { ownerBusinessId: firm } }),
  '/shells/partner-env-list': ({ firm }) => ({ filters: { ownerBusinessId: firm } }),
  '/txn/list': list,
  '/tracking/list': list,
  '/media/list': list,
  '/devices/list': list,
  '/control/dbq': nothing,
  '/txn/apply': change,
  '/devices/applyTransaction': change,
  '/txn/named-by': (things) => ({ ...contracts(things), id: things.contract }),
  '/media/upload': nothing,
  '/media/:id': ({ file }) => ({ id: file }),
  '/media/thumbnail/:id': ({ file }) => ({ id: file }),
  '/media/logo/:business': ({ firm }) => ({ business: firm }),
  '/location/saveLocations': nothing,
  '/location/getLatestGPSPoints': ({ person }) => ({ employeeIds: [person] }),
  '/location/getLatestGPSPointsByLocation': ({ person }) => ({ locations: [{ uid: String(person) }] }),
  '/location/getClientLocations': nothing,
  '/addressbook/getLocations': nothing,
  '/location/reports': ({ person }) => ({ ...days, employeeIds: [person] }),
  '/location/distance-visit-report': ({ person }) => ({ date: days.start, teamIds: [person] }),
  '/location/getGeoBoundingBox': () => ({ point: { longitude: 77, latitude: 12 } }),
  '/nominatim/search': nothing,
  '/tracking/getDownloadUrl': (things) => ({ doctypeId: `contracts__${things.firm}`, id: things.contract }),
  '/tracking/sendEmail': ({ file }) => ({ userInputValues: { emailTo: 'a@b.example', link: `/files/${file}/a.pdf` } }),
  '/exports/getExcelRegister': () => ({ params: { userInputValues: month } }),
  '/downloadTemplate/getFolderTemplate': ({ firm }) => ({ params: { doctypeId: `contracts__${firm}` } }),
  '/upload/uploadData/:folder': ({ firm }) => ({ folder: `contracts__${firm}` }),
  '/upload/getUploadResult': ({ firm }) => ({ reqId: `${firm}exl` }),
  '/scheduling/basis': ({ firm }) => ({ doctypeId: 'allocation', targetBusinessId: firm }),
  '/scheduling/schedule': ({ firm, contract }) => ({ doctypeId: 'contracts', targetBusinessId: firm, id: contract, ...month }),
  '/reports/view': ({ firm }) => ({ config: { reportType: 'list', dataSource: `contracts__${firm}` } }),
  '/reports/lastPeriod': ({ firm }) => ({ config: { reportType: 'list', dataSource: `contracts__${firm}`, period: month } }),
  '/reports/export': ({ firm }) => ({ config: { reportType: 'list', dataSource: `contracts__${firm}` }, exportParams: {} }),
  '/reports/getGstr1Report': () => month,
  '/reports/getInventoryStockRegister': () => days,
  '/reports/svr-visit': ({ person }) => ({ date: days.start, teamIds: [person] }),
  '/tracking/getExportUrl': (things) => ({ filters: { ...contracts(things), template: 'grid' }, exportType: 'csv' }),
  '/reports/docs': (things) => ({ report: {}, chart, control: contracts(things) }),
  '/reports/gps': travels,
  '/reports/addressbook': travels,
  '/updateAppRegistration': () => ({ deviceId: 'phone' }),
  '/common/getProgressMessage': ({ firm }) => ({ reqId: `${firm}exl` }),
  '/common/deleteProgressMessage': ({ firm }) => ({ reqId: `${firm}exl` }),
  '/common/mobile-countries-list': nothing,
  '/common/countries-list': nothing,
  '/common/currencies-list': nothing,
  '/settings/save-propertysheet-data': nothing,
  '/settings/applyTransaction': settings,
  '/folders/applyTransaction': settings,
  '/settings/numbers': nothing,
  '/folders/list': nothing,
  '/users/applyTransaction': ({ person }) => ({ txnId: 'disable', id: person }),
  '/businesses/applyTransaction': ({ firm }) => ({ txnId: 'delete', id: firm }),
  '/notifications/applyTransaction': ({ contact }) => ({ txnId: 'delete', id: contact }),
  '/notifications/list': ({ contact }) => ({ filters: { id: contact } }),
}

/** The address and the method of each route. One that begins like another stands below that. */
function routesOf({ server }: TestServer): Map<string, 'GET' | 'POST'> {
  const parents: string[] = []
  const lines = server.printRoutes({ commonPrefix: false }).split('\n')
  const routes = lines.flatMap((line): [string, 'GET' | 'POST'][] => {
    const [, indent, path, methods] = /^(.*?)[├└]── (\S+)(?: \((.*)\))?$/.exec(line) ?? []
    if (path === undefined) return []
    const depth = indent.length / 4
    parents[depth] = (parents[depth - 1] ?? '') + path
    return methods ? [[parents[depth], methods.includes('POST') ? 'POST' : 'GET']] : []
  })
  return new Map(routes)
}

describe('every way into the server', () => {
  let test: TestServer
  let routes: ReturnType<typeof routesOf>
  let owner: Awaited<ReturnType<TestServer['signUp']>>
  let things: Things
  const missing: Things = { firm: 987_651, person: 987_652, contact: 987_653, contract: 987_654, file: 987_655 }

  beforeAll(async () => {
    test = await openTestServer()
    routes = routesOf(test)
    owner = await test.signUp('owner', { mobile: '9845011111' })
    const firm = owner.businessId
    const { employeeId: person } = await joinAs(test, firm, secret, ['guards'])
    const [contract] = await store(test, firm, 'contracts', [{ name: secret, createdBy: owner.employeeId }])
    const [{ id: contact }] = await owner.list('addressbook', { type: 'team' })
    const session = (await findSession(test.system, owner.session))!
    const file = await keepUpload(test.system, session, {
      name: `${secret}.txt`,
      type: 'text/plain',
      content: Readable.from([Buffer.from(secret)]),
    })
    things = { firm, person, contact, contract, file }
  })
  afterAll(() => test?.close())

  async function ask({ session = '' }: TestClient, path: string, named: Things) {
    const method = routes.get(path)!
    const payload = asked[path](named) as Record<string, string>
    const url = path.replace(/:(\w+)/g, (_, name) => payload[name])
    const { statusCode, body } = await test.server.inject({
      ...{ method, url, headers: { 'x-odbsessid': session } },
      ...(method === 'POST' && { payload }),
    })
    const numbers = new RegExp(`\\b(${[things, missing].flatMap((each) => Object.values(each)).join('|')})\\b`, 'g')
    return `${path} ${statusCode} ${body.replace(/"now":\d+/, '').replace(numbers, 'x')}`
  }

  const answers = async (client: TestClient, named = things) => {
    const all: string[] = []
    for (const path of Object.keys(asked)) all.push(await ask(client, path, named))
    return all
  }

  const tables = {
    'applications.docs': 'owner_business_id',
    'applications.settings': 'owner_business_id',
    'directory.users': 'business_id',
  }

  /** What the firm has. */
  async function stored() {
    const rows = Object.entries(tables).map(([table, owner]) =>
      test.system.db.rows(`select * from ${table} as each_row where ${owner} = $1 order by each_row::text`, [things.firm]),
    )
    return [...(await Promise.all(rows)), await test.system.db.rows('select * from directory.businesses where id = $1', [things.firm])]
  }

  it('is known here', () => {
    expect([...routes.keys()].sort()).toEqual([...open, ...Object.keys(asked)].sort())
  })

  it('is closed to nobody in particular, and to those whose login was closed', async () => {
    const closed = await joinAs(test, things.firm, 'closed', ['admin'])
    await test.system.db.transaction((db) => disableAccounts(db, things.firm, [closed.employeeId]))
    const refusals = Object.keys(asked).map((path) => `${path} 401 {"message":"Your session has ended. Please sign in again."}`)
    expect([await answers(test.client()), await answers(closed)]).toEqual([refusals, refusals])
  })

  it('shows and changes nothing for whoever was an administrator a moment ago', async () => {
    const guard = await joinAs(test, things.firm, 'guard', ['admin'])
    expect(await ask(guard, '/txn/list', things)).toContain(secret)
    await owner.apply('employees', 'edit', guard.employeeId, { groups: ['guards'] })
    const before = await stored()
    expect((await answers(guard)).filter((answer) => answer.includes(secret))).toEqual([])
    expect(await stored()).toEqual(before)
  })

  it('tells other firms and former partners nothing, not even what exists', async () => {
    const [stranger, partner] = [await test.signUp('stranger'), await test.signUp('partner')]
    const sharedGroups = ['customers']
    const edits = {
      [`folders.folder.${things.firm}.contracts.txn`]: { list: { sharedGroups }, view: { sharedGroups }, edit: { sharedGroups } },
    }
    await owner.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits } })
    const [{ id }] = await owner.apply('partners', 'create', null, { name: 'Partner', bxhandle: 'partner', groups: sharedGroups })
    expect(await ask(partner, '/txn/list', things)).toContain(secret)
    await owner.apply('partners', 'delete', id)
    const before = await stored()
    for (const client of [stranger, partner]) expect(await answers(client)).toEqual(await answers(client, missing))
    expect(await stored()).toEqual(before)
  })
})
