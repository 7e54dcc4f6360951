import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { pdfTexts } from 'server/documents/testing'
import { joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { openTestServer, type TestClient, type TestServer } from './testing'

describe('printing records', () => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  let stranger: Awaited<ReturnType<TestServer['signUp']>>
  let guard: TestClient
  let invoices: number[]

  beforeAll(async () => {
    test = await openTestServer({ PUBLIC_URL: 'https://app.example.com' })
    boss = await test.signUp('north')
    stranger = await test.signUp('stranger')
    guard = await joinAs(test, boss.businessId, 'ravi', ['guards'])
    await test.system.db.rows(
      `update applications.settings set value = (value::jsonb || $2::jsonb)::json where owner_business_id = $1 and setting_type = 'profile'`,
      [
        boss.businessId,
        JSON.stringify({
          email: 'office@example.com',
          locationItems: [
            { locationCode: 'pune', city: 'Pune' },
            { locationCode: 'delhi', city: 'Delhi' },
          ],
          gstInItems: [
            { gstIn: '27PUNE', locationCode: ['pune'] },
            { gstIn: '07DELHI', locationCode: ['delhi'] },
          ],
        }),
      ],
    )
    await test.system.db.rows('update directory.businesses set settings_version = settings_version + 1 where id = $1', [boss.businessId])
    const sites = [
      { locationCode: 'gate', address1: '1 Mill Road', city: 'Goa' },
      { locationCode: 'yard', address1: '7 Canal Street', city: 'Goa' },
    ]
    const [customer] = await store(test, boss.businessId, 'partners', [
      { name: '<b>Rao & Söhne</b> राव', customFields: { locationItems: sites } },
    ])
    const [product] = await store(test, boss.businessId, 'products', [{ name: 'Guard' }])
    const item = (locationCode: string) => ({
      designation: [product],
      locationCode,
      qty: 1,
      monthlyRate: 1000,
      amount: 1000,
      totalPayable: 1000,
    })
    invoices = await store(
      test,
      boss.businessId,
      'invoices',
      ['pune', 'delhi', 'pune', 'delhi', 'pune'].map((businessLocationId, at) => ({
        name: `Invoice ${at}`,
        customFields: {
          ...{ month: '08', year: '2026', invoiceNo: `INV-${at}`, customerId: [customer], businessLocationId, netPayable: 2000 },
          invoiceItems: [item('gate'), item('yard')],
        },
      })),
    )
  })
  afterAll(() => test?.close())

  const preview = (client: TestClient, id: unknown, options = {}) =>
    client.post('/txn/apply', { doctypeId: 'invoices', txnId: 'print', id, userInput: { id, ...options } })
  const pdf = async (url: string) => pdfTexts((await test.server.inject({ url: new URL(url).pathname })).rawPayload)

  it('answers them in the order asked, complete for their layout', async () => {
    const asked = [invoices[3], invoices[0]]
    const { body } = await preview(boss, asked, { location: { yard: true } })
    expect(body.map(({ id }: any) => id)).toEqual(asked)
    expect(valuesOf(body[0])).toMatchObject({
      month: '08',
      businessLocationId: 'delhi',
      invoiceItems: [{ locationCode: 'yard' }],
      netPayable: 1000,
    })
    expect(valuesOf((await preview(boss, invoices[0])).body[0]).invoiceItems).toHaveLength(2)
    expect((await preview(guard, asked)).status).toBeGreaterThanOrEqual(403)
    expect((await preview(boss, [987654])).body.message).toBe('Invoices 987654: This record does not exist.')
  })

  it('makes one PDF, each record with its own branch, and two on a sheet', async () => {
    const { body } = await boss.post('/tracking/getDownloadUrl', { doctypeId: 'invoices', id: invoices, perPage: 1 })
    expect(body).toEqual({
      url: expect.stringMatching(/^http:\/\/localhost[:\d]*\/files\/[\w-]+\/invoices_5_\d{14}\.pdf$/),
      timestamp: expect.any(String),
    })
    const pages = await pdf(body.url)
    expect(pages.map((text) => /27PUNE|07DELHI/.exec(text)?.[0])).toEqual(['27PUNE', '07DELHI', '27PUNE', '07DELHI', '27PUNE'])
    expect(pages[1]).toContain('<b>Rao & Söhne</b> राव')
    expect(pages[1]).toContain('north Ltd')
    const double = await boss.post('/tracking/getDownloadUrl', { doctypeId: 'invoices', id: invoices, perPage: 2 })
    expect((await pdf(double.body.url)).at(-1)).toContain('Page 3 of 3')
    expect((await guard.post('/tracking/getDownloadUrl', { doctypeId: 'invoices', id: invoices })).status).toBeGreaterThanOrEqual(403)
  })

  it('shows a partner the billed address, and no other site', async () => {
    const buyer = await test.signUp('buyer')
    await boss.apply('partners', 'create', null, { name: 'Buyer', bxhandle: 'buyer', groups: ['customers'] })
    const shared = Object.fromEntries(['list', 'print'].map((id) => [id, { id, sharedGroups: ['customers'] }]))
    const edits = { [`folders.folder.${boss.businessId}.invoices.txn`]: shared }
    await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
    const doctypeId = `invoices__${boss.businessId}`
    const userInput = { customerLocation: 1 }
    const { body } = await buyer.post('/txn/apply', { doctypeId, txnId: 'print', id: invoices[0], userInput })
    expect(JSON.stringify(body)).not.toContain('7 Canal Street')
    // Nor does he read the layouts that are meant for others.
    const [layout] = await store(test, boss.businessId, 'printTemplate', [
      { customFields: { printPreviewTemplate: 'Notice of dismissal' } },
    ])
    const printWith = (client: TestClient, folder: string) =>
      client.post('/txn/apply', { doctypeId: folder, txnId: 'print', id: invoices[0], userInput: { printTemplate: [layout] } })
    expect(JSON.stringify((await printWith(boss, 'invoices')).body)).toContain('Notice of dismissal')
    expect(JSON.stringify((await printWith(buyer, doctypeId)).body)).not.toContain('Notice of dismissal')
    const made = await buyer.post('/tracking/getDownloadUrl', { doctypeId, id: invoices[0] })
    expect(made.body.url).toMatch(new RegExp(`/invoices_${invoices[0]}_\\d{14}\\.pdf$`))
    expect((await pdf(made.body.url))[0]).toContain('1 Mill Road')
  })

  it('names the record that cannot be printed', async () => {
    const log = vi.spyOn(console, 'log').mockReturnValue()
    const [broken] = await store(test, boss.businessId, 'invoices', [{ name: 'Without customer' }])
    const { status, body } = await boss.post('/tracking/getDownloadUrl', { doctypeId: 'invoices', id: [invoices[0], broken] })
    expect([status, body.message]).toEqual([422, expect.stringMatching(new RegExp(`^Invoices ${broken}: `))])
    const [[entry]] = log.mock.calls
    expect(entry).toMatch(new RegExp(`^Firm ${boss.businessId}, invoices ${broken}: processTemplate error : .*Error: .{1,250}$`))
    expect(entry.length).toBeLessThanOrEqual(300)
    log.mockRestore()
  })

  it('mails the link to a document of the firm, and to nothing else', async () => {
    const options = { perPage: 1, isEmail: true }
    const { body } = await boss.post('/tracking/getDownloadUrl', { doctypeId: 'invoices', id: invoices[0], options })
    const input = {
      ...{
        emailTo: ['a@example.com', 'b@example.com'],
        emailCc: ['c@example.com'],
        emailSubject: 'Invoice',
        link: body.url,
        linkOn: 'Here',
      },
      emailBody: 'Here is <your> invoice\nClick Here \n\nNote',
    }
    const send = (client: TestClient, changes = {}) => client.post('/tracking/sendEmail', { userInputValues: { ...input, ...changes } })
    expect((await send(boss)).body.result.status).toContain('3 addresses')
    const [mail] = test.messages().slice(-1)
    const address = `https://app.example.com${new URL(body.url).pathname}`
    expect(mail).toMatchObject({
      to: input.emailTo,
      cc: input.emailCc,
      sender: 'north Ltd',
      replyTo: 'office@example.com',
      subject: 'Invoice',
    })
    expect(mail.html).toBe(`Here is &lt;your&gt; invoice<br>\nClick <a href="${address}">Here</a> <br>\n<br>\nNote`)
    expect(mail.text).toContain(`Click Here (${address})`)
    await send(boss, { emailBody: 'No word' })
    expect(test.messages().at(-1)?.text).toBe(`No word\n${address}`)

    const refusals: [changes: object, message: string, client?: TestClient][] = [
      [{ link: 'https://elsewhere.test/files/x/a.pdf' }, 'This link is not one of your documents.'],
      [{}, 'This link is not one of your documents.', stranger],
      [{ emailTo: [] }, 'Choose or enter an address in "To".'],
      [{ emailTo: ['nobody'] }, '"nobody" is no e-mail address.'],
      [{ emailTo: Array.from({ length: 51 }, (_, at) => `a${at}@example.com`) }, 'A mail goes to at most 50 addresses.'],
    ]
    for (const [changes, message, client = boss] of refusals) {
      expect(await send(client, changes)).toMatchObject({ status: 422, body: { message } })
    }

    await boss.post('/tracking/sendEmail', { userInputValues: { ...input, emailSubject: 'Invoice 2026/0014 www.evil.com' } })
    expect(test.messages().at(-1)).toMatchObject({ subject: 'Invoice 2026/0014 www. evil. com' })
    const toMany = (count: number, client: TestClient = boss) =>
      send(client, { emailTo: Array.from({ length: count }, (_, at) => `a${at}@example.com`), emailCc: [] })
    const clerk = await joinAs(test, boss.businessId, 'clerk', ['team'])
    for (const count of [50, 49]) expect((await toMany(count, clerk)).status).toBe(200)
    expect(await toMany(2, clerk)).toMatchObject({ status: 429, body: { message: expect.stringContaining('100 addresses a day') } })
    expect((await toMany(1, clerk)).status).toBe(200)
    // Whoever prints the invoices of a month also mails them. Nine have had theirs before.
    const folder = `folders.folder.${boss.businessId}.invoices.txn.print`
    const permissions = 'env.employee.groups contains "admin" or env.employee.groups contains "support"'
    const edits = { [folder]: { id: 'print', label: 'Print', permissions } }
    expect((await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })).status).toBe(200)
    const accountant = await joinAs(test, boss.businessId, 'accountant', ['team', 'support'])
    for (let times = 0; times < 3; times++) expect((await toMany(50, accountant)).status).toBe(200)
    expect(await toMany(42)).toMatchObject({ status: 429, body: { message: expect.stringContaining('300 addresses a day') } })
    expect((await toMany(41)).status).toBe(200)
  })
})
