import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { findSession } from 'server/accounts/sessions'
import { testEngines } from 'server/db/testing'
import { openTestServer, type TestServer } from 'server/http/testing'
import { day, make, openWorks, period, type Works } from 'server/payroll/testing'
import { openFolder } from 'server/records/folder'
import { configure, joinAs } from 'server/records/testing'
import type { Turn } from 'server/runs'
import type { System } from 'server/system'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { fillMonth } from '.'

const august = { month: 8, year: '2026' }

describe.each(testEngines)('the roster on %s', (engine) => {
  let test: TestServer
  let works: Works

  beforeAll(async () => {
    test = await openTestServer({}, engine)
    works = await openWorks(test)
  })
  afterAll(() => test?.close())

  /** Asks as the roster does. */
  const history = (client: { post: Works['boss']['post'] }, alcIds: unknown[], month: object = august) =>
    client.post('/txn/apply', {
      doctypeId: 'allocation',
      txnId: 'attendanceAndLeaves',
      id: alcIds[0],
      userInput: { id: alcIds[0], alcIds, ...month },
    })

  describe('attendance and leaves', () => {
    it('come for the rows that were asked, each day once', async () => {
      const { boss } = works
      const ravi = await works.hire('Ravi')
      const anil = await works.hire('Anil')
      const rows = [await works.allocate(ravi, '2026-07-01', null), await works.allocate(anil, '2026-08-01')]
      const record = await works.attend(ravi, '2026-08-05', { attendanceType: 'P', outTime: '0900' })
      await works.attend(ravi, '2026-09-01', { attendanceType: 'A' })
      await works.attend(ravi, '2026-08-06', { attendanceExceptionType: 'monthlyAttendance' })
      const leave = await works.leave(anil, '2026-07-30T09:00:00+05:30', '2026-08-02T18:00:00+05:30')
      await works.leave(anil, '2026-08-10T00:00:00+05:30', '2026-08-10T18:00:00+05:30', { leaveStatus: 'created' })

      const { body } = await history(boss, [rows[1], 99_999_999, rows[0], 'new_1'])
      expect(body.map(({ id, attRows, leaveRows }: any) => [id, attRows.length, leaveRows.length])).toEqual([
        [rows[1], 0, 1],
        [99_999_999, 0, 0],
        [rows[0], 1, 0],
        ['new_1', 0, 0],
      ])
      expect(body[2].attRows[0]).toEqual({
        id: record,
        type: 'attendance',
        txnDate: day('2026-08-05'),
        attributes: {
          customFields: {
            ...{ attendanceExceptionType: 'dailyAttendance', attendanceType: { id: 'P' }, shiftType: { id: 'regular' }, shiftCode: 'E' },
            ...{ inTime: null, outTime: { id: '0900' }, locationCode: 'Dock 4' },
            ...{ employeeId: [ravi], contractId: [works.firstContract], designation: [works.guard] },
          },
        },
      })
      expect(body[0].leaveRows[0]).toMatchObject({ id: leave, attributes: { customFields: { leaveType: 'CL', leaveStatus: 'approved' } } })
      expect(valuesOf(body[0].leaveRows[0]).leavePeriod).toMatchObject({ min: day('2026-07-30') })
    })

    it('are for those who may ask, in a month that exists, of their own firm', async () => {
      const { boss } = works
      const row = await works.allocate(await works.hire('Gopal'), '2026-08-01')
      const member = await joinAs(test, boss.businessId, 'Member', ['team'])
      expect((await history(member, [row])).status).toBe(403)
      expect(await history(boss, [row], { month: 13, year: 2026 })).toMatchObject({
        status: 422,
        body: { message: 'Choose a month and a year.' },
      })
      const stranger = await test.signUp('stranger')
      expect((await history(stranger, [row])).body).toEqual([{ id: row, attRows: [], leaveRows: [] }])
    })
  })

  describe('a second attendance of a day', () => {
    const entry = (employee: number, date: string, values: object = {}) => ({
      doctypeId: 'attendance',
      txnId: 'create',
      id: `new_${employee}${date}`,
      userInput: {
        txnDate: day(date),
        attributes: {
          customFields: {
            ...{ contractId: [works.firstContract], employeeId: [employee], designation: [works.guard], locationCode: 'Dock 4' },
            ...{ attendanceType: 'P', shiftCode: 'E', ...values },
          },
        },
      },
    })

    it('changes the first, within a batch and when it comes again', async () => {
      const { boss } = works
      const ravi = await works.hire('Mohan')
      const batch = [entry(ravi, '2026-08-01'), entry(ravi, '2026-08-02'), entry(ravi, '2026-08-01', { attendanceType: 'A' })]
      const { body: first } = await boss.post('/txn/apply', batch)
      expect(first.at(-1).status).toBe('ok')
      expect(first[2].id).toBe(first[0].id)
      const { body: again } = await boss.post('/txn/apply', batch.slice(1))
      expect(again.slice(0, 2).map(({ id }: any) => id)).toEqual([first[1].id, first[0].id])
      const [single] = (await boss.post('/txn/apply', entry(ravi, '2026-08-02', { attendanceType: 'R' }))).body
      expect(single).toMatchObject({ id: first[1].id, attributes: { customFields: { attendanceType: { id: 'R' } } } })

      const stored = await boss.list('attendance', { attributes: { customFields: { employeeId: [ravi] } } })
      expect(stored.map((row: any) => [row.txnDate, valuesOf<any>(row).attendanceType.id]).sort()).toEqual([
        [day('2026-08-01'), 'A'],
        [day('2026-08-02'), 'R'],
      ])
      expect(valuesOf<any>(stored[0])).toMatchObject({ attendanceExceptionType: 'dailyAttendance', customerId: [{ id: works.customer }] })
    })

    it('is also found when two batches arrive together', async () => {
      const { boss } = works
      const guards = [await works.hire('One'), await works.hire('Two')]
      const batch = guards.flatMap((guard) => ['2026-08-01', '2026-08-02'].map((date) => entry(guard, date)))
      await Promise.all([boss.post('/txn/apply', batch), boss.post('/txn/apply', [...batch].reverse())])
      expect(await boss.list('attendance', { attributes: { customFields: { employeeId: guards } } })).toHaveLength(4)
    })

    it('does not replace what a colleague has entered without a word', async () => {
      const { boss } = works
      const ravi = await works.hire('Naresh')
      await works.attend(ravi, '2026-08-01', { attendanceType: 'A' })
      const { userInput, ...sick } = entry(ravi, '2026-08-01', { attendanceType: 'SL' })
      const before = { attributes: { customFields: { attendanceType: null, inTime: null, outTime: null } } }
      const { body } = await boss.post('/txn/apply', [{ ...sick, userInput: { ...userInput, before } }])
      expect(body).toMatchObject([null, { message: [{ err: expect.stringContaining('"Attendance Type: Absent"') }] }])
      expect((await boss.post('/txn/apply', [{ ...sick, userInput }])).body[0]).toMatchObject({ id: expect.any(Number) })
    })

    it('changes what a colleague has entered only for those who may edit it', async () => {
      const { boss } = works
      const { attendance } = (await boss.post('/shells/business-env-list', {})).body.result[0].bsettings.folders.folder[boss.businessId]
      attendance.txn.create.permissions = 'env.employee.groups contains "team"'
      await configure(test, boss.businessId, { folders: { attendance } })
      const clerk = await joinAs(test, boss.businessId, 'Clerk', ['team'])
      const ravi = await works.hire('Dinesh')
      await works.attend(ravi, '2026-08-01', { attendanceType: 'A' })
      const enter = async (date: string, attendanceType: string) =>
        (await clerk.post('/txn/apply', [entry(ravi, date, { attendanceType })])).body.at(-1).message
      expect(await enter('2026-08-01', 'P')).toMatchObject([{ err: 'A colleague has entered this already, and you may not change it.' }])
      expect([await enter('2026-08-02', 'P'), await enter('2026-08-02', 'A')]).toEqual([[], []])
      const stored = await boss.list('attendance', { attributes: { customFields: { employeeId: [ravi] } } })
      expect(stored.map((row: any) => valuesOf<any>(row).attendanceType.id)).toEqual(['A', 'A'])
    })

    it('leaves other places and deleted records alone', async () => {
      const { boss } = works
      const ravi = await works.hire('Suresh')
      const other = await works.contract()
      const ids = [await works.attend(ravi, '2026-08-03'), await works.attend(ravi, '2026-08-03', { contractId: [other] })]
      await boss.apply('attendance', 'delete', ids[0])
      ids.push(await works.attend(ravi, '2026-08-03'))
      expect(new Set(ids).size).toBe(3)
    })
  })

  describe('the days of an allocation', () => {
    const run = (min: string, max: string | null, shiftCode = 'E') => ({ ...period(min, max), shiftCode, shiftType: 'regular' })
    const daysOf = (row: any) => valuesOf<any>(row).allocationPeriod.map(({ min, max, shiftCode }: any) => [min, max ?? null, shiftCode])

    it('keep what another planner has changed meanwhile', async () => {
      const { boss } = works
      const row = await works.allocate(await works.hire('Kiran'), '2026-07-01', null)
      const [stored] = await boss.list('allocation', { id: [row] })
      const allocationPeriodBefore = valuesOf(stored).allocationPeriod
      const plan = (allocationPeriod: object[], more: object = { allocationPeriodBefore }) =>
        boss.apply('allocation', 'edit', row, { attributes: { customFields: { allocationPeriod } }, ...more })

      await plan([run('2026-07-01', '2026-08-11'), run('2026-08-13', null)])
      const [both] = await plan([run('2026-07-01', '2026-09-30'), run('2026-10-01', '2026-10-31', 'L'), run('2026-11-01', null)])
      expect(daysOf(both)).toEqual([
        [day('2026-07-01'), day('2026-08-11'), 'E'],
        [day('2026-08-13'), day('2026-09-30'), 'E'],
        [day('2026-10-01'), day('2026-10-31'), 'L'],
        [day('2026-11-01'), null, 'E'],
      ])
      const [replaced] = await plan([run('2026-08-01', '2026-08-02')], {})
      expect(daysOf(replaced)).toEqual([[day('2026-08-01'), day('2026-08-02'), 'E']])
    })

    it('are not planned over without a word', async () => {
      const { boss } = works
      const row = await works.allocate(await works.hire('Lokesh'), '2026-08-01', null)
      const [stored] = await boss.list('allocation', { id: [row] })
      const withFourth = (...fourth: object[]) => [run('2026-08-01', '2026-08-03'), ...fourth, run('2026-08-05', null)]
      const plan = (allocationPeriod: object[], more = {}) =>
        boss.apply('allocation', 'edit', row, {
          attributes: { customFields: { allocationPeriod } },
          allocationPeriodBefore: valuesOf(stored).allocationPeriod,
          ...more,
        })
      const before = { lastModified: stored.lastModified }
      await plan(withFourth(run('2026-08-04', '2026-08-04', 'L')), { before })
      expect(await plan(withFourth(), { before })).toBe(
        '409 Somebody else has planned "L" for 04-08-2026 meanwhile. Save again to keep yours.',
      )
      const [both] = await plan([run('2026-08-01', '2026-08-19'), run('2026-08-21', null)], { before })
      expect(daysOf(both).map(([first]: string[]) => first)).toEqual(['01', '04', '05', '21'].map((date) => day(`2026-08-${date}`)))
      expect(daysOf((await plan(withFourth()))[0])).toHaveLength(3)
    })

    /** The 4th as the planner found it, as he sent it without an answer, as it is stored by now, and as he wants it. */
    it.each([
      ['an edit that was not stored is made', 'E', '-', 'E', '-', '-'],
      ['a stored edit is taken back', 'E', '-', '-', 'E', 'E'],
      ['a day that a colleague has planned since then stays', 'E', '-', 'L', '-', 'L'],
      ['a new wish counts', 'E', '-', 'L', 'N', 'N'],
    ])('after a lost answer %s', async (name, found, sent, now, wanted, expected) => {
      const { boss } = works
      const month = (shift: string) => [
        run('2026-08-01', '2026-08-03'),
        ...(shift === '-' ? [] : [run('2026-08-04', '2026-08-04', shift)]),
        run('2026-08-05', null),
      ]
      const row = await works.allocate(await works.hire(name), '2026-08-01', null)
      const plan = (allocationPeriod: object[], more = {}) =>
        boss.apply('allocation', 'edit', row, { attributes: { customFields: { allocationPeriod } }, ...more })
      await plan(month(now))
      const states = { allocationPeriodBefore: month(found), allocationPeriodsUnanswered: [month(sent)] }
      const [stored] = await plan(month(wanted), states)
      const fourth = valuesOf<any>(stored).allocationPeriod.find(
        ({ min, max }: any) => min <= day('2026-08-04') && (!max || max >= day('2026-08-04')),
      )
      expect(fourth?.shiftCode ?? '-').toBe(expected)
    })
  })

  it('whoever plans gets the holidays and the places of the contracts, and nothing else of them', async () => {
    const { boss, firstContract, guard } = works
    const basis = (client: { post: Works['boss']['post'] }) => client.post('/scheduling/basis', { doctypeId: 'allocation' })
    const permit = (...txns: string[]) => {
      const edits = txns.map((id) => [
        `folders.folder.${boss.businessId}.allocation.txn.${id}`,
        { id, label: id, permissions: 'env.employee.groups contains "planners" or env.employee.groups contains "admin"' },
      ])
      return boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits: Object.fromEntries(edits), scope: 'business' } })
    }
    await works.holiday('2026-10-02')
    const planner = await joinAs(test, boss.businessId, 'Planner', ['team', 'planners'])
    expect((await basis(planner)).status).toBe(403)
    await permit('list')
    const { body: seen } = await basis(planner)
    expect(seen).toMatchObject({ holidays: [{ name: 'Holiday', txnDate: day('2026-10-02') }], places: [] })
    await permit('create', 'edit')
    const { places } = (await basis(planner)).body
    const own = places.find(({ contractId }: any) => contractId[0].id === firstContract)
    expect(own).toMatchObject({ locationCode: 'Dock 4', shiftCode: 'E', designation: [{ id: guard, name: 'Guard' }] })
    expect(Object.keys(own).sort()).toEqual(['contractId', 'customerId', 'designation', 'locationCode', 'shiftCode'])
    expect((await basis(boss)).body.places).toEqual([])
    expect((await basis(await test.signUp('other'))).body).toEqual({ holidays: [], places: [] })

    const weeklyRestPolicyItems = [{ weeklyRestPolicy: 'everyMonday' }]
    const leaver = await works.hire('Leaver', { dateOfLeaving: day('2026-08-12'), weeklyRestPolicyItems, panNo: 'ABCDE1234F' })
    const id = await works.allocate(leaver, '2026-07-01', null)
    const [row] = await planner.list('allocation', { id: [id] })
    const { contractId, employeeId } = valuesOf<any>(row)
    for (const picked of [contractId[0], own.contractId[0]])
      expect(Object.keys(valuesOf<any>(picked)).sort()).toEqual(['attendancePolicy', 'contractPeriod'])
    expect(valuesOf(employeeId[0])).toMatchObject({ dateOfLeaving: day('2026-08-12'), weeklyRestPolicyItems: [{}] })
    expect(valuesOf<any>(employeeId[0]).panNo).toBeUndefined()
    const [elsewhere] = await planner.list('employees', { id: [leaver] })
    expect(valuesOf<any>(elsewhere).dateOfLeaving).toBeUndefined()
    // Beside a request for another folder it shows the same.
    const read = (doctypeId: string, each: number) => ({ doctypeId, txnId: 'list', id: each })
    const { body } = await planner.post('/txn/apply', [read('advance', 1), read('allocation', id)])
    expect(valuesOf<any>(body[1]).employeeId).toEqual(employeeId)
  })

  it('who sees the roster of one site only plans this one', async () => {
    const { boss, line } = works
    const customer = await make(
      boss,
      'partners',
      { locationItems: [{ locationCode: 'Mill gate', state: 'Maharashtra' }] },
      { name: 'Mill' },
    )
    await works.contract({ customerId: [customer], contractItems: [{ ...line, locationCode: 'Mill gate' }] })
    const officers = 'env.employee.groups contains "admin" or env.employee.groups contains "officers"'
    const rule =
      'env.employee.groups contains "admin" or (env.employee.groups contains "officers" and locationCode == "Dock 4" and customerId[0].name == "Harbour")'
    const permissions = { create: officers, edit: rule, view: rule, list: 'env.employee.groups contains "admin"' }
    const edits = Object.entries(permissions).map(([id, permissions]) => [
      `folders.folder.${boss.businessId}.allocation.txn.${id}`,
      { id, label: id, permissions },
    ])
    await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits: Object.fromEntries(edits), scope: 'business' } })
    const officer = await joinAs(test, boss.businessId, 'Officer', ['team', 'officers'])

    const { body } = await officer.post('/scheduling/basis', { doctypeId: 'allocation' })
    expect(new Set(body.places.map(({ locationCode }: any) => locationCode))).toEqual(new Set(['Dock 4']))
  })

  it('a contract tells what it promises and what is delivered', async () => {
    const { boss, line } = works
    await works.holiday('2026-08-15')
    const contractId = await works.contract({ contractItems: [{ ...line, qty: 3 }] })
    await works.allocate(await works.hire('Lalit'), '2026-07-01', null, { contractId: [contractId] })
    const [row] = await boss.apply('contracts', 'attendanceSummary', contractId, august)
    const { contractItemWiseSummary: items, dailySummary, month } = row.attributes.attendanceSummary
    expect(row).toMatchObject({ id: contractId, attributes: { customFields: { customerId: [{ name: 'Harbour' }] } } })
    expect([month, items.length, Object.keys(dailySummary).length]).toEqual(['08', 1, 31])
    expect(items[0]).toMatchObject({ promisedDays: 93, promisedHrs: 744, allocatedDays: 26, allocatedHrs: 208, people: 1 })
    // A Sunday, the holiday, and an ordinary day.
    expect([2, 15, 17].map((date) => items[0].missing[date - 1])).toEqual([3, 3, 2])
    const [stored] = await boss.list('contracts', { id: [contractId] })
    expect(stored.attributes.attendanceSummary).toBeUndefined()
    expect(await boss.apply('contracts', 'attendanceSummary', 99_999_999)).toBe('422 This record does not exist.')
  })
})

