import { testEngines } from 'server/db/testing'
import { openTestServer, type TestServer } from 'server/http/testing'
import { day, make, period } from 'server/payroll/testing'
import { joinAs } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { openBilledWorks } from './testing'

type Values = Record<string, unknown>

describe.each(testEngines)('invoices on %s', (engine) => {
  let test: TestServer
  let works: Awaited<ReturnType<typeof openBilledWorks>>
  beforeAll(async () => {
    test = await openTestServer({}, engine)
    works = await openBilledWorks(test)
  })
  afterAll(() => test?.close())

  let guards = 0
  /** Somebody who is there every day, Sundays too. */
  async function man(contractId: number, min: string, max: string, values: Values = {}) {
    const weeklyRestPolicyItems = [{ weeklyRestPolicy: 'none' }]
    const guard = await works.hire(`Guard ${++guards}`, { weeklyRestPolicyItems })
    await works.allocate(guard, min, max, { contractId: [contractId], ...values })
    return guard
  }

  /** A customer with these sites in their states, and a GSTIN for each. */
  function customerAt(name: string, places: Record<string, string>) {
    const sites = Object.entries(places).map(([locationCode, state]) => ({ locationCode, state, gstIn: `${name} ${state}` }))
    const shiftItems = sites.map((site) => ({ ...site, shiftCode: 'E', inTime: '0360', outTime: '0840' }))
    const gstInItems = sites.map((site) => ({ ...site, locationCode: [site.locationCode] }))
    return make(works.boss, 'partners', { locationItems: sites, gstInItems, shiftItems }, { name })
  }

  it('bill a month to the last paisa', async () => {
    const ravi = await works.hire('Ravi Kumar')
    await works.allocate(ravi, '2026-08-01', '2026-08-31')
    await works.holiday('2026-08-15')
    await works.attend(ravi, '2026-08-12', { attendanceType: 'A' })
    for (const date of ['2026-08-18', '2026-08-19', '2026-08-20']) await works.attend(ravi, date, { inTime: '0360', outTime: '0960' })
    await works.leave(ravi, '2026-08-24T03:30:00Z', '2026-08-25T12:30:00Z')
    expect(await works.bill('08', { contractId: [works.firstContract] })).toEqual([{ title: 'Harbour', status: 'Created' }])
    const [invoice] = await works.invoices(works.firstContract)
    expect(invoice).toMatchObject({
      workingDays: 31,
      quarter: { id: '3' },
      invoiceType: { id: 'taxInvoice' },
      invoiceCategory: { id: 'regular' },
      businessLocationId: { id: 'Mumbai' },
      cBillingState: { id: 'Maharashtra' },
      invoiceItems: [{ attendanceDays: 23, overtimeHrs: 6, dailyRate: 700, overtimeRate: 87.5, amount: 16625, workingHrs: 8, qty: 1 }],
      serviceCharge: 1330,
      cgstAmt: 1615.95,
      sgstAmt: 1615.95,
      igstAmt: 0,
      netPayable: 21186.9,
    })
  })

  it('bill the record of a day once, whatever somebody is allocated for besides', async () => {
    const contract = await works.contract()
    const double = await man(contract, '2026-09-01', '2026-09-02')
    const place = { contractId: [contract] }
    await works.allocate(double, '2026-09-01', '2026-09-01', { ...place, run: { shiftCode: 'L', shiftType: 'overtime' } })
    await works.attend(double, '2026-09-01', { ...place, inTime: '0360', outTime: '1080' })
    await works.bill('09', { contractId: [contract] })
    expect((await works.invoices(contract))[0].invoiceItems).toMatchObject([{ attendanceDays: 2, overtimeHrs: 4 }])
  })

  it('are numbered without a gap, and come again only after they were deleted', async () => {
    const { boss, contract } = works
    const contracts = [await contract(), await contract({ customerId: null }), await contract(), await contract()]
    for (const position of [0, 1, 3]) await man(contracts[position], '2026-07-01', '2026-07-31')
    const run = () => works.bill('07', { contractId: contracts })
    expect(await run()).toEqual([
      { title: `Contract ${contracts[1]}`, status: 'Not made', err: `Contract ${contracts[1]} has no customer.` },
      { title: 'Harbour', status: 'Created', err: '' },
      { title: 'Harbour', status: 'Nothing to bill', err: '' },
      { title: 'Harbour', status: 'Created', err: '' },
    ])
    const numbers = async () => (await Promise.all(contracts.map(works.invoices))).flat().map(({ invoiceNo }) => Number(invoiceNo))
    const [first, second] = await numbers()
    expect(second).toBe(first + 1)
    expect((await run()).slice(1).map(({ status }) => status)).toEqual([
      `Invoice ${first} exists`,
      'Nothing to bill',
      `Invoice ${second} exists`,
    ])
    const [{ id }] = await boss.list('invoices', { attributes: { customFields: { contractId: [contracts[0]] } } })
    await boss.apply('invoices', 'delete', id)
    await run()
    expect(await numbers()).toEqual([second + 1, second])
  })

  it('go from each GSTIN of the business to each of the customer', async () => {
    const sites = [
      ['Pune Mill', 'Maharashtra'],
      ['Goa Mill', 'Goa'],
      ['Panaji', 'Goa'],
      ['Surat', 'Gujarat'],
    ]
    const mill = await make(
      works.boss,
      'partners',
      {
        locationItems: sites.map(([locationCode, state]) => ({ locationCode, state })),
        shiftItems: sites.map(([locationCode]) => ({ locationCode, shiftCode: 'E', inTime: '0360', outTime: '0840' })),
        gstInItems: [
          { gstIn: '27MILL', locationCode: ['Pune Mill'], state: 'Maharashtra' },
          { gstIn: '30MILL', state: 'Goa' },
        ],
      },
      { name: 'Mill' },
    )
    const contract = await works.contract({
      customerId: [mill],
      contractItems: sites.map(([locationCode]) => ({ ...works.line, locationCode })),
      gstInItems: [{ gstIn: '27OWN', locationCode: ['Pune Mill', 'Goa Mill', 'Panaji'] }],
    })
    for (const [locationCode] of sites) await man(contract, '2026-07-01', '2026-07-31', { locationCode })
    await works.bill('07', { contractId: [contract], cgstIn: '30MILL' })
    const parties = async () =>
      (await works.invoices(contract)).map(({ cgstIn, cBillingState, invoiceItems, cgstAmt, igstAmt }) => [
        cgstIn?.id,
        cBillingState.id,
        invoiceItems.length,
        cgstAmt > 0,
        igstAmt > 0,
      ])
    expect(await parties()).toEqual([['30MILL', 'Goa', 2, false, true]])
    await works.bill('07', { contractId: [contract] })
    expect(await parties()).toEqual([
      ['30MILL', 'Goa', 2, false, true],
      ['27MILL', 'Maharashtra', 1, true, false],
      [undefined, 'Gujarat', 1, false, true],
    ])
  })

  const amounts = ({ invoiceItems }: any) => invoiceItems.map(({ description, amount }: any) => [description, Number(amount.toFixed(2))])

  it.each([
    [
      'apart',
      {},
      [
        [undefined, 6451.61],
        [undefined, 14700],
      ],
    ],
    [
      'as an escalation',
      { showEscalation: true },
      [
        [undefined, 20000],
        ['Escalation', 1151.61],
      ],
    ],
    [
      'by the day',
      { monthlyRateSwitch: false },
      [
        [undefined, 6000],
        [undefined, 14700],
      ],
    ],
  ])('bill the days before a rise at the old rate: %s', async (_name, terms, expected) => {
    const daily = { dailyRate: 700, dailyOldRate: 600 }
    const risen = { ...works.line, from: period('2026-08-11', null).min, oldRate: 20000, ...daily }
    const contract = await works.contract({ contractItems: [risen], ...terms })
    const guard = await works.hire(`Guard ${++guards}`)
    await works.allocate(guard, '2026-08-01', '2026-08-31', { contractId: [contract] })
    // Five Sundays and a holiday.
    for (const date of ['02', '09', '15', '16', '23', '30'])
      await works.attend(guard, `2026-08-${date}`, { contractId: [contract], attendanceType: 'P' })
    await works.bill('08', { contractId: [contract] })
    expect(amounts((await works.invoices(contract))[0])).toEqual(expected)
  })

  it('bill afterwards what a rise adds to a month, once', async () => {
    const contract = await works.contract({ contractItems: [{ ...works.line, monthlyRate: 20000 }] })
    await man(contract, '2026-06-01', '2026-07-31')
    const chosen = { contractId: [contract] }
    const arrears = { ...chosen, generateArrear: true, arrearYear: '2026' }
    await works.bill('06', chosen)
    const rise = { from: period('2026-06-01', null).min, oldRate: 20000, monthlyRate: 21700 }
    await works.boss.apply('contracts', 'edit', contract, { contractItems: [{ ...works.line, ...rise }] })
    expect(await works.bill('08', { ...arrears, arrearMonth: '06' })).toEqual([{ title: 'Harbour', status: 'Created' }])
    const [regular, arrear] = await works.invoices(contract)
    expect(regular).toMatchObject({ totalProductsAmount: 20000 })
    expect(arrear).toMatchObject({ invoiceCategory: { id: 'arrears' }, month: { id: '08' }, arrearMonth: { id: '06' } })
    expect(arrear.totalProductsAmount).toBeCloseTo(1700, 8)
    expect((await works.bill('09', { ...arrears, arrearMonth: '06' }))[0].status).toBe(`Invoice ${arrear.invoiceNo} exists`)
    await works.bill('07', chosen)
    expect((await works.bill('08', { ...arrears, arrearMonth: '07' }))[0].status).toBe('Nothing to bill')
  })

  it.each([
    ['what the contract agreed', {}, [[62, 0]]],
    ['what was entered', { invContractItems: [{ qty: 2, expectedAttendanceDays: 40, expectedOvertimeHrs: 5 }] }, [[40, 5]]],
    ['the days of the contract', { useWorkingDays: true, invContractItems: [{ qty: 3, expectedAttendanceDays: 40 }] }, [[93, 0]]],
  ])('bill work that was only expected: %s', async (_name, { invContractItems, ...chosen }: Values, expected) => {
    const contract = await works.contract({ contractItems: [{ ...works.line, qty: 2 }] })
    const place = { locationCode: 'Dock 4', designation: [works.guard] }
    const items = (invContractItems as Values[] | undefined)?.map((item) => ({ ...place, ...item }))
    await works.bill('07', { contractId: [contract], expectedAttendance: true, ...chosen, invContractItems: items })
    const [{ invoiceItems }] = await works.invoices(contract)
    expect(invoiceItems.map(({ attendanceDays, overtimeHrs }: any) => [attendanceDays, overtimeHrs])).toEqual(expected)
  })

  it('expect nobody at a post before it begins, unless days were entered for it', async () => {
    const supervisor = await make(works.boss, 'products', { productSubCategory: 'worker' }, { name: 'Supervisor' })
    const more = { ...works.line, from: day('2026-08-01') }
    const later = { ...more, designation: [supervisor] }
    const contract = await works.contract({ contractItems: [more, works.line, later] })
    const chosen = { contractId: [contract], expectedAttendance: true }
    const said = 'at Dock 4 applies from 01-08-2026, so days before are not billed. If only its rate is new, enter the old rate, too.'
    const line = `The line of contract ${contract} for`
    expect(await works.bill('07', chosen)).toEqual([
      ...['Guard', 'Supervisor'].map((name) => ({ title: 'Harbour', status: 'Not billed', err: `${line} ${name} ${said}` })),
      { title: 'Harbour', status: 'Created', err: '' },
    ])
    const days = async () => (await works.invoices(contract)).at(-1).invoiceItems.map((line: any) => line.attendanceDays)
    expect(await days()).toEqual([31])
    await works.bill('08', chosen)
    expect(await days()).toEqual([62, 31])
    const entered = { locationCode: 'Dock 4', designation: [supervisor], qty: 1, expectedAttendanceDays: 4 }
    await works.bill('06', { ...chosen, invContractItems: [entered] })
    expect(await days()).toEqual([4])
    expect((await works.bill('06', chosen)).filter(({ err }) => err?.includes('Supervisor'))).toEqual([])
  })

  it('say when a line has come to apply earlier than they were made for, unless its rate has risen since', async () => {
    const supervisor = await make(works.boss, 'products', { productSubCategory: 'worker' }, { name: 'Supervisor' })
    const more = { ...works.line, from: day('2026-08-01') }
    const other = { ...more, designation: [supervisor] }
    const contract = await works.contract({ contractItems: [works.line, more, other] })
    const chosen = { contractId: [contract], expectedAttendance: true }
    const advice = async (contractItems: Values[]) => {
      await works.boss.apply('contracts', 'edit', contract, { contractItems })
      return (await works.bill('07', chosen)).map(({ err }) => err)
    }
    await works.bill('07', chosen)
    const [{ invoiceNo }] = await works.invoices(contract)
    const anew = [
      `Delete invoice ${invoiceNo} to have it made anew with Supervisor at Dock 4. Not billed: 31 days.`,
      'It has 31 days too few for Guard at Dock 4. Delete it and run again.',
    ]
    for (const terms of [{ oldRate: 20000 }, { from: day('2026-07-01') }])
      expect((await advice([works.line, { ...more, ...terms }, { ...other, ...terms }])).sort()).toEqual(anew)
    const risen = { monthlyRate: 25000, oldRate: 21700, from: day('2026-09-01') }
    expect(await advice([works.line, more, other].map((line) => ({ ...line, ...risen })))).toEqual([undefined])
  })

  it('stay as they are when the same month is run again on what was expected', async () => {
    const supervisor = await make(works.boss, 'products', { productSubCategory: 'worker' }, { name: 'Supervisor' })
    const contract = await works.contract({ contractItems: [works.line, { ...works.line, designation: [supervisor] }] })
    await man(contract, '2026-07-01', '2026-07-20')
    await works.bill('07', { contractId: [contract] })
    const [{ invoiceNo }] = await works.invoices(contract)
    const again = await works.bill('07', { contractId: [contract], expectedAttendance: true })
    expect(again).toEqual([{ title: 'Harbour', status: `Invoice ${invoiceNo} exists` }])
  })

  it('expect people at posts that all have a new rate from a later day', async () => {
    const contract = await works.contract({ contractItems: [{ ...works.line, from: day('2026-08-01') }] })
    const chosen = { contractId: [contract], expectedAttendance: true }
    expect(await works.bill('07', chosen)).toEqual([{ title: 'Harbour', status: 'Created' }])
  })

  it('name the work that nothing was agreed for, and shifts without times', async () => {
    const [contract, faulty] = [await works.contract(), await works.contract()]
    const supervisor = await make(works.boss, 'products', { productSubCategory: 'worker' }, { name: 'Supervisor' })
    await man(contract, '2026-07-01', '2026-07-31')
    await man(contract, '2026-07-01', '2026-07-12', { designation: [supervisor] })
    await man(faulty, '2026-07-01', '2026-07-31', { run: { shiftCode: 'N' } })
    expect(await works.bill('07', { contractId: [contract, faulty] })).toEqual([
      { title: 'Harbour', status: 'Not billed', err: `Contract ${contract} has no line for Supervisor at Dock 4. Not billed: 12 days.` },
      { title: 'Harbour', status: 'Not made', err: 'Shift N has no times at Dock 4.' },
      { title: 'Harbour', status: 'Created', err: '' },
    ])
    // The line comes too late for an invoice that exists.
    const contractItems = [works.line, { ...works.line, designation: [supervisor] }]
    await works.boss.apply('contracts', 'edit', contract, { contractItems })
    const [{ invoiceNo }] = await works.invoices(contract)
    expect(await works.bill('07', { contractId: [contract] })).toEqual([
      {
        title: 'Harbour',
        status: 'Not billed',
        err: `Delete invoice ${invoiceNo} to have it made anew with Supervisor at Dock 4. Not billed: 12 days.`,
      },
      { title: 'Harbour', status: `Invoice ${invoiceNo} exists`, err: '' },
    ])
  })

  it('name people whose work belongs to a deleted contract, or to no site', async () => {
    const [deleted, nowhere, billed] = [await works.contract(), await works.contract(), await works.contract()]
    const [lost, left] = [await works.hire('Lost'), await works.hire('Left', { dateOfLeaving: day('2026-02-28') })]
    const allocation = await works.allocate(lost, '2026-03-01', '2026-03-31', { contractId: [deleted] })
    await works.allocate(left, '2026-02-01', '2026-03-31', { contractId: [deleted] })
    const unplaced = await works.allocate(lost, '2026-03-01', '2026-03-31', { contractId: [nowhere], locationCode: null })
    await works.allocate(lost, '2026-03-01', '2026-03-31', { contractId: [billed] })
    await works.bill('03', { contractId: [billed] })
    for (const contract of [deleted, billed]) await works.boss.apply('contracts', 'delete', contract)
    const unbilled = async (chosen?: Values) => (await works.bill('03', chosen)).filter(({ status }) => status === 'Not billed')
    const withoutSite = { title: 'Lost', status: 'Not billed', err: `Allocation ${unplaced} has no location.` }
    expect(await unbilled()).toEqual([
      { title: 'Lost', status: 'Not billed', err: `Allocation ${allocation} belongs to a contract that was deleted.` },
      withoutSite,
    ])
    expect(await unbilled({ contractId: [nowhere] })).toEqual([withoutSite])
  })

  it('say when attendance was corrected since, and when somebody is billed who was deleted', async () => {
    const contract = await works.contract()
    const [stays, goes] = [await man(contract, '2026-07-01', '2026-07-31'), await man(contract, '2026-07-01', '2026-07-31')]
    const run = () => works.bill('07', { contractId: [contract] })
    await run()
    const [{ invoiceNo }] = await works.invoices(contract)
    const status = `Invoice ${invoiceNo} exists`
    expect(await run()).toEqual([{ title: 'Harbour', status }])
    const place = { contractId: [contract] }
    for (const date of ['07', '08']) await works.attend(stays, `2026-07-${date}`, { ...place, attendanceType: 'A' })
    await works.attend(stays, '2026-07-09', { ...place, inTime: '0360', outTime: '0900' })
    await works.boss.apply('employees', 'delete', goes)
    const raised = { ...works.line, monthlyRate: 25000, oldRate: 21700, from: day('2026-07-16') }
    await works.boss.apply('contracts', 'edit', contract, { contractItems: [raised] })
    expect(await run()).toEqual([
      { title: `Guard ${guards}`, status: 'To check', err: 'This employee was deleted, but is still allocated.' },
      {
        title: 'Harbour',
        status,
        err: 'It has 2 days too many and 1 overtime hour too few for Guard at Dock 4. Delete it and run again.',
      },
    ])
  })

  it.each([
    ['was planned anew', '2026-03-31', '2026-06-01'],
    ['stayed in the plan', '2026-12-31', '2026-06-01'],
    ['was entered long before', '2026-12-31', '2025-06-01'],
  ])('stay when somebody on them has left and come back, who %s', async (_how, until, entered) => {
    const contract = await works.contract()
    await man(contract, '2026-03-01', '2026-03-31')
    const alone = await works.contract()
    const back = [await man(contract, '2026-03-01', until), await man(alone, '2026-03-01', until)]
    const run = () => works.bill('03', { contractId: [contract, alone] })
    await run()
    for (const guard of back) await works.boss.apply('employees', 'edit', guard, { dateOfJoining: day('2026-04-05') })
    await test.system.db.rows('update applications.docs set creation_date = $2 where id = any($1::bigint[])', [back, entered])
    const numbers = [...(await works.invoices(contract)), ...(await works.invoices(alone))].map(({ invoiceNo }) => invoiceNo)
    expect(await run()).toEqual(numbers.map((no) => ({ title: 'Harbour', status: `Invoice ${no} exists` })))
  })

  it('say when attendance was corrected, also where somebody is planned who joins later', async () => {
    const contract = await works.contract()
    const [stays, joins] = [await man(contract, '2026-03-01', '2026-03-31'), await man(contract, '2026-03-01', '2026-12-31')]
    await works.boss.apply('employees', 'edit', joins, { dateOfJoining: day('2026-04-05') })
    const run = () => works.bill('03', { contractId: [contract] })
    await run()
    const absent = [2, 3, 4, 5, 6, 7, 9, 10, 11, 12, 13, 14, 16, 17, 18, 19].map((date) => `2026-03-${String(date).padStart(2, '0')}`)
    for (const date of absent) await works.attend(stays, date, { contractId: [contract], attendanceType: 'A' })
    expect((await run()).map(({ err }) => err)).toEqual(['It has 16 days too many for Guard at Dock 4. Delete it and run again.'])
  })

  it('still say that the days of somebody who has come back are on none, also when attendance is corrected', async () => {
    const contract = await works.contract()
    const [stays, back] = [await man(contract, '2026-03-01', '2026-03-31'), await man(contract, '2026-03-01', '2026-03-31')]
    await works.boss.apply('employees', 'edit', back, { dateOfJoining: day('2026-04-05') })
    const run = () => works.bill('03', { contractId: [contract] })
    await run()
    await works.attend(stays, '2026-03-07', { contractId: [contract], attendanceType: 'A' })
    expect((await run()).map(({ err }) => err)).toEqual([
      'It has 1 day too many for Guard at Dock 4. Delete it and run again.',
      expect.stringContaining('Not billed: 01-03-2026 to 31-03-2026.'),
    ])
  })

  it('say when the rates of the contract have changed since, and when the work is gone', async () => {
    const contract = await works.contract()
    const guard = await man(contract, '2026-07-01', '2026-07-31')
    const run = () => works.bill('07', { contractId: [contract] })
    const reprice = (rates: Values) => works.boss.apply('contracts', 'edit', contract, { contractItems: [{ ...works.line, ...rates }] })
    await run()
    const [{ invoiceNo }] = await works.invoices(contract)
    const known = { title: 'Harbour', status: `Invoice ${invoiceNo} exists` }
    const rated = 'The contract has other rates now for Guard at Dock 4.'
    await reprice({ monthlyRate: 25000, oldRate: 21700, from: day('2026-08-01') })
    expect(await run()).toEqual([known])
    await reprice({ monthlyRate: 25000 })
    expect(await run()).toEqual([{ ...known, err: `${rated} Delete it and run again.` }])
    await reprice({ monthlyRate: 25000, oldRate: 21700, from: day('2026-07-16') })
    expect(await run()).toEqual([{ ...known, err: `${rated} Generate arrears.` }])
    await works.bill('08', { contractId: [contract], generateArrear: true, arrearMonth: '07', arrearYear: '2026' })
    expect(await run()).toEqual([known])
    await works.boss.apply('contracts', 'edit', contract, { contractItems: [] })
    expect((await run()).map(({ status }) => status)).toEqual(['Not billed'])
    const [allocation] = await works.boss.list('allocation', { attributes: { customFields: { employeeId: [guard] } } })
    await works.boss.apply('allocation', 'delete', allocation.id)
    expect(await run()).toEqual([{ ...known, err: 'There is no work for it any more. Delete it.' }])
  })

  it('are not made a second time when one was corrected to another customer', async () => {
    const customer = (name: string, locationCode: string, gstIn: string) =>
      make(
        works.boss,
        'partners',
        {
          locationItems: [{ locationCode, state: 'Maharashtra' }],
          gstInItems: [{ gstIn, locationCode: [locationCode], state: 'Maharashtra' }],
          shiftItems: [{ locationCode, shiftCode: 'E', inTime: '0360', outTime: '0840' }],
        },
        { name },
      )
    const [port, sister] = [await customer('Port', 'Dock 4', '27PORT'), await customer('Sister', 'Office', '27SISTER')]
    const contract = await works.contract({ customerId: [port] })
    await man(contract, '2026-07-01', '2026-07-31')
    await works.bill('07', { contractId: [contract] })
    const [{ id, attributes }] = await works.boss.list('invoices', { attributes: { customFields: { contractId: [contract] } } })
    // As the form does it, which gives the lines the only site of the new customer.
    const invoiceItems = attributes.customFields.invoiceItems.map((line: Values) => ({
      ...line,
      designation: [works.guard],
      locationCode: 'Office',
    }))
    await works.boss.apply('invoices', 'edit', id, { customerId: [sister], cgstIn: '27SISTER', invoiceItems })
    const status = `Invoice ${attributes.customFields.invoiceNo} exists`
    expect(await works.bill('07', { contractId: [contract] })).toEqual([{ title: 'Port', status }])
    expect(await works.invoices(contract)).toHaveLength(1)
  })

  it('are as they were when they are given back, also where both customers have a site of the same name', async () => {
    const [mill, sister] = [
      await customerAt('Mill', { Office: 'Maharashtra', Gate: 'Maharashtra', Plant: 'Goa' }),
      await customerAt('Sister', { Office: 'Maharashtra' }),
    ]
    const contractItems = ['Office', 'Plant'].map((locationCode) => ({ ...works.line, locationCode }))
    const contract = await works.contract({ customerId: [mill], contractItems })
    for (const { locationCode } of contractItems) await man(contract, '2026-07-01', '2026-07-31', { locationCode })
    const run = async () => (await works.bill('07', { contractId: [contract] })).map(({ status, err }) => [status, err])
    const invoiceItems = [{ locationCode: 'Office', designation: [works.guard], attendanceDays: 31, monthlyRate: 21700 }]
    const terms = { month: '07', year: '2026', workingDays: 31, customerId: [mill], contractId: [contract] }
    await make(works.boss, 'invoices', { ...terms, cgstIn: 'Mill Maharashtra', cBillingState: 'Maharashtra', invoiceItems })
    await run()
    const ids = (await works.boss.list('invoices', { attributes: { customFields: { contractId: [contract] } } })).map(
      ({ id }: { id: number }) => id,
    )
    const made = await works.invoices(contract)
    const parties = (invoices: any[]) => invoices.map(({ cgstIn, invoiceItems: [line] }) => [cgstIn.id, line.locationCode.id])
    const exist = made.map(({ invoiceNo }) => [`Invoice ${invoiceNo} exists`, undefined])

    await works.boss.apply('invoices', 'edit', ids, { customerId: [sister] })
    expect(parties(await works.invoices(contract))).toEqual(Array(2).fill(['Sister Maharashtra', 'Office']))
    // The second customer may see his invoices, and learns nothing of the first.
    for (const { attributes } of await works.boss.list('invoices', { id: ids })) expect(attributes).not.toHaveProperty('firstParties')
    expect(await run()).toEqual(exist)
    await works.boss.apply('invoices', 'edit', ids, { customerId: [mill] })
    expect(await works.invoices(contract)).toEqual(made)
    expect(await run()).toEqual(exist)
    const [generated, written] = ids
    // Former versions did not note his GSTIN, and the state tells it.
    await works.boss.apply('invoices', 'edit', generated, { customerId: [sister] })
    await test.system.db.rows(`update applications.docs set attributes = attributes #- '{firstParties,cgstIn}' where id = $1`, [generated])
    await works.boss.apply('invoices', 'edit', generated, { customerId: [mill] })
    expect(await works.invoices(contract)).toEqual(made)
    // The one that was written by hand stands for its site alone.
    await works.boss.apply('invoices', 'edit', written, { customerId: [sister] })
    await works.boss.apply('invoices', 'delete', generated)
    expect((await run()).map(([status]) => status)).toEqual([exist[0]![0], 'Created'])
  })

  it('tell the firm of the customer whom they are corrected to nothing of the one before', async () => {
    const { boss, line } = works
    const sister = await test.signUp('sister-firm')
    const customerId = [await make(boss, 'partners', { groups: ['customers'], bxhandle: 'sister-firm' }, { name: 'Sister' })]
    const view = { id: 'view', sharedGroups: ['customers'], sharedPermissions: 'env.partner.id == customerId[0].id' }
    const edits = { [`folders.folder.${boss.businessId}.invoices.txn`]: { view } }
    await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
    const contract = await make(
      boss,
      'contracts',
      { customerId: [works.customer], contractPeriod: period('2026-01-01', null), contractItems: [line] },
      { name: 'Harbour' },
    )
    await works.bill('07', { contractId: [contract], expectedAttendance: true })
    const [{ id }] = await boss.list('invoices', { attributes: { customFields: { contractId: [contract] } } })
    await boss.apply('invoices', 'edit', id, { customerId })
    const seen = await sister.list(`invoices__${boss.businessId}`)
    expect(seen).toMatchObject([{ id, name: 'Sister', attributes: { customFields: { contractId: [{ id: contract }] } } }])
    expect(JSON.stringify(seen)).not.toMatch(/Harbour|Dock 4/)
  })

  it('are not made a second time when they are given back and nobody knows the sites of their lines any more', async () => {
    const [mill, sister] = [await customerAt('Weaver', { Hall: 'Goa', Yard: 'Kerala' }), await customerAt('Dyer', { Vat: 'Goa' })]
    const contract = await works.contract({
      customerId: [mill],
      contractItems: ['Hall', 'Yard'].map((locationCode) => ({ ...works.line, locationCode })),
    })
    for (const locationCode of ['Hall', 'Yard']) await man(contract, '2026-07-01', '2026-07-31', { locationCode })
    const run = async () => (await works.bill('07', { contractId: [contract] })).map(({ status }) => status)
    await run()
    const found = await works.boss.list('invoices', { attributes: { customFields: { contractId: [contract] } } })
    const [corrected, rewritten] = found.map(({ id }: { id: number }) => id)
    const exist = (await works.invoices(contract)).map(({ invoiceNo }) => `Invoice ${invoiceNo} exists`)
    await works.boss.apply('invoices', 'edit', [corrected, rewritten], { customerId: [sister] })
    // Former versions did not note whose an invoice was.
    await test.system.db.rows(`update applications.docs set attributes = attributes - 'firstParties' where id = $1`, [corrected])
    await works.boss.apply('invoices', 'edit', rewritten, {
      invoiceItems: [{ locationCode: 'Vat', designation: [works.guard], attendanceDays: 3, dailyRate: 700 }],
    })
    await works.boss.apply('invoices', 'edit', [corrected, rewritten], { customerId: [mill] })
    expect((await works.invoices(contract)).map(({ invoiceItems: [line] }) => line.locationCode)).toEqual([undefined, undefined])
    expect(await run()).toEqual(exist)
  })

  it('follow another customer also when several are corrected at once', async () => {
    const { boss, guard } = works
    const customer = (name: string, state: string) => {
      const place = { locationCode: `${name} Gate`, gstIn: `GST ${name}`, state }
      return make(boss, 'partners', { locationItems: [place], gstInItems: [place] }, { name })
    }
    const [near, far] = [await customer('Near', 'Maharashtra'), await customer('Far', 'Kerala')]
    const bill = (name: string, customerId: number, cgstIn: string, cBillingState: string) => {
      const invoiceItems = [{ designation: [guard], qty: 1, dailyRate: 1000, attendanceDays: 10 }]
      const month = { month: '05', year: '2026', workingDays: 31 }
      return make(boss, 'invoices', { ...month, cgstIn, cBillingState, customerId: [customerId], invoiceItems }, { name })
    }
    const ids = [await bill('Near', near, 'GST Near', 'Maharashtra'), await bill('July', far, 'GST Far', 'Kerala')]
    const billed = async () =>
      (await boss.list('invoices', { id: ids })).map(({ name, attributes: { customFields } }: any) => {
        const { cgstIn, cBillingState, cgstAmt, igstAmt } = customFields
        return [name, cgstIn?.id, cBillingState?.id, cgstAmt, igstAmt]
      })
    await boss.apply('invoices', 'edit', ids, { customerId: [near] })
    expect(await billed()).toEqual([
      ['July', 'GST Near', 'Maharashtra', 900, 0],
      ['Near', 'GST Near', 'Maharashtra', 900, 0],
    ])
    await boss.apply('invoices', 'edit', ids, { customerId: [far], cgstIn: 'GST Far' })
    expect(await billed()).toEqual([
      ['July', 'GST Far', 'Kerala', 0, 1800],
      ['Far', 'GST Far', 'Kerala', 0, 1800],
    ])
  })

  it('follow another GSTIN of the same customer, and keep a site that he has renamed since', async () => {
    const { boss, guard } = works
    const places = ['Mill', 'Yard', 'Shed'].map((locationCode, at) => {
      const state = at === 1 ? 'Kerala' : 'Maharashtra'
      return { locationCode, state, gstIn: `GST ${locationCode}` }
    })
    const mill = await make(boss, 'partners', { locationItems: places, gstInItems: places }, { name: 'Mill' })
    const id = await make(boss, 'invoices', {
      ...{ month: '05', year: '2026', workingDays: 31, customerId: [mill], cgstIn: 'GST Mill', cBillingState: 'Maharashtra' },
      invoiceItems: [{ designation: [guard], qty: 1, dailyRate: 1000, attendanceDays: 10, locationCode: 'Shed' }],
    })
    const renamed = places.map((place) => ({ ...place, locationCode: place.locationCode.replace('Shed', 'Hall') }))
    expect(await boss.apply('partners', 'edit', mill, { locationItems: renamed, gstInItems: renamed })).toMatchObject([{ id: mill }])
    const [{ attributes }] = await boss.apply('invoices', 'edit', id, { cgstIn: 'GST Yard' })
    expect(attributes.customFields).toMatchObject({
      cBillingState: { id: 'Kerala' },
      igstAmt: 1800,
      invoiceItems: [{ locationCode: { id: 'Shed' } }],
    })
    const [without] = await boss.apply('invoices', 'edit', id, { cgstIn: null })
    expect(without.attributes.customFields.cgstIn ?? null).toBeNull()
  })

  it('stay as they are when the contract is renewed from a later day', async () => {
    const contract = await works.contract()
    await man(contract, '2026-07-01', '2026-12-31')
    const run = () => works.bill('07', { contractId: [contract] })
    await run()
    const [{ invoiceNo }] = await works.invoices(contract)
    await works.boss.apply('contracts', 'edit', contract, { contractPeriod: period('2026-08-01', null) })
    expect(await run()).toEqual([{ title: 'Harbour', status: `Invoice ${invoiceNo} exists` }])
  })

  it('are a bill of supply where nothing is taxed, until somebody corrects it', async () => {
    const cleaner = await make(works.boss, 'products', { productSubCategory: 'worker' }, { name: 'Cleaner' })
    const contract = await works.contract({ contractItems: [{ ...works.line, designation: [cleaner] }] })
    await man(contract, '2026-07-01', '2026-07-31', { designation: [cleaner] })
    await works.bill('07', { contractId: [contract] })
    const [{ id }] = await works.boss.list('invoices', { attributes: { customFields: { contractId: [contract] } } })
    expect(await works.invoices(contract)).toMatchObject([{ invoiceType: { id: 'billOfSupply' }, totalTaxesAmount: 0 }])
    await works.boss.apply('products', 'edit', cleaner, { taxable: true, gst: 18 })
    await works.boss.apply('invoices', 'edit', id, { workingDays: 31 })
    expect(await works.invoices(contract)).toMatchObject([{ invoiceType: { id: 'taxInvoice' } }])
  })

  it('keep the type that people choose where a firm lets them', async () => {
    const { boss } = await openBilledWorks(test, 'choosing-types')
    const invoiceType = { id: 'invoiceType', label: 'Invoice Type', type: 'select', datasource: 'invoiceType' }
    const edits = { [`folders.folder.${boss.businessId}.invoices.customField.invoiceType`]: invoiceType }
    await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
    await make(boss, 'invoices', { month: '07', year: '2026', invoiceType: 'taxInvoice' })
    const [{ attributes }] = await boss.list('invoices')
    expect(attributes.customFields).toMatchObject({ invoiceType: { id: 'taxInvoice' }, totalTaxesAmount: 0 })
  })

  it('have the type that a rule of the firm gives them', async () => {
    const { boss, contract, bill, invoices } = await openBilledWorks(test, 'own-types')
    const invoiceType = { id: 'invoiceType', label: 'Invoice Type', type: 'select', datasource: 'invoiceType', readonlyExpr: 'true' }
    const ruled = { ...invoiceType, expr: 'invoiceType = {}; invoiceType.id = "billOfSupply"' }
    const edits = { [`folders.folder.${boss.businessId}.invoices.customField.invoiceType`]: ruled }
    await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
    const id = await contract()
    await bill('07', { contractId: [id], expectedAttendance: true })
    expect(await invoices(id)).toMatchObject([{ invoiceType: { id: 'billOfSupply' }, totalTaxesAmount: expect.any(Number) }])
  })

  it('are taxed by the state of the only office, also where nobody has marked it as the head office', async () => {
    const { boss } = works
    const profile = { state: null, locationItems: [{ locationCode: 'Mumbai', state: 'Maharashtra' }] }
    const edits = { [`resources.profile.${boss.businessId}.profile`]: profile }
    await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
    const contract = await works.contract()
    await man(contract, '2026-07-01', '2026-07-31')
    await works.bill('07', { contractId: [contract] })
    const [{ cgstAmt, igstAmt }] = await works.invoices(contract)
    expect([cgstAmt > 0, igstAmt]).toEqual([true, 0])
  })

  it('are refused to who may not, for what is no month, and at a second press', async () => {
    const guard = await joinAs(test, works.boss.businessId, 'Guard', ['team', 'guards'])
    expect(await guard.apply('invoices', 'generateInvoice', null, { month: '07', year: '2026' })).toMatch(/^403 /)
    expect(await works.bill('')).toBe('422 Choose a month and a year.')
    const other = await test.signUp('other-firm')
    const stranger = await make(other, 'contracts', { contractPeriod: period('2026-01-01', null) })
    expect(await works.bill('07', { contractId: [stranger] })).toEqual([])
    const second = await test.system.runs.inTurn(works.boss.businessId, 'invoices', () => works.bill('07'))
    expect(second).toContain('422 Invoices are being made already')
  })
})
