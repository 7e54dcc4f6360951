import { openTestServer, type TestServer } from 'server/http/testing'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { openWorks } from './testing'

let test: TestServer
beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2027-03-29T10:00:00+05:30') })
  test = await openTestServer()
})
afterAll(() => {
  vi.useRealTimers()
  return test.close()
})

it('says when a month is paid by a salary that was changed after it', async () => {
  const { boss, hire, allocate, pay } = await openWorks(test)
  const [guard, own] = [await hire('Ravi'), await hire('Asha')]
  for (const id of [guard, own]) await allocate(id, '2027-03-01')
  await boss.apply('salarystructure', 'create', null, { employeeId: [own], month: '01', year: '2027', basicSalary: 12000 })
  const created = [
    { title: 'Ravi', status: 'Created' },
    { title: 'Asha', status: 'Created' },
  ]
  const updated = created.map((row) => ({ ...row, status: 'Updated', err: '' }))
  expect(await pay('03', '2027')).toEqual(created)
  vi.setSystemTime(new Date('2027-04-01T10:00:00+05:30'))
  const [{ id }] = await boss.list('salarystructuregroups')
  await boss.apply('salarystructuregroups', 'edit', id, { basicSalary: 13500 })
  const err = `Salary Structure Group ${id} was changed on 01-04-2027, and March 2027 is computed by what it says now. If that is meant for later months only, enter the old amounts, run again, and then enter the new ones.`
  expect(await pay('03', '2027')).toEqual([{ title: 'Guard', status: 'To check', err }, ...updated])
  expect(await pay('03', '2027', { employeeId: [own] })).toEqual([{ title: 'Asha', status: 'Updated' }])
  expect(await pay('04', '2027')).toEqual(created)
})