describe.each(testEngines)('filling a month on %s', (engine) => {
  let test: TestServer
  let works: Works
  let contract: number
  let guards: Record<string, number>

  const fill = (client: { post: Works['boss']['post'] } = works.boss, more: object = {}) =>
    client.post('/scheduling/schedule', { doctypeId: 'contracts', id: [contract], reqId: 'sreq_1', ...august, ...more })

  /** The names of those on duty, by day and shift: { "1 E": ["Asha", ...] }. Who is on leave or gone is not there. */
  async function duty() {
    const rows = await works.boss.list('allocation', { attributes: { customFields: { contractId: [contract] } } })
    const found: Record<string, string[]> = {}
    for (let date = 1; date <= 31; date++) {
      const at = Date.parse(day(`2026-08-${String(date).padStart(2, '0')}`))
      for (const row of rows) {
        const { employeeId, allocationPeriod } = valuesOf<any>(row)
        const { name } = employeeId[0]
        if ((name === 'Leaver' && date > 18) || (name === 'Holidaymaker' && date >= 10 && date <= 14)) continue
        for (const run of allocationPeriod) {
          if (at < Date.parse(run.min) || at > Date.parse(run.max ?? '2100-01-01')) continue
          const key = `${date} ${run.shiftCode}`
          found[key] = [...(found[key] ?? []), name]
        }
      }
    }
    return found
  }

  const itIs = (date: string) => vi.useFakeTimers({ toFake: ['Date'], now: new Date(`${date}T10:00:00+05:30`) })

  beforeAll(async () => {
    itIs('2026-07-20')
    test = await openTestServer({}, engine)
    works = await openWorks(test)
    const { boss, line, customer, guard } = works
    const shiftItems = [
      { locationCode: 'Dock 4', shiftCode: 'E', inTime: '0360', outTime: '0840' },
      { locationCode: 'Dock 4', shiftCode: 'N', inTime: '1320', outTime: '0360' },
    ]
    await boss.apply('partners', 'edit', customer, { shiftItems })
    const lines = [
      { ...line, qty: 3 },
      { ...line, shiftCode: 'N', qty: 2 },
    ]
    contract = await works.contract({ contractItems: lines })
    guards = {}
    for (const name of ['Asha', 'Blocked', 'Chand', 'Dev', 'Holidaymaker', 'Leaver', 'Pinned']) {
      guards[name] = await works.hire(name, { designation: [guard], ...(name === 'Leaver' && { dateOfLeaving: day('2026-08-18') }) })
    }
    await works.leave(guards.Holidaymaker, '2026-08-10T09:00:00+05:30', '2026-08-14T18:00:00+05:30')
    const everywhere = { status: true, locationCode: null, designation: null }
    const made = await boss.apply('contracts', 'edit', contract, {
      type: 'contracts',
      [`attributes.schedulingConstraints.pinGuards.${guards.Pinned}`]: everywhere,
      [`attributes.schedulingConstraints.disallowGuards.${guards.Blocked}`]: everywhere,
    })
    expect(made).toHaveLength(1)
  })
  afterAll(async () => {
    vi.useRealTimers()
    await test?.close()
  })

  it('is for those who plan, and for contracts that exist', async () => {
    const member = await joinAs(test, works.boss.businessId, 'Member', ['team'])
    expect((await fill(member)).status).toBe(403)
    expect((await fill(works.boss, { id: [99_999_999] })).status).toBe(422)
    expect((await fill(works.boss, { month: 13 })).body).toEqual({ message: 'Choose a month and a year.' })
    expect((await fill(await test.signUp('stranger'))).status).toBe(422)
  })

  it('gives every place somebody who can be there, and lets one run at a time', async () => {
    const byHand = await works.allocate(guards.Chand, '2026-08-03', '2026-08-04', { contractId: [contract], run: { shiftCode: 'N' } })
    const answers = await Promise.all([fill(), fill()])
    expect(answers.map(({ status }) => status).sort()).toEqual([200, 422])
    expect(answers.find(({ status }) => status === 422)?.body.message).toContain('The roster is being filled already')
    const { body } = answers.find(({ status }) => status === 200)!
    expect(body).toMatchObject({ status: 'optimal', message: '' })
    expect(body.rows.map(({ id }: any) => id)).toContain(byHand)

    const found = await duty()
    for (let date = 1; date <= 31; date++) {
      const there = [...found[`${date} E`], ...found[`${date} N`]]
      expect([date, found[`${date} E`].length, found[`${date} N`].length, new Set(there).size]).toEqual([date, 3, 2, 5])
      expect(there).not.toContain('Blocked')
      expect(there).toContain('Pinned')
      // After a night nobody begins at six.
      const rested = (found[`${date - 1} N`] ?? []).filter((name) => found[`${date} E`].includes(name))
      expect(rested).toEqual([])
    }
    expect([...found['3 N'], ...found['4 N']].filter((name) => name === 'Chand')).toHaveLength(2)
    expect((await fill()).body).toEqual({ status: 'optimal', rows: [], message: 'Every place is filled already.' })
  })

  it('plans again when somebody has changed the roster meanwhile', async () => {
    const { boss, line } = works
    const contractId = await works.contract({ contractItems: [line] })
    const byHand = await works.hire('Zoya')
    const { system } = test
    let transactions = 0
    let allocated = 0
    // The plan is made between the first and the second.
    const transaction: Turn['transaction'] = async (work) => {
      if (++transactions === 2) allocated = await works.allocate(byHand, '2026-08-01', '2026-08-30', { contractId: [contractId] })
      return system.db.transaction(work)
    }
    const session = (await findSession(system, boss.session))!
    const folder = await openFolder(system, session, 'allocation')
    const runs = { inTurn: (_businessId, _name, work) => work({ transaction }) } as System['runs']
    const { rows } = await fillMonth({ system: { ...system, runs }, session, folder, reqId: '' }, { contractIds: [contractId], ...august })
    expect(rows.map((row) => [row.id, valuesOf<any>(row).allocationPeriod.length])).toEqual([[allocated, 1]])
  })

  it('gives the place of who is sick or did not come to somebody else', async () => {
    const { boss, line } = works
    const contractId = await works.contract({ contractItems: [line] })
    const sick = await works.hire('Sick')
    await works.allocate(sick, '2026-08-01', null, { contractId: [contractId] })
    await works.attend(sick, '2026-08-06', { contractId: [contractId], attendanceType: 'SL' })
    await works.attend(sick, '2026-08-07', { contractId: [contractId], attendanceType: 'P' })
    await works.attend(sick, '2026-08-08', { contractId: [contractId], attendanceType: 'A' })
    const substitute = await works.hire('Substitute')
    await boss.apply('contracts', 'edit', contractId, {
      type: 'contracts',
      [`attributes.schedulingConstraints.pinGuards.${substitute}`]: { status: true, locationCode: null, designation: null },
    })
    const { body } = await fill(boss, { id: [contractId] })
    const made = body.rows.map((row: any) => [valuesOf<any>(row).employeeId[0].id, valuesOf<any>(row).allocationPeriod])
    expect(made).toMatchObject([[substitute, ['2026-08-06', '2026-08-08'].map((date) => ({ min: day(date), max: day(date) }))]])
  })

  it('leaves everybody in his shift', async () => {
    const { boss, line } = works
    const contractItems = [line, { ...line, shiftCode: 'N' }]
    const contractId = await works.contract({ contractItems })
    const people = { N: await works.hire('By Night'), E: await works.hire('By Day') }
    for (const [shiftCode, id] of Object.entries(people)) {
      await works.allocate(id, '2026-07-01', '2026-07-31', { contractId: [contractId], run: { shiftCode } })
    }
    const { body } = await fill(boss, { id: [contractId] })
    const shifts = body.rows.map((row: any) => [
      valuesOf<any>(row).employeeId[0].name,
      valuesOf<any>(row).allocationPeriod.map(({ shiftCode }: any) => shiftCode),
    ])
    expect(Object.fromEntries(shifts)).toEqual({ 'By Night': ['N'], 'By Day': ['E'] })
  })

  it('sends nobody to a day that is over, unless the month is only being entered', async () => {
    const { boss, line } = works
    const planned = async (contractId: number) => {
      const { body } = await fill(boss, { id: [contractId] })
      return body.rows.flatMap((row: any) => valuesOf<any>(row).allocationPeriod.map(({ min, max }: any) => [min, max]))
    }
    const [running, fresh] = [await works.contract({ contractItems: [line] }), await works.contract({ contractItems: [line] })]
    await works.allocate(await works.hire('Back'), '2026-07-01', '2026-08-09', { contractId: [running] })
    itIs('2026-08-15')
    expect(await planned(running)).toEqual([
      [day('2026-07-01'), day('2026-08-09')],
      [day('2026-08-15'), day('2026-08-31')],
    ])
    expect(await planned(fresh)).toEqual([[day('2026-08-01'), day('2026-08-31')]])
    itIs('2026-07-20')
  })

  it('plans a running month contract by contract: nobody loses his site while somebody free can go, and no day is empty without a word', async () => {
    const { boss, customer, guard, line, hire, allocate, contract, leave } = await openWorks(test, 'monthly')
    const mill = await make(boss, 'partners', {}, { name: 'Mill' })
    const contracts = async (qty: number, contractPeriod = period('2026-01-01', null), customerId = [customer]) =>
      contract({ contractItems: [{ ...line, qty }], contractPeriod, customerId })
    const closed = await contracts(1, period('2026-01-01', '2026-07-31'), [mill])
    const old = await contracts(1, period('2026-01-01', '2026-07-31'))
    const [gate, quay, dock, yard] = [await contracts(2), await contracts(1), await contracts(1), await contracts(1)]
    const renewed = await contracts(1, period('2026-08-01', null))
    // Who was hired first goes first among equals.
    const names = ['Untrained', 'Helper', 'Regular', 'Renewed', 'Stays', 'Free', 'Released']
    const ids: Record<string, number> = {}
    for (const name of names) ids[name] = await hire(name, name === 'Untrained' ? {} : { designation: [guard] })
    const posted = (name: string, contractId: number, ...runs: [string, string | null][]) =>
      Promise.all(runs.map(([min, max]) => allocate(ids[name], min, max, { contractId: [contractId] })))
    await posted('Helper', yard, ['2026-07-01', '2026-07-09'], ['2026-07-12', '2026-07-31'])
    await posted('Helper', dock, ['2026-07-10', '2026-07-11'])
    await posted('Regular', dock, ['2026-07-01', '2026-07-31'])
    await posted('Renewed', old, ['2026-07-01', '2026-07-31'])
    await posted('Released', closed, ['2026-07-01', '2026-07-31'])
    await posted('Stays', gate, ['2026-07-01', null])
    await leave(ids.Stays, '2026-08-01T03:30:00Z', '2026-08-01T12:30:00Z')

    itIs('2026-08-02')
    const plan = async (id: number) => {
      const { body } = await fill(boss, { id: [id] })
      return [body.rows.map((row: any) => valuesOf<any>(row).employeeId[0].name), body.message]
    }
    const open = 'Dock 4, Guard, E: 1 missing on 1 August'
    expect(await plan(gate)).toEqual([['Free'], open])
    expect(await plan(gate)).toEqual([[], open])
    expect(await plan(quay)).toEqual([['Released'], ''])
    expect(await plan(renewed)).toEqual([['Renewed'], ''])
    expect(await plan(dock)).toEqual([['Regular'], ''])
    expect(await plan(yard)).toEqual([['Helper'], ''])
    expect(await plan(yard)).toEqual([[], 'Every place is filled already.'])
    itIs('2026-07-20')
  })

  it('tells what stays open', async () => {
    await works.boss.apply('employees', 'edit', guards.Asha, { dateOfLeaving: day('2026-08-18') })
    const { body } = await fill()
    expect(body.message).toMatch(/^Dock 4, Guard, [EN]: 1 missing from 19 to 31 August$/)
  })

  it('says what a contract lacks that asks for nobody, and what the people lack whom nobody plans', async () => {
    const { boss, guard, contract, firstContract, hire } = await openWorks(test, 'beginners')
    const message = async (...id: number[]) => (await fill(boss, { id })).body.message
    const unfinished = await contract({ contractItems: [{ qty: 2 }] })
    expect(await message(unfinished)).toContain('asks for nobody in August 2026. Look at its "Contract Period" and its "Contract Items"')
    await hire('Asha', { designation: [guard], groups: ['team'] })
    expect(await message(firstContract)).toBe(
      'Dock 4, Guard, E: 1 missing from 1 to 31 August\nTo be planned, employees need the group "Guards" and the designation.',
    )
    const mill = await make(boss, 'partners', {}, { name: 'Mill' })
    const both = await message(firstContract, await contract({ customerId: [mill] }))
    expect(both).toContain('Harbour, Dock 4, Guard, E: 1 missing from 1 to 31 August\nMill, Dock 4, Guard, E: 1 missing')
  })
})
