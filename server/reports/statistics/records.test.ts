import type { FieldDef } from 'core/lib/vyx-doctypes'
import { testEngines } from 'server/db/testing'
import { openTestServer, type TestClient, type TestServer } from 'server/http/testing'
import { day, openWorks, type Works } from 'server/payroll/testing'
import { configure, joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

const lines = { type: 'recordset', label: 'Lines', recordDef: [{ id: 'qty', type: 'number', label: 'Qty' }] } as FieldDef
const seenByTeam = 'env.employee.groups contains "team"'

describe.each(testEngines)('charts of records on %s', (engine) => {
  let test: TestServer
  let works: Works
  beforeAll(async () => {
    test = await openTestServer({}, engine)
    works = await openWorks(test)
    await configure(test, works.boss.businessId, {
      folders: {
        visits: {
          customField: {
            partnerId: { type: 'docpicker', label: 'Customer', datasource: 'customerId' },
            payerId: { type: 'docpicker', label: 'Payer', datasource: 'customerId', textFields: { id: true } },
            state: { type: 'select', label: 'State', datasource: 'attendanceType' },
            hours: { type: 'number', label: 'Hours' },
            lines,
          },
          txn: {
            list: { id: 'list', system: true, permissions: 'env.employee.groups contains "admin"' },
            view: { id: 'view', system: true, permissions: `${seenByTeam} and createdBy[0].id == env.employee.id` },
          },
          referencePaths: ['partnerId', 'payerId'].map((id) => ({
            type: 'docpicker',
            path: `attributes.customFields.${id}`,
            doctypeId: 'partners',
          })),
        },
      },
    })
  })
  afterAll(() => test?.close())

  const settings = (numerics: Record<string, string>, report: object = {}, chart: object = {}, doctypeId = 'visits') => ({
    report: { numerics: Object.fromEntries(Object.keys(numerics).map((id) => [id, true])), aggBy: numerics, ...report },
    chart: { range: '1W', _start: day('2026-08-03'), _end: day('2026-08-06'), ...chart },
    control: { url: '/reports/docs', doctypeId },
  })
  /** The figures by the names of the series. */
  async function ask(client: TestClient, ...given: Parameters<typeof settings>) {
    const { status, body } = await client.post('/reports/docs', settings(...given))
    if (status !== 200) return `${status} ${body.message}`
    const rows = body.result[0].vyx_get_employees_report
    return Object.fromEntries(body.series.map(({ id, name }: any) => [name, rows.map((row: any) => row[id].value)]))
  }

  it('add up, count and find the ends, by day and by what the records name', async () => {
    const { boss, customer } = works
    const team = await joinAs(test, boss.businessId, 'Ravi', ['team'])
    const at = (time: string, hours: number, more: object = {}) => ({
      txnDate: `2026-08-${time}+05:30`,
      createdBy: boss.employeeId,
      customFields: { hours, state: 'P', lines: [{ qty: 1 }, { qty: 2 }], ...more },
    })
    await store(test, boss.businessId, 'visits', [
      at('02T23:59', 100),
      at('03T00:00', 1, { partnerId: [customer] }),
      { ...at('03T23:59', 2.5), createdBy: team.employeeId },
      at('05T08:00', 4, { partnerId: [customer], payerId: [customer], state: 'A' }),
      at('05T09:00', 3, { partnerId: [customer] }),
      at('06T00:00', 100),
    ])
    expect(await ask(boss, { hours: 'sum', id: 'count' })).toEqual({ Hours: [3.5, 0, 7], 'Number of Records': [2, 0, 2] })
    expect(await ask(boss, { hours: 'avg' })).toEqual({ Hours: [1.75, 0, 3.5] })
    expect(await ask(boss, { hours: 'wff' })).toEqual({ Hours: [1, 0, 4] })
    expect(await ask(boss, { hours: 'wfl' })).toEqual({ Hours: [2.5, 0, 3] })
    expect(await ask(boss, { 'lines.qty': 'sum' })).toEqual({ 'Lines / Qty': [6, 0, 6] })
    expect(await ask(boss, { hours: 'sum' }, { enum1: 'partnerId' })).toEqual({ Harbour: [1, 0, 7], 'No Customer': [2.5, 0, 0] })
    expect(await ask(boss, { hours: 'sum' }, { enum1: 'payerId' })).toEqual({ [`${customer} Harbour`]: [0, 0, 4], 'No Payer': [3.5, 0, 3] })
    expect(await ask(boss, { id: 'count' }, { enum1: 'createdBy' })).toEqual({ boss: [1, 0, 2], Ravi: [1, 0, 0] })
    // What is picked narrows it.
    const byState = { enum1: 'partnerId', enum2: 'state' }
    expect(await ask(boss, { id: 'count' }, byState, { partnerId: [customer], state: ['A'] })).toEqual({ Harbour: [0, 0, 1] })
    expect(await ask(boss, { id: 'count' }, { enum2: 'state' }, { state: ['A'] })).toEqual({ 'Number of Records': [0, 0, 1] })
    // Of those that he may not view nothing counts.
    expect(await ask(team, { hours: 'sum' })).toEqual({ Hours: [2.5, 0, 0] })
  })

  it('are read by whoever may read the folder, and by nobody else', async () => {
    const { boss } = works
    const guard = await joinAs(test, boss.businessId, 'Guard', ['guards'])
    const other = await test.signUp('other')
    expect(await ask(guard, { invoiceAmount: 'sum' }, {}, {}, 'invoices')).toBe('403 You may not see Invoices.')
    expect(await ask(other, { hours: 'sum' })).toBe('422 This folder does not exist.')
    expect(await ask(boss, { hours: 'sum' }, {}, {}, `visits__${boss.businessId}`)).toEqual({ Hours: [3.5, 0, 7] })
  })

  it.each([
    ['nothing', {}, {}, ''],
    ['a field without its operation', { hours: 'drop' }, {}, 'Hint: aggregate operator missing'],
    ['no field', { 'hours); select 1': 'sum' }, {}, 'visits has no such field.'],
    ['a record with its lines', { hours: 'sum', 'lines.qty': 'sum' }, {}, ''],
    ['a record by its lines', { hours: 'sum' }, { enum1: 'lines.qty' }, ''],
  ])('are not on %s', async (_name, numerics, report, hint) => {
    expect(await ask(works.boss, numerics as Record<string, string>, report)).toBe(`422 Invalid report configuration. ${hint}`)
  })

  it('make the sheets of their months first', async () => {
    const ravi = await works.hire('Ravi Kumar')
    await works.allocate(ravi, '2026-08-01')
    const chart = { range: '6M', _start: day('2026-08-20'), _end: day('2026-09-20') }
    expect(await ask(works.boss, { netAttendanceDays: 'sum' }, { enum1: 'employeeId' }, chart, 'attendancesheets')).toEqual({
      'Ravi Kumar': [27, 26],
    })

    // One record with a month that no calendar has stops no chart.
    for (const [month, year] of [
      [12.6, 2026],
      [8, 99_999_999_999],
    ])
      await works.boss.apply('attendancesheets', 'create', null, { month, year })
    expect(await ask(works.boss, { netAttendanceDays: 'sum' }, {}, chart, 'attendancesheets')).toEqual({ 'Net Attendance Days': [27, 26] })
  })

  it('make no sheets in the name of somebody who sees only his own', async () => {
    const { boss } = works
    const place = `folders.folder.${boss.businessId}.attendancesheets.txn.view`
    const edits = { [place]: { id: 'view', label: 'View', permissions: 'createdBy[0].id == env.employee.id' } }
    await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
    const mira = await joinAs(test, boss.businessId, 'Mira', ['team'])
    await works.allocate(await works.hire('Sita Rao'), '2026-10-01')
    const chart = { range: '6M', _start: day('2026-10-01'), _end: day('2026-11-01') }
    expect(await ask(mira, { id: 'count' }, {}, chart, 'attendancesheets')).toEqual({ 'Number of Records': [0] })
    expect(await ask(boss, { id: 'count' }, { enum1: 'employeeId' }, chart, 'attendancesheets')).toMatchObject({ 'Sita Rao': [1] })
  })

  it('can be on every field that is offered, by every other', async () => {
    const { system } = test
    const tree = await system.settings.treeOf(system.db, works.boss.businessId)
    const args = { businessId: works.boss.businessId, bsettings: tree }
    const faults: unknown[] = []
    let asked = 0
    for (const [folder, { templateId }] of Object.entries((tree.folders as any).folder[works.boss.businessId]) as [string, any][]) {
      if (templateId !== 'tracking') continue
      const fields = system.doctypes.queryDoctype(args)<FieldDef[]>(folder, [{ recordChartFields: 1 }])!
      for (const { id, type, recordsetId } of fields) {
        const measure = type === 'number' ? id : fields.find((each) => each.type === 'number' && each.recordsetId === recordsetId)?.id
        if (!measure) continue
        const answer = await ask(works.boss, { [measure]: 'sum' }, measure === id ? {} : { enum1: id }, {}, folder)
        asked++
        if (typeof answer === 'string') faults.push([folder, id, answer])
      }
    }
    expect(faults).toEqual([])
    expect(asked).toBeGreaterThan(300)
  })
})
