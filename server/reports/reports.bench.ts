/** Reports over 100,000 payslips of 5,000 people. */
import type { ListReportConfig } from 'core/utils/vyx-reports-core'
import { vyxUtility } from 'core/utils/vyx-utility'
import { findSession } from 'server/accounts/sessions'
import { openTestServer } from 'server/http/testing'
import { openFolder } from 'server/records/folder'
import { listRecords } from 'server/records/list'
import { store } from 'server/records/testing'
import { bench, describe } from 'vitest'
import { exportReport, readTable, viewReport } from '.'

const test = await openTestServer()
const { system } = test
const { businessId, session: key } = await test.signUp('manypayslips')
const session = (await findSession(system, key))!
const people = await store(
  test,
  businessId,
  'employees',
  Array.from({ length: 5000 }, (_, at) => ({ name: `Guard ${at}`, customFields: { employeeName: `Guard ${at}`, pfNo: `PF ${at}` } })),
)
const now = vyxUtility.translateDateToBusinessTimezone(new Date(), session.timezone)
const pay = {
  month: String(now.getMonth() + 1).padStart(2, '0'),
  year: String(now.getFullYear()),
  payslipStatus: 'approved',
  payslipType: 'regular',
  ...{ basicSalary: 11870, da: 100, hra: 5, totalEarnings: 18424.8, pf: 1576, esi: 30, netSalary: 15000, attendanceDays: 25 },
}
await system.db.rows(
  `insert into applications.docs (id, owner_business_id, type, name, txn_date, attributes)
   select nextval('applications.ids'), $1, 'payslips', '', now(),
     jsonb_build_object('customFields', $2::jsonb || jsonb_build_object('employeeId', jsonb_build_array(($3::bigint[])[1 + n % 5000])))
   from generate_series(1, 100000) as n`,
  [businessId, JSON.stringify(pay), people],
)
await system.db.rows('vacuum analyze applications.docs')

const tree = await system.settings.treeOf(system.db, businessId)
const register = vyxUtility.getObjectValueByKey<ListReportConfig>(tree, [
  'resources',
  'report',
  String(businessId),
  'monthlyConsolidatedSalaryRegister',
])!
const withoutTotals = { ...register, projections: { cols: register.projections!.cols.map((column) => ({ ...column, agg: false })) } }
const view = (config: ListReportConfig, offset = 0) => viewReport(system, session, config, { offset, limit: 100 }, 'bench')
const payslips = await openFolder(system, session, 'payslips')
const columns = { template: 'grid', projections: { basicSalary: { visible: true, includeInSubTotal: true } } }
const table = (filters: object) => readTable(system, session, payslips, { ...columns, ...filters }, { offset: 0, limit: 500 }, 'bench')
const some = (count: number) => ({ ...register, filters: `${register.filters} and id <= ${people.at(-1)! + count}` })
const csv = (config: ListReportConfig) => exportReport(system, session, config, { exportType: 'csv' }, 'bench')

describe('a page of 100,000 records', () => {
  bench('of a report', async () => void (await view(withoutTotals)))
  bench('of the list', async () => void (await listRecords(system, session, payslips, { filters: {}, page: { offset: 0, limit: 100 } })))
})

describe('totals of 100,000 records', () => {
  bench('21 of a report, with its page', async () => void (await view(register)))
  bench('a bare sum', async () => {
    await system.db.rows(
      `select sum((attributes #>> '{customFields,basicSalary}')::numeric) from applications.docs where owner_business_id = $1 and type = 'payslips'`,
      [businessId],
    )
  })
})

describe('a page of a report', () => {
  bench('the last', async () => void (await view(register, 99_900)))
  bench('the first', async () => void (await view(register)))
})

describe('an export', () => {
  bench('of 20,000 rows', async () => void (await csv(some(20_000))), { iterations: 2 })
  bench('of 2,000 rows', async () => void (await csv(some(2000))), { iterations: 2 })
})

describe('a page of a table', () => {
  bench('in groups', async () => void (await table({ groupBy: 'attributes.customFields.employeeId.name' })))
  bench('without', async () => void (await table({})))
})
