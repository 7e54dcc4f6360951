/** August 2026 has five Sundays, so 27 of its 31 days are paid. Everybody earns 16,200: 600 a day, and 75 an hour. */
import { readSheet } from 'read-excel-file/node'
import { testEngines } from 'server/db/testing'
import { openTestServer, type TestServer } from 'server/http/testing'
import { period } from 'server/payroll/testing'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openBilledWorks } from './testing'

let test: TestServer
let works: Awaited<ReturnType<typeof openBilledWorks>>
beforeAll(async () => {
  test = await openTestServer({}, testEngines[0])
  works = await openBilledWorks(test)
})
afterAll(() => test?.close())

it('a month of a firm comes out as on paper, and whoever is left out is named', async () => {
  const { boss, firstContract } = works
  const [ended, lapsed] = [
    await works.contract({ contractPeriod: period('2026-01-01', '2026-08-15') }),
    await works.contract({ contractPeriod: period('2025-07-01', '2026-06-30') }),
  ]
  const names = ['Absent', 'Sunday', 'Overtime', 'Ended', 'Lapsed', 'Prolonged', 'Loan', 'Renewed'] as const
  const ids = {} as Record<(typeof names)[number], number>
  for (const name of names) {
    ids[name] = await works.hire(name, { employeeType: 'regular' })
    const salary = { employeeId: [ids[name]], month: '01', year: '2026', basicSalary: 13500 }
    await boss.apply('salarystructure', 'create', null, salary)
    const contractId = [{ Ended: ended, Lapsed: lapsed }[name as string] ?? firstContract]
    await works.allocate(ids[name], '2026-08-01', '2026-08-31', { contractId })
  }
  // With the first record of a month the roster keeps the fifth Sunday as worked.
  await works.attend(ids.Absent, '2026-08-12', { attendanceType: 'A' })
  await works.attend(ids.Absent, '2026-08-30', { attendanceType: 'P' })
  await works.attend(ids.Sunday, '2026-08-09', { attendanceType: 'P' })
  await works.attend(ids.Sunday, '2026-08-30', { attendanceType: 'P' })
  await works.allocate(ids.Overtime, '2026-08-01', '2026-08-31', { run: { shiftCode: 'L', shiftType: 'overtime' } })
  await works.allocate(ids.Prolonged, '2026-08-26', '2027-08-31')
  // His old contract has ended, and nobody has ended his allocation there.
  const former = await works.contract({ contractPeriod: period('2025-08-01', '2026-07-31') })
  await works.allocate(ids.Renewed, '2025-08-01', null, { contractId: [former] })
  await boss.apply('advance', 'create', null, { employeeId: [ids.Loan], month: '08', year: '2026', advance: 5000, emi: 500 })
  const arrear = { employeeId: [ids.Loan], contractId: [firstContract], locationCode: 'Dock 4', designation: [works.guard] }
  const months = { arrearMonth: '07', arrearYear: '2026', month: '08', year: '2026', noOfInstallments: 1 }
  await boss.apply('arrears', 'create', null, { ...arrear, ...months, conveyance: 1000 })

  const since = (contract: number, date: string) => `Contract ${contract} ended on ${date}, and`
  const outcomes = await works.pay('08')
  expect(outcomes.filter(({ err }) => err)).toEqual([
    {
      title: 'Ended',
      status: 'Paid in part',
      err: `${since(ended, '15-08-2026')} he is still allocated. Not paid: 16-08-2026 to 31-08-2026.`,
    },
    { title: 'Lapsed', status: 'Not made', err: `${since(lapsed, '30-06-2026')} he is still allocated.` },
  ])

  const paid: Record<string, unknown> = {}
  for (const name of names) {
    const slip = await works.payslip(ids[name], '08')
    paid[name] = slip && [slip.attendanceDays, slip.overtimeHrs, slip.totalEarnings, slip.totalDeductions, slip.netSalary]
  }
  // Provident fund 12 % of the basic salary, state insurance 1.75 % of all, professional tax by the slabs.
  expect(paid).toEqual({
    Absent: [26, 0, 15600, 1560 + 273 + 200, 13567],
    Sunday: [28, 0, 16800, 1680 + 294 + 200, 14626],
    Overtime: [27, 108, 32400, 1620 + 567 + 200, 30013],
    Ended: [13, 0, 7800, 780 + 137 + 175, 6708],
    Lapsed: undefined,
    Prolonged: [27, 0, 16200, 1620 + 284 + 200, 14096],
    Loan: [27, 0, 16200, 1620 + 284 + 200 + 500, 13596],
    Renewed: [27, 0, 16200, 1620 + 284 + 200, 14096],
  })

  const customFields = { month: '08', year: '2026' }
  const { body } = await boss.post('/exports/getExcelRegister', { params: { userInputValues: { attributes: { customFields } } } })
  const lines = await readSheet((await test.server.inject(new URL(body.oneUrl).pathname)).rawPayload)
  const headings = lines.find(([first]) => first === 'SL. No')!
  const column = (name: string) => headings.indexOf(name)
  const signed = lines.filter(([first]) => typeof first === 'number')
  expect(signed.map((line) => [line[1], line[column('Loan')], line[column('Net Pay')]]).sort()).toEqual([
    ['Absent', 0, 13567],
    ['Ended', 0, 6708],
    ['Loan', 0, 982],
    ['Loan', 500, 13596],
    ['Overtime', 0, 30013],
    ['Prolonged', 0, 14096],
    ['Renewed', 0, 14096],
    ['Sunday', 0, 14626],
  ])
  expect(lines.at(-1)![column('Net Pay')]).toBe(107684)

  expect(await works.bill('08')).toEqual([
    {
      title: 'Harbour',
      status: 'Not billed',
      err: `${since(ended, '15-08-2026')} 1 person is still allocated. Not billed: 16-08-2026 to 31-08-2026.`,
    },
    {
      title: 'Harbour',
      status: 'Not billed',
      err: `${since(lapsed, '30-06-2026')} 1 person is still allocated. Not billed: 01-08-2026 to 31-08-2026.`,
    },
    { title: 'Harbour', status: 'Created', err: '' },
    { title: 'Harbour', status: 'Created', err: '' },
  ])
  const billed = async (contract: number) =>
    (await works.invoices(contract)).map(({ invoiceItems: [line], netPayable }) => [
      line.attendanceDays,
      line.overtimeHrs,
      line.amount,
      netPayable,
    ])
  // 700 a day and 87.50 an hour, 8 % for the service, 18 % tax.
  expect(await billed(firstContract)).toEqual([[162, 108, 122850, 156560.04]])
  expect(await billed(ended)).toEqual([[13, 0, 9100, 11597.04]])
})
