import type { ListReportConfig } from 'core/utils/vyx-reports-core'
import { vyxUtility } from 'core/utils/vyx-utility'
import { openTestServer, type TestServer } from 'server/http/testing'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { day, openWorks, period, type Works } from './testing'

let test: TestServer
let works: Works
beforeAll(async () => {
  test = await openTestServer()
  works = await openWorks(test)
})
afterAll(() => test.close())

async function reportOf(id: string): Promise<Record<string, unknown>[]> {
  const { system } = test
  const tree = await system.settings.treeOf(system.db, works.boss.businessId)
  const config = vyxUtility.getObjectValueByKey(tree, ['resources', 'report', String(works.boss.businessId), id]) as ListReportConfig
  return (await works.boss.post('/reports/view', { config: { ...config, period: { month: '01', year: '2027' } } })).body
}

/** January 2027 has five Sundays and a holiday. Its payroll days, and those of who stays, leaves on the 10th or joins on the 20th. */
const policies: Record<string, [payrollDays: number, stays: number, leaves: number, joins: number]> = {
  daysOfMonthExceptFourRestDaysAndHolidays: [26, 26, 8, 9],
  daysOfMonthExceptWeeklyRestDaysAndHolidays: [25, 25, 8, 9],
  daysOfMonthExceptFourRestDays: [27, 27, 8, 10],
  daysOfMonthExceptWeeklyRestDays: [26, 26, 8, 10],
  daysOfMonth: [31, 31, 10, 12],
  flatNumberOfPayrollDaysEveryMonth: [26, 26, 8, 10],
}
const people = { Stays: {}, Leaves: { dateOfLeaving: day('2027-01-10') }, Joins: { dateOfJoining: day('2027-01-20') } }

it('a day is worth the same to everybody, and register and returns say what the payslips say', async () => {
  const { boss, hire, allocate, contract, holiday, pay } = works
  await holiday('2027-01-26')
  for (const payrollDaysPolicy of Object.keys(policies)) {
    const terms = { payrollDaysPolicy, payrollDays: 26, contractPeriod: period('2027-01-01', null) }
    const contractId = [await contract(terms)]
    for (const [name, dates] of Object.entries(people))
      await allocate(await hire(`${name} ${payrollDaysPolicy}`, dates), '2027-01-01', null, { contractId })
  }
  await pay('01', '2027')
  const payslips: any[] = await boss.list('payslips')
  for (const { id } of payslips) await boss.apply('payslips', 'approve', id)
  const slips = new Map<string, Record<string, any>>(payslips.map(({ name, attributes }) => [name, attributes.customFields]))

  for (const [policy, [payrollDays, ...attended]] of Object.entries(policies)) {
    const own = Object.keys(people).map((name) => slips.get(`${name} ${policy}`)!)
    const days = own.map(({ workingDays, attendanceDays }) => [workingDays, attendanceDays])
    expect(days, policy).toEqual(attended.map((each) => [payrollDays, each]))
    expect(own[0].totalEarnings).toBe(18077.34)
    // The basic salary is paid in whole rupees.
    for (const { totalEarnings, attendanceDays } of own)
      expect(Math.abs(totalEarnings - (18077.34 * attendanceDays) / payrollDays)).toBeLessThan(1)
  }
  const all = await Promise.all(['monthlyConsolidatedSalaryRegister', 'PFStatutoryReportECR', 'esicStatutoryReport'].map(reportOf))
  const [register, fund, insurance] = all.map(
    (rows) => new Map(rows.map((row) => [row['Emp Name'] ?? row['MEMBER NAME'] ?? row['IP Name (Only alphabets and space)'], row])),
  )
  for (const [name, { totalEarnings, attendanceDays, netSalary, pf, esiSalary }] of slips) {
    expect(register.get(name)).toMatchObject({ 'Attendance Days': attendanceDays, 'Gross Income': totalEarnings, 'Net Salary': netSalary })
    expect(fund.get(name)).toMatchObject({ 'GROSS WAGES': totalEarnings, 'EPF_CONTRI REMITTED': pf })
    expect(insurance.get(name)).toMatchObject({ 'Total Monthly Wages': esiSalary })
  }
})
