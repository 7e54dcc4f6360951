import type { FolderRow } from 'core/lib/vyx-doctypes'
import { workbookOf } from 'server/documents'
import { openTestServer, type TestClient, type TestServer } from 'server/http/testing'
import { storeFileUses } from 'server/records/file-fields'
import type { FolderPlan } from 'server/records/folder-plan'
import type { RecordRow } from 'server/records/tables'
import { configure, joinAs, store } from 'server/records/testing'
import sharp from 'sharp'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

type Firm = Awaited<ReturnType<TestServer['signUp']>>

const files = (more: object = {}) => ({ type: 'media', label: 'Paper', allowMultiple: true, ...more })
const note = { type: 'text', label: 'Note' }
const picker = (datasource: string) => ({ type: 'docpicker', label: datasource, datasource, allowMultiple: true })
const open = (id: string) => ({ id, system: true, permissions: 'true' })
const txns = (more: object = {}) => ({ ...Object.fromEntries(['create', 'edit', 'list', 'view'].map((id) => [id, open(id)])), ...more })
const step = (actions: string) => ({ take: { id: 'take', label: 'Take', permissions: 'true', actions } })

/** Stands in everything that belongs to the other firm. */
const secret = 'Sundari'
const latitude = 12.34567

async function send({ server }: TestServer, { session = '' }: TestClient, url: string, name: string, content: string | Uint8Array) {
  const form = new FormData()
  form.append('file', new Blob([Buffer.from(content)]), name)
  const request = new Request('http://x', { method: 'POST', body: form })
  const headers = { 'content-type': request.headers.get('content-type')!, 'x-odbsessid': session }
  return server.inject({ method: 'POST', url, headers, payload: Buffer.from(await request.arrayBuffer()) })
}

async function uploaded(test: TestServer, client: TestClient, content: string | Uint8Array = 'x'): Promise<number> {
  return (await send(test, client, '/media/upload', `${secret}.txt`, content)).json()[`${secret}.txt`]
}

async function opens({ server }: TestServer, { session = '' }: TestClient, file: number) {
  return (await server.inject({ url: `/media/${file}`, headers: { 'x-odbsessid': session } })).statusCode === 200
}

