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

it('is decided by the office, also where a clerk who was hired herself edits the applicants', async () => {
  const boss = await test.signUp('hirers')
  const { recruitment } = (await boss.post('/shells/business-env-list', {})).body.result[0].bsettings.folders.folder[boss.businessId]
  for (const id of ['edit', 'view']) recruitment.txn[id].permissions = 'env.employee.groups contains "team"'
  await configure(test, boss.businessId, { folders: { recruitment } })
  const hire = async (name: string) => {
    const [{ id }] = await boss.apply('recruitment', 'create', null, { applicantName: name, department: 'sales' })
    const [{ attributes }] = await boss.apply('recruitment', 'approve', id)
    return [id, attributes.customFields.employeeId[0].id]
  }
  const [[own, mina], [other]] = [await hire('Mina'), await hire('Asha')]
  await boss.apply('employees', 'edit', mina, { name: 'mina', password: 'secret-2' })
  const clerk = test.client()
  await clerk.post('/dologin', { bxhandle: 'hirers', employeeName: 'mina', password: 'secret-2' })

  expect(await clerk.apply('recruitment', 'edit', own, { employeeType: 'regular' })).toBe('403 Employee Type cannot be changed.')
  expect(await clerk.apply('recruitment', 'edit', own, { bankAcNo: '5' })).toMatchObject([{ id: own }])
  expect(await clerk.apply('recruitment', 'edit', other, { employeeType: 'regular' })).toMatchObject([{ id: other }])
  expect(await boss.apply('recruitment', 'edit', own, { employeeType: 'regular' })).toMatchObject([{ id: own }])
})
