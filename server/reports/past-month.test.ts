import { payslipReports } from 'core/brxl/templates/folders/starter-folders/payslip-reports'
import type { ListReportConfig, ReportPeriod } from 'core/utils/vyx-reports-core'
import { vyxUtility } from 'core/utils/vyx-utility'
import { migrations } from 'server/db/migrate'
import { pdfTexts } from 'server/documents/testing'
import { openTestServer, type TestServer } from 'server/http/testing'
import { day, openWorks, type Works } from 'server/payroll/testing'
import { store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'

const august = { month: '08', year: '2026' }

let test: TestServer
let works: Works
beforeAll(async () => {
  // Returns are due in the month after.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-09-02T10:00:00+05:30') })
  test = await openTestServer()
  works = await openWorks(test)
})
afterAll(() => {
  vi.useRealTimers()
  return test.close()
})

const seeded = async (id: string): Promise<ListReportConfig> => {
  const tree = await test.system.settings.treeOf(test.system.db, works.boss.businessId)
  return vyxUtility.getObjectValueByKey(tree, ['resources', 'report', String(works.boss.businessId), id]) as ListReportConfig
}
const view = async (id: string, period?: ReportPeriod) =>
  (await works.boss.post('/reports/view', { config: { ...(await seeded(id)), period } })).body
const exported = async (id: string, exportParams: object, period = august) => {
  const { body } = await works.boss.post('/reports/export', { config: { ...(await seeded(id)), period }, exportParams })
  const { rawPayload } = await test.server.inject({ url: new URL(body.url).pathname })
  return { name: body.file as string, content: rawPayload, text: rawPayload.toString() }
}
const portalFile = { exportType: 'csv', csvDelimeter: '', csvSeperator: '#~#' }

describe('the month of August 2026', () => {
  beforeAll(async () => {
    const { hire, allocate, pay, boss } = works
    await allocate(await hire('Ravi'), '2026-08-01')
    const left = await hire('Left', { reasonOfLeavingForEsi: '2', dateOfLeaving: day('2026-08-15') })
    await allocate(left, '2026-08-01', '2026-08-15')
    await pay('08')
    for (const { id } of await boss.list('payslips')) await boss.apply('payslips', 'approve', id)
  })

  it('is filed later: fund, insurance, registers and attendance', async () => {
    // 12,345 and 1,310 of dearness allowance: 12 % are 1,638.60.
    expect(await view('PFStatutoryReportECR', august)).toMatchObject([{ 'EPF WAGES': 13655, 'EPF_CONTRI REMITTED': 1639 }, {}])
    const [stayed, left] = await view('esicStatutoryReport', august)
    expect([stayed, left].map((row) => [row['Reason Code for Zero Workings days'], row['Last Working Day']])).toEqual([
      ['0', null],
      ['2', day('2026-08-15')],
    ])
    expect(await view('monthlyConsolidatedSalaryRegister', august)).toMatchObject([{ 'sum[Attendance Days]': 40 }, {}])
    expect(await view('contractWiseMonthlySalaryRegister', august)).toMatchObject([{ 'sum[Attendance Days]': 40 }, {}])
    expect(await view('monthlyAttendanceRegister', august)).toMatchObject([{ month: '08' }, { month: '08' }])
    expect(await view('pfStatutoryReportExitMembers', august)).toHaveLength(1)
    expect(await view('PFStatutoryReportECR', { ...august, month: '07' })).toEqual([])
    expect(await view('PFStatutoryReportECR', { ...august, month: '13' })).toEqual({ message: 'Please choose a month and a year.' })
  })

  it('stands in the heading and the name of each file, but not in what a portal reads', async () => {
    const statement = await exported('ESICMonthlyStatement', { exportType: 'csv' })
    expect(statement.name).toMatch(/^ESIC_Monthly_Statement_August_2026_/)
    expect(statement.text).toMatch(/^\ufeff"ESIC Monthly Statement, August 2026"\r\n"Business Name : works Ltd"/)
    const register = await exported('monthlyAttendanceRegister', { exportType: 'pdf' })
    expect((await pdfTexts(register.content))[0]).toContain('Attendance Register, August 2026')
    const fund = await exported('PFStatutoryReportECR', portalFile)
    expect(fund.name).toMatch(/^PF_Statutory_Report_ECR_August_2026_.*\.txt$/)
    expect(fund.text).toMatch(/^#~#Ravi#~#18077#~#13655#~#13655#~#13655#~#1639#~#1137#~#502#~#0#~#0\r\n/)
  })

  it('is found from the empty one that follows', async () => {
    const last = async (id: string) =>
      (await works.boss.post('/reports/lastPeriod', { config: { ...(await seeded(id)), period: { ...august, month: '09' } } })).body.period
    expect(await view('PFStatutoryReportECR')).toEqual([])
    expect(await last('PFStatutoryReportECR')).toEqual(august)
    expect(await last('PFStatutoryReportArrears')).toBeUndefined()
  })
})

it('both registers of salaries have everybody, also who works for no contract, and arrears', async () => {
  const { hire, allocate, boss, pay, guard, firstContract } = works
  const [posted, clerk] = [await hire('Posted'), await hire('Clerk', { employeeType: 'regular', groups: ['team'] })]
  const months = { month: '06', year: '2026' }
  for (const employeeId of [[posted], [clerk]])
    await boss.apply('salarystructure', 'create', null, { employeeId, ...months, basicSalary: 13000 })
  await allocate(posted, '2026-06-01', '2026-06-30')
  const place = { contractId: [firstContract], locationCode: 'Dock 4', designation: [guard] }
  const arrear = { ...months, arrearMonth: '05', arrearYear: '2026', noOfInstallments: 1, conveyance: 1000 }
  await boss.apply('arrears', 'create', null, { employeeId: [posted], ...place, ...arrear })
  await boss.apply('advance', 'create', null, { employeeId: [posted], ...months, advance: 900, emi: 300 })
  await boss.apply('reimbursements', 'create', null, { employeeId: [posted], ...months, otherIncome: 250 })
  await works.attend(posted, '2026-06-10', { attendanceType: 'A' })
  await pay('06', '2026', { employeeId: [posted, clerk] })
  for (const { id } of await boss.list('payslips', { attributes: { customFields: { month: '06' } } }))
    await boss.apply('payslips', 'approve', id)

  const byContract = await view('contractWiseMonthlySalaryRegister', months)
  const byPerson = await view('monthlyConsolidatedSalaryRegister', months)
  const linesOf = (register: any[]) => register.map((row) => [row['Emp Name'], row['Location Code'], row['Gross Income']]).sort()
  const everybody = [
    ['Clerk', null, 15600],
    ['Posted', 'Dock 4', 1000],
    ['Posted', 'Dock 4', 15250],
  ]
  expect(linesOf(byContract)).toEqual(everybody)
  for (const total of ['sum[Gross Income]', 'sum[Net Salary]']) expect([total, byContract[0][total]]).toEqual([total, byPerson[0][total]])

  // Payslips from before had lines for the work under contracts only.
  const { db } = test.system
  await db.rows(`update applications.docs set attributes = attributes #- '{customFields,contractSalaryItems}'
    where type = 'payslips' and attributes #>> '{customFields,month}' = '06'
      and (attributes #>> '{customFields,payslipType}' = 'arrear' or attributes #>> '{customFields,employeeId,0}' = '${clerk}')`)
  expect(await view('contractWiseMonthlySalaryRegister', months)).toHaveLength(1)
  await db.rows(migrations().find(({ name }) => name.endsWith('-lines-of-payslips'))!.sql)
  const again = await view('contractWiseMonthlySalaryRegister', months)
  expect([linesOf(again), again[0]['sum[Net Salary]']]).toEqual([everybody, byPerson[0]['sum[Net Salary]']])
})

it('older firms get the register and the return of state insurance as they are now, but for what they have changed', async () => {
  const { businessId } = works.boss
  const store = (id: string, value: object) =>
    test.system.db.rows(
      `update applications.settings set value = $3 where owner_business_id = $1 and setting_type = 'report' and entry_id = $2`,
      [businessId, id, JSON.stringify(value)],
    )
  const [register, insurance] = await Promise.all(['monthlyConsolidatedSalaryRegister', 'esicStatutoryReport'].map(seeded))
  const before: Record<string, object> = {
    Designation: { expr: 'employeeId.designation.id', type: 'number' },
    ESI: { header: 'ESI(1.75%)' },
  }
  const cols = register.projections!.cols.map((column) => ({ ...column, ...before[column.header] }))
  await store('monthlyConsolidatedSalaryRegister', { ...register, projections: { cols } })
  const filters = 'payslipStatus == "approved" and month == getCurrentMonth() and year == getCurrentYear()'
  await store('esicStatutoryReport', { ...insurance, filters })
  const own = { ...insurance, filters: `${filters} and esi > 0`, projections: { cols: [{ header: 'ESI(1.75%)', expr: 'esi + 1' }] } }
  await store('ESICMonthlyStatement', own)
  const { sql } = migrations().find(({ name }) => name.endsWith('-registers-and-insurance'))!
  for (const statement of sql.split(/;\n/).filter((text) => text.trim())) await test.system.db.rows(statement)
  const ids = ['monthlyConsolidatedSalaryRegister', 'esicStatutoryReport', 'ESICMonthlyStatement']
  expect(await Promise.all(ids.map(seeded))).toEqual([register, insurance, own])
})

describe('the file of the provident fund', () => {
  const july = { month: '07', year: '2026' }
  const cases = [
    // Without allowance and below the limit; with one; above the limit; lifted; lifted, but restricted to 17,000 by the contract.
    { basicSalary: 11870, da: 0, epsSalary: 11870, pf: 1424, wages: ['11870', '11870'] },
    { basicSalary: 11870, da: 1259.62, epsSalary: 13129.62, pf: 1576, wages: ['13130', '13130'] },
    { basicSalary: 16000, da: 2000, epsSalary: 15000, pf: 1800, wages: ['15000', '15000'] },
    { basicSalary: 18000, da: 2003, epsSalary: 15000, pf: 2400, wages: ['20003', '15000'] },
    { basicSalary: 18000, da: 2003, epsSalary: 15000, pf: 2040, wages: ['17000', '15000'] },
    // 1,500.53 and 1,499.47: the nearest rupee would give 1,500 and 1,500.
    { basicSalary: 12000, da: 504.4, epsSalary: 12504.4, pf: 1501, wages: ['12505', '12504'] },
    { basicSalary: 12000, da: 495.6, epsSalary: 12495.6, pf: 1499, wages: ['12495', '12495'] },
  ]

  it.each(['regular', 'arrear'])('has the wages of which 12 %% were taken, for %s payslips', async (payslipType) => {
    const { businessId } = works.boss
    const slips = cases.map(({ wages: _wages, ...pay }) => ({
      customFields: { ...july, payslipStatus: 'approved', payslipType, advance: 500, ...pay },
    }))
    await store(test, businessId, 'payslips', slips)
    const [id, first] = payslipType === 'regular' ? ['PFStatutoryReportECR', 3] : ['PFStatutoryReportArrears', 2]
    const { text } = await exported(id, portalFile, july)
    const lines = text
      .split('\r\n')
      .map((line) => line.split('#~#'))
      .filter((line) => line.length > 5 && !line.includes('UAN'))
    const columns = payslipType === 'regular' ? lines : lines.map((line) => line.slice(1))
    expect(columns.map((line) => line.slice(first, first + 2))).toEqual(cases.map(({ wages }) => wages))
    for (const [at, { pf }] of cases.entries()) expect(Math.round(Number(columns[at][first]) * 0.12)).toBe(pf)
    if (payslipType === 'regular') expect(columns.map((line) => line.at(-1))).toEqual(cases.map(() => '0'))
  })

  it('is mended in the copies of older firms, but for columns of their own', async () => {
    const { businessId } = works.boss
    const delivered = payslipReports().filter(({ id }) => ['PFStatutoryReportECR', 'PFStatutoryReportArrears'].includes(id))
    const before: Record<string, string> = {
      ...{ 'EPF WAGES': 'basicSalary', 'EPS WAGES': 'epsSalary', 'EDLI WAGES': 'epsSalary', 'REFUND OF ADVANCES': 'advance' },
      ...{ 'ARREAR EPF WAGES': 'basicSalary', 'ARREAR EPS WAGES': 'epsSalary', 'ARREAR EDLI WAGES': 'epsSalary' },
    }
    const keep = async (id: string, value: object) =>
      test.system.db.rows(
        `update applications.settings set value = $3 where owner_business_id = $1 and setting_type = 'report' and entry_id = $2`,
        [businessId, id, JSON.stringify(value)],
      )
    for (const { id, value } of delivered as { id: string; value: ListReportConfig }[]) {
      const cols = value.projections!.cols.map((column) => ({ ...column, expr: before[column.header] ?? column.expr }))
      await keep(id, { ...value, projections: { cols } })
    }
    const own = { title: 'Own', projections: { cols: [{ header: 'EPF WAGES', expr: 'basicSalary + da' }] } }
    await keep('PFMonthlyStatement', own)
    await test.system.db.rows(migrations().find(({ name }) => name.endsWith('-wages-of-the-fund'))!.sql)
    for (const { id, value } of delivered) expect(await seeded(id)).toEqual(value)
    expect(await seeded('PFMonthlyStatement')).toEqual(own)
  })
})