describe('what a firm writes into its definitions', () => {
  let test: TestServer
  let victim: Firm
  let thief: Firm
  let guard: TestClient & { employeeId: number }
  let count = 0

  beforeAll(async () => {
    test = await openTestServer()
    victim = await test.signUp('victim')
    thief = await test.signUp('thief')
    guard = await joinAs(test, victim.businessId, secret, ['guards'])
    await configure(test, victim.businessId, { folders: { papers: { customField: { paper: files() }, txn: txns() } } })
    const datasource = {
      media: 'media',
      people: 'employees',
      others: `employees__${victim.businessId}`,
      notices: 'notifications',
      users: 'users',
    }
    await configure(test, thief.businessId, {
      datasource: Object.fromEntries(Object.entries(datasource).map(([id, doctypeId]) => [id, { doctypeId }])),
    })
  })
  afterAll(() => test?.close())

  /** A new folder of the thief. */
  async function folderOf(row: FolderRow): Promise<string> {
    const id = `loot${++count}`
    await configure(test, thief.businessId, { folders: { [id]: { txn: txns(), ...row } } })
    return id
  }

  async function importInto(folder: string) {
    const sheet = await workbookOf([{ name: 'a', rows: [['Note'], ['x']] }], { timezone: '+05:30' })
    return send(test, thief, `/upload/uploadData/${folder}`, 'a.xlsx', sheet)
  }

  const create = (folder: string, values: object = {}) => thief.apply(folder, 'create', null, { note: 'a', ...values })

  /** Each way in which the number of a file comes into a record of the thief. */
  const tries: Record<string, (file: number) => Promise<unknown>> = {
    async 'a form'(file) {
      return create(await folderOf({ customField: { paper: files() } }), { paper: [file] })
    },
    async 'a step on a record'(file) {
      const folder = await folderOf({ customField: { note, paper: files() }, txn: txns(step(`paper = [${file}]`)) })
      const [{ id }] = await create(folder)
      return thief.apply(folder, 'take', id)
    },
    async 'a step that makes a record'(file) {
      const folder = await folderOf({ customField: { note, paper: files() }, txn: txns(step(`paper = [${file}]`)) })
      return thief.apply(folder, 'take')
    },
    async 'the actions of a new record'(file) {
      const txn = txns({ create: { ...open('create'), actions: `paper = [${file}]` } })
      return create(await folderOf({ customField: { note, paper: files() }, txn }))
    },
    async 'a default'(file) {
      return create(await folderOf({ customField: { note, paper: files({ defaults: [file] }) } }))
    },
    async 'a default in the lines of a list'(file) {
      const pages = { type: 'recordset', label: 'Pages', recordDef: [files({ id: 'page' })], defaults: [{ page: [file] }] }
      return create(await folderOf({ customField: { note, pages } }))
    },
    async 'a computed field'(file) {
      return create(await folderOf({ customField: { note, paper: files({ expr: `paper = [${file}]` }) } }))
    },
    async 'a record picked from Media'(file) {
      const folder = await folderOf({ customField: { note, paper: picker('media') }, txn: txns(step(`paper = [${file}]`)) })
      return thief.apply(folder, 'take')
    },
    async 'the folder Media'(file) {
      return thief.apply('media', 'create', null, { mediaFileAttached: [file] })
    },
    async 'an upload'(file) {
      const customField = { note, paper: files({ defaults: [file] }) }
      await importInto(await folderOf({ customField, txn: txns({ uploadData: open('uploadData') }) }))
      const result = async () => (await thief.post('/upload/getUploadResult', { reqId: `${thief.businessId}exl` })).body
      await expect.poll(async () => (await result()).at(-1)?.EOF, { timeout: 60_000 }).toBeTruthy()
      return result()
    },
    async 'a record that the server makes'(file) {
      const change = async (paper: object) => {
        const edits = { [`folders.folder.${thief.businessId}.uploadData.customField.paper`]: paper }
        const { status } = await thief.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
        expect(status).toBe(200)
      }
      await change(files({ id: 'paper', defaults: [file] }))
      const answer = await importInto(await folderOf({ customField: { note }, txn: txns({ uploadData: open('uploadData') }) }))
      await change(files({ id: 'paper' }))
      return answer.json()
    },
    async 'a record that waited on a phone'(file) {
      const doctypeId = await folderOf({ customField: { note, paper: files({ defaults: [file] }) } })
      const waited = (reqId: number, paper?: number[]) => {
        const userInput = { reqId, attributes: { customFields: { note: 'a', paper } } }
        return { doctypeId, txnId: 'create', reqId, userInput }
      }
      return (await thief.post('/txn/apply', [waited(1), waited(2, [file])])).body
    },
    async 'a field that is one for files only later'(file) {
      const folder = await folderOf({ customField: { note, paper: picker('people') }, txn: txns(step(`paper = [${file}]`)) })
      const [{ id }] = await thief.apply(folder, 'take')
      await configure(test, thief.businessId, { folders: { [folder]: { customField: { note, paper: files() }, txn: txns() } } })
      return [await thief.list(folder), await thief.apply(folder, 'edit', id, { note: 'b' })]
    },
    async 'the logo'(file) {
      await test.system.db.rows(
        `update applications.settings set value = (value::jsonb || jsonb_build_object('logo', jsonb_build_array($2::bigint)))::json
         where owner_business_id = $1 and setting_type = 'profile'`,
        [thief.businessId, file],
      )
      await configure(test, thief.businessId, {})
    },
  }

  it.each(Object.keys(tries))('opens no file of another one by %s', async (way) => {
    const scan = await uploaded(test, victim)
    await victim.apply('papers', 'create', null, { paper: [scan] })
    const first = count + 1
    const answers = [await tries[way](scan)]
    for (let id = first; id <= count; id++) answers.push(await thief.list(`loot${id}`))
    expect(JSON.stringify(answers)).not.toContain(secret)
    expect(await opens(test, thief, scan)).toBe(false)
  })

  it('opens no file that comes later', async () => {
    const next = (await uploaded(test, thief)) + 20
    const folder = await folderOf({ customField: { note, paper: files() }, txn: txns(step(`paper = [${next}]`)) })
    expect(await thief.apply(folder, 'take')).toBe('422 This file does not exist.')
    await test.system.db.rows("select setval('applications.ids', $1)", [next - 1])
    expect(await uploaded(test, victim)).toBe(next)
    expect(await opens(test, thief, next)).toBe(false)
  })

  it('opens no record, message or position of another one', async () => {
    await victim.apply('groups', 'edit', 'guards', { tracking: 'enforced' })
    await guard.post('/location/saveLocations', [{ latitude, longitude: 77, accuracy: 5, time: Date.now() }])
    await test.system.db.rows(
      `insert into applications.notifications (id, owner_business_id, type, attributes, user_id)
       values (nextval('applications.ids'), $1, 'standardMessage', $2, $3)`,
      [victim.businessId, JSON.stringify({ message: secret, templateId: 'standardMessage' }), victim.employeeId],
    )
    const [message] = (await victim.post('/notifications/list', {})).body.result
    expect(message.attributes.message).toBe(secret)

    const person = guard.employeeId
    const pickers = { people: person, others: person, users: person, notices: message.id }
    const actions = Object.entries(pickers).map(([id, named]) => `${id} = [${named}]`)
    const copied = { note, copy: { ...note, expr: 'copy = people[0].employeeName' } }
    const folder = await folderOf({
      customField: { ...copied, ...Object.fromEntries(Object.keys(pickers).map((id) => [id, picker(id)])) },
      txn: txns({
        ...step(`${actions.join('; ')}; createdBy = [${person}]; ownerBusinessId = ${victim.businessId}`),
        print: open('print'),
      }),
    })
    const [{ id }] = await create(folder)
    const duty = { employeeId: [person], allocationPeriod: [{ min: '2020-01-01T18:30:00.000Z', shiftCode: 'E' }] }
    await store(test, thief.businessId, 'allocation', [{ customFields: duty }])
    const column = (expr: string) => ({ header: expr, expr, show: true })
    const report = { reportType: 'list', dataSource: folder, cols: [column('people.employeeName'), column('people.name')] }
    const day = { start: new Date(Date.now() - 864e5), end: new Date(Date.now() + 864e5) }
    const answers = [
      await thief.apply(folder, 'take', id),
      await thief.apply(folder, 'edit', id, { note: 'b' }),
      await thief.list(folder),
      await thief.apply(folder, 'print', id),
      await thief.list(`employees__${victim.businessId}`),
      await thief.list('employees', { targetBusinessId: victim.businessId }),
      await thief.list('employees', { id: person }),
      await thief.apply('employees', 'view', person),
      (await thief.post('/reports/view', { config: report })).body,
      (await thief.post('/notifications/list', { filters: { id: message.id } })).body,
      (await thief.post('/notifications/applyTransaction', { txnId: 'edit', id: message.id, userInput: {} })).body,
      (await thief.post('/location/getLatestGPSPoints', { employeeIds: [person] })).body,
      (await thief.post('/location/getLatestGPSPoints', { fetchClientLocations: true })).body,
      (await thief.post('/location/reports', { ...day, employeeIds: [person] })).body,
      (await thief.post('/location/distance-visit-report', { date: new Date(), teamIds: [person] })).body,
    ]
    expect(answers[0]).toMatchObject([{ id, ownerBusinessId: thief.businessId, createdBy: [{ id: thief.employeeId }] }])
    expect(answers[0][0].attributes.customFields.people).toEqual([{ id: person }])
    expect(JSON.stringify(answers)).not.toMatch(new RegExp(`${secret}|${latitude}`))
    expect(await thief.list(folder, { brixel: `people[0].employeeName == "${secret}"` })).toEqual([])
  })
})

