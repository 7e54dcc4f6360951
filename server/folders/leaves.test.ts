import { testEngines } from 'server/db/testing'
import { openTestServer, type TestServer } from 'server/http/testing'
import { day, openWorks, period, type Works } from 'server/payroll/testing'
import { store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

describe.each(testEngines)('a leave on %s', (engine) => {
  let test: TestServer
  let works: Works
  let asha: number
  beforeAll(async () => {
    test = await openTestServer({}, engine)
    works = await openWorks(test)
    asha = await works.hire('Asha')
  })
  afterAll(() => test?.close())

  const leavePeriod = period('2026-08-10', '2026-08-12')

  it('is somebody’s, and is approved only for days', async () => {
    const { boss } = works
    const create = (values: object, name = 'Asha') => boss.apply('leaves', 'create', null, { name, ...values })
    expect(await create({ leavePeriod })).toBe('422 Employee is missing.')
    expect(await create({ employeeId: [], leavePeriod })).toBe('422 Employee is missing.')
    expect(await create({ employeeId: [asha], leaveStatus: 'approved' })).toBe('422 Leave Period is missing.')
    const [made] = await create({ employeeId: [asha] })
    expect(await boss.apply('leaves', 'approve', made.id, {})).toBe('422 Leave Period is missing.')
    expect(await boss.apply('leaves', 'edit', made.id, { employeeId: [] })).toBe('422 Employee is missing.')
    await boss.apply('leaves', 'edit', made.id, { leavePeriod })
    expect(await boss.apply('leaves', 'approve', made.id, {})).toMatchObject([{ id: made.id }])
    await boss.apply('leaves', 'delete', made.id, {})
  })

  it('of nobody from before is renamed and rejected, and never approved', async () => {
    const { boss } = works
    const [old] = await store(test, boss.businessId, 'leaves', [{ name: 'Old', customFields: { leaveStatus: 'created', leavePeriod } }])
    expect(await boss.apply('leaves', 'edit', old, { name: 'Older' })).toMatchObject([{ name: 'Older' }])
    expect(await boss.apply('leaves', 'approve', old, {})).toBe('422 Employee is missing.')
    expect(await boss.apply('leaves', 'reject', old, {})).toMatchObject([{ id: old }])
  })

  it('that a sheet did not show refuses what is entered there, and nothing else', async () => {
    const { boss } = works
    const place = { contractId: [works.firstContract], designation: [works.guard], locationCode: 'Dock 4' }
    const leave = (first: string, last: string) => ({
      doctypeId: 'leaves',
      userInput: {
        attributes: { customFields: { employeeId: [asha], leaveType: 'A', leaveStatus: 'approved', leavePeriod: period(first, last) } },
      },
    })
    const absence = (date: string) => ({
      doctypeId: 'attendance',
      userInput: {
        txnDate: day(date),
        attributes: { customFields: { employeeId: [asha], ...place, attendanceType: 'A', shiftCode: 'E' } },
      },
    })
    const send = async ({ userInput, ...entry }: ReturnType<typeof leave> | ReturnType<typeof absence>, more = {}) => {
      const { body } = await boss.post('/txn/apply', [{ ...entry, txnId: 'create', id: null, userInput: { ...userInput, ...more } }])
      return body[0] ? 'stored' : body.at(-1).message[0].err
    }
    await works.leave(asha, '2026-08-10T09:00:00+05:30', '2026-08-12T18:00:00+05:30')
    const fromSheet = { showedNoLeave: true }
    const refusal = expect.stringMatching('A leave was entered')
    expect(await send(leave('2026-08-12', '2026-08-14'), fromSheet)).toEqual(refusal)
    expect(await send(leave('2026-08-08', '2026-08-10'), fromSheet)).toEqual(refusal)
    expect(await send(absence('2026-08-10'), fromSheet)).toEqual(refusal)
    expect(await send(absence('2026-08-13'), fromSheet)).toBe('stored')
    expect(await send(absence('2026-08-10'))).toBe('stored')
    expect(await send(leave('2026-08-11', '2026-08-11'))).toBe('stored')

    const [one, other] = await Promise.all([1, 2].map(() => send(leave('2026-08-20', '2026-08-20'), fromSheet)))
    expect([one, other].sort()).toEqual([refusal, 'stored'])
  })
})
