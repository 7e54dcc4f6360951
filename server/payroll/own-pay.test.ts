import { openTestServer, type TestServer } from 'server/http/testing'
import { configure, joinAs } from 'server/records/testing'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { openWorks } from './testing'

let test: TestServer
beforeAll(async () => {
  test = await openTestServer()
})
afterAll(() => test?.close())

const terms = {
  employeeType: 'regular',
  dateOfJoining: '2020-01-01',
  dateOfLeaving: '2028-01-01',
  pfDeduct: false,
  esiDeduct: false,
  esiPercentage: 0.01,
  weeklyRestPolicyItems: [{ weeklyRestPolicy: 'everyMonday' }],
}

it('is decided by the office, also for those who edit their own record', async () => {
  const works = await openWorks(test)
  const { businessId } = works.boss
  const values = { employeeType: 'dailyWager', pfDeduct: true, esiDeduct: true, city: 'Pune' }
  const ravi = await joinAs(test, businessId, 'Ravi', ['team', 'guards'], values)
  const clerk = await joinAs(test, businessId, 'Clerk', ['team'], values)
  await works.allocate(ravi.employeeId, '2026-06-01')

  for (const [id, value] of Object.entries({ ...terms, designation: [works.guard] }))
    expect([id, await ravi.apply('employees', 'edit', ravi.employeeId, { [id]: value })]).toEqual([
      id,
      expect.stringContaining('cannot be changed'),
    ])
  expect(await ravi.apply('employees', 'edit', ravi.employeeId, { ...values, city: 'Goa', bankAcNo: '5' })).toMatchObject([
    { id: ravi.employeeId },
  ])
  await works.pay('06')
  expect((await works.payslip(ravi.employeeId, '06')).pf).toBeGreaterThan(0)

  const tree = await test.system.settings.treeOf(test.system.db, businessId)
  const folder = structuredClone((tree.folders.folder as any)[businessId].employees)
  for (const id of ['edit', 'view']) folder.txn[id].permissions = 'env.employee.groups contains "team"'
  await configure(test, businessId, { folders: { employees: folder } })
  expect(await clerk.apply('employees', 'edit', ravi.employeeId, terms)).toMatchObject([{ id: ravi.employeeId }])
  expect(await clerk.apply('employees', 'edit', clerk.employeeId, { pfDeduct: false })).toContain('cannot be changed')
})