it.each(['utils.setObjectValueByKey(currency, "description", "Shells")', 'utils.writeLogWith(1)'])(
  'a rule changes nothing that all firms have: %s',
  async (expr) => {
    const test = await openTestServer()
    const [firm, other] = [await test.signUp('firm'), await test.signUp('other')]
    const currencies = async () => (await other.post('/common/currencies-list')).body.result
    const before = await currencies()
    const source = { url: '/common/currencies-list' }
    const currency = { type: 'select', label: 'Currency', source, textField: 'description', valueField: 'id' }
    const customField = (rule: string) => ({ currency, note: { ...note, expr: `note = ${rule}` } })
    await configure(test, firm.businessId, { folders: { papers: { customField: customField(expr), txn: txns() } } })
    await firm.apply('papers', 'create', null, { currency: 5 })
    expect(await currencies()).toEqual(before)
    // What goes wrong in it is logged.
    await configure(test, other.businessId, { folders: { papers: { customField: customField('utils.rangesToDates(5)'), txn: txns() } } })
    expect(await other.apply('papers', 'create', null, { currency: 5 })).toHaveLength(1)
    await test.close()
  },
)

describe('partners who share a folder', () => {
  let test: TestServer
  let owner: Firm
  let partner: Firm
  let guard: TestClient
  let folder: string

  beforeAll(async () => {
    test = await openTestServer()
    owner = await test.signUp('owner')
    partner = await test.signUp('partner')
    guard = await joinAs(test, partner.businessId, 'guard', ['guards'])
    folder = `visits__${owner.businessId}`
    await share()
    await owner.apply('partners', 'create', null, { name: 'Partner', bxhandle: 'partner', groups: ['buyers'] })
    await configure(test, partner.businessId, { folders: { papers: { customField: { paper: files() }, txn: txns() } } })
  })
  afterAll(() => test?.close())

  async function share(actions = 'copy = paper', row: FolderRow = {}) {
    const all = Object.entries(txns({ ...step(actions), print: open('print') }))
    const txn = Object.fromEntries(all.map(([id, each]) => [id, { ...each, sharedGroups: ['buyers'] }]))
    await configure(test, owner.businessId, { folders: { visits: { customField: { note, paper: files(), copy: files() }, txn, ...row } } })
  }

  const filesOf = ([{ attributes }]: any) => [attributes.customFields.paper, attributes.customFields.copy]

  it('give away no file that they did not bring, whatever the other one writes into that folder', async () => {
    const red = { create: { width: 9, height: 9, channels: 3, background: 'red' } } as const
    const own = await uploaded(test, partner, await sharp(red).png().toBuffer())
    await partner.apply('papers', 'create', null, { paper: [own] })
    const [{ id }] = await partner.apply(folder, 'create')
    await share(`copy = [${own}]`, { printPreviewTemplate: `<p>Visit</p><img alt="" src="/media/${own}">` })
    const refusal = '422 This file does not exist.'
    expect(await partner.apply(folder, 'take', id)).toBe(refusal)
    // A form has filled in its default.
    expect(await partner.apply(folder, 'create', null, { paper: [own] })).toBe(refusal)
    expect(await opens(test, owner, own)).toBe(false)

    const hasPicture = async (file: number) => {
      await share('copy = paper', { printPreviewTemplate: `<p>Visit</p><img alt="" src="/media/${file}">` })
      const { body } = await partner.post('/tracking/getDownloadUrl', { doctypeId: folder, id })
      const { rawPayload } = await test.server.inject(new URL(body.url).pathname)
      return rawPayload.includes('/Width 9\n')
    }
    expect(await hasPicture(own)).toBe(false)
    const brought = await uploaded(test, partner, await sharp(red).png().toBuffer())
    await partner.apply(folder, 'edit', id, { paper: [brought] })
    expect(await hasPicture(brought)).toBe(true)
  })

  it('work with the photos of both, and keep them when they part', async () => {
    await share()
    const photo = await uploaded(test, guard)
    const [{ id }] = await guard.apply(folder, 'create', null, { paper: [photo] })
    expect(filesOf(await guard.apply(folder, 'take', id))).toEqual([[photo], [photo]])
    const plan = await uploaded(test, owner)
    await owner.apply('visits', 'create', null, { paper: [plan] })
    expect(filesOf(await partner.apply('papers', 'create', null, { paper: [plan] }))[0]).toEqual([plan])

    const [{ id: record }] = await owner.list('partners')
    await owner.apply('partners', 'delete', record)
    expect(await partner.list(folder)).toBe('422 This folder does not exist.')
    expect(filesOf(await owner.apply('visits', 'edit', id, { note: 'b' }))[0]).toEqual([photo])
    expect(filesOf(await owner.apply('visits', 'take', id))).toEqual([[photo], [photo]])
    const [{ id: next }] = await owner.apply('visits', 'create', null, { paper: [photo] })
    expect(await owner.apply('visits', 'delete', id)).toEqual([{ id }])
    expect([await opens(test, owner, photo), await opens(test, partner, plan)]).toEqual([true, true])
    expect(filesOf(await owner.apply('visits', 'take', next))).toEqual([[photo], [photo]])
  })

  it('are the only ones whose files are noted, however a record came to name them', async () => {
    const { db } = test.system
    const stranger = await test.signUp('stranger')
    const third = await test.signUp('third')
    await share()
    for (const bxhandle of ['partner', 'third'])
      await owner.apply('partners', 'create', null, { name: bxhandle, bxhandle, groups: ['buyers'] })
    const inUse = async (firm: Firm) => {
      const file = await uploaded(test, firm)
      await configure(test, firm.businessId, { folders: { papers: { customField: { paper: files() }, txn: txns() } } })
      await firm.apply('papers', 'create', null, { paper: [file] })
      return file
    }
    const noted = async ({ businessId }: Firm, file: number) => {
      const plan = { id: 'visits', table: { name: 'applications.docs' } } as FolderPlan
      const row = { id: file, attributes: { customFields: { paper: [file] } } } as unknown as RecordRow
      await storeFileUses(db, businessId, plan, [{ field: { id: 'paper', type: 'media' } }], [row])
      const sql = 'select from applications.media_uses where owner_business_id = $1 and media_id = $2'
      return (await db.rows(sql, [businessId, file])).length > 0
    }
    const brought = await uploaded(test, third)
    const cases: [what: string, by: Firm, file: number, isNoted: boolean][] = [
      ['an own file', owner, await uploaded(test, owner), true],
      ['what a partner has just uploaded', owner, brought, true],
      ['what another partner brought into the folder', partner, brought, true],
      ['what a partner uses himself', owner, await inUse(third), false],
      ['what the owner of the folder uses', third, await inUse(owner), true],
      ['what a stranger uses', owner, await inUse(stranger), false],
      ['what a stranger has just uploaded', owner, await uploaded(test, stranger), false],
      ['a number without a file', owner, 987_654, false],
    ]
    for (const [what, by, file, isNoted] of cases) expect([what, await noted(by, file)]).toEqual([what, isNoted])
  })
})
