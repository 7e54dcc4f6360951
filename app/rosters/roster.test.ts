import { RequestError } from 'app/data/http'
import { changedDays } from 'core/utils/vyx-payroll-engine/allocation-period'
import type { AttendanceSheet, StoredRow } from 'core/utils/vyx-payroll-engine/records'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { expect, test, vi } from 'vitest'
import { allocationStatuses, formatHrsAndDays, getContractShifts, getTotalAllocationHrsAndDays } from './day-status'
import { spreadTotals } from './month-totals'
import { periodPath } from './roster'
import { allocation, at, contract, openRoster, run } from './testing'

const dayOf = (instant: unknown) => (instant ? new Date(Date.parse(String(instant)) + 5.5 * 3_600_000).toISOString().slice(5, 10) : 'open')
const summary = (period: unknown) => (period as any[]).map(({ min, max, shiftCode }) => `${dayOf(min)} ${dayOf(max)} ${shiftCode}`)

/** The last batch that was sent. */
const sent = (asked: { route: string; body: any }[]) =>
  asked.filter(({ route, body }) => route === '/txn/apply' && Array.isArray(body)).at(-1)?.body

/** Stores what is sent, as the server does. */
const storing = (rows: StoredRow[]) => (batch: any) => {
  if (!Array.isArray(batch)) return []
  const answers = batch.map(({ id, userInput }) => {
    const at = rows.findIndex((row) => row.id === id)
    const stored = vyxUtility.merge(vyxUtility.clone(rows[at] ?? { id: 900 }), userInput)
    if (at >= 0) rows[at] = stored
    return stored
  })
  return [...answers, { status: 'ok', message: [] }]
}

test('hours are those of working days; own times give a part of a day, and a shift that the customer lacks gives none', () => {
  const calendar = { holidays: { [at('2026-08-15')]: {} }, businessRow: {} }
  const days = Array.from({ length: 31 }, (_, day) => new Date(Date.parse(at('2026-08-01')) + day * 86_400_000))
  const totalOf = (...runs: unknown[]) =>
    formatHrsAndDays(getTotalAllocationHrsAndDays(allocationStatuses(days, allocation(1, runs), calendar)))
  const four = { inTime: { id: '0360' }, outTime: { id: '0600' } }
  expect(totalOf(run('2026-07-01'))).toBe('R: 200 (25)\n')
  expect(totalOf(run('2026-08-03', '2026-08-03', 'E', four), run('2026-08-04', '2026-08-04', 'N', { shiftType: 'overtime' }))).toBe(
    'R: 4 (0.5)\nO: 8 (1)',
  )
  expect(totalOf(run('2026-08-03', '2026-08-03', 'X', four))).toBe('R: 4\n')
})

test('who has left is neither planned nor counted after his last day, and gets no days there', async () => {
  const gone = allocation(1, [run('2026-07-01')])
  Object.assign(valuesOf(valuesOf(gone).employeeId![0]), { dateOfLeaving: at('2026-08-12') })
  const { grid, press, queue, day } = await openRoster([gone, allocation(2, [run('2026-08-13', '2026-08-13')])])
  const row = grid.getRowById(1)!
  await vi.waitFor(() => expect([12, 13].map((date) => grid.totals.textOf(day(date)))).toEqual(['8', '8']))
  expect([12, 13].map((date) => day(date).canEdit!(row))).toEqual([true, false])
  press('Ctrl+A', 1, 5)
  expect(queue.isEmpty()).toBe(true)
  await vi.waitFor(() => expect(grid.totals.textOf(day('total'))).toBe('R: 88 (11)\n'))
})

test('a new row of somebody who has left stays in sight, and its planner hears why it is empty', async () => {
  const old = allocation(1, [run('2026-07-01')])
  const stored = vyxUtility.clone(old)
  Object.assign(valuesOf(valuesOf(stored).employeeId![0]), { dateOfLeaving: at('2026-07-12') })
  const { grid, services, day } = await openRoster([], () => [
    { ...stored, id: 900 },
    { status: 'ok', message: [] },
  ])
  const showNotice = vi.spyOn(services.dialogs, 'showNotice').mockReturnValue()
  grid.insertRow(vyxUtility.clone({ attributes: old.attributes }) as never)
  await grid.saveRows()
  expect(showNotice).toHaveBeenCalledWith('Guard 10001 has left and gets no days in August 2026.')
  expect(grid.rows.filter(grid.isShown)).toHaveLength(1)
  await vi.waitFor(() => expect(grid.totals.textOf(day('contractId'))).toBe('Total Rows : 1'))
})

test('the rows are counted as they are shown', async () => {
  const { grid, press, day } = await openRoster([allocation(1, [run('2026-07-01')]), allocation(2, [run('2026-09-01')])])
  const count = () => grid.totals.textOf(day('contractId'))
  await vi.waitFor(() => expect(count()).toBe('Total Rows : 1'))
  press('Alt+G', 1, 4)
  await vi.waitFor(() => expect(count()).toBe('Total Rows : 2'))
})

test('an edit sends from what it was made, and moves the sums', async () => {
  const rows = [allocation(1, [run('2026-07-01')]), allocation(2, [run('2026-09-01')])]
  const { grid, press, asked, day } = await openRoster(rows, storing(rows))
  const total = () => grid.totals.textOf(day('total'))
  await vi.waitFor(() => expect(total()).toBe('R: 200 (25)\n'))
  expect(grid.rows.filter(grid.isShown).map(({ id }) => id)).toEqual([1])
  press('Ctrl+Delete', 1, 12)
  await vi.waitFor(() => expect([total(), grid.totals.textOf(day(12)), grid.totals.textOf(day(13))]).toEqual(['R: 192 (24)\n', '0', '8']))
  await grid.saveRows()
  const [{ userInput }] = sent(asked)
  expect(summary(userInput.allocationPeriodBefore)).toEqual(['07-01 open E'])
  expect(summary(vyxUtility.getObjectValueByKey(userInput, periodPath))).toEqual(['07-01 08-11 E', '08-13 open E'])
})

/** The days that an edit changes: "08-04 08-04 free". */
const changes = ({ userInput }: { userInput: any }) =>
  changedDays(userInput.allocationPeriodBefore, vyxUtility.getObjectValueByKey(userInput, periodPath)).map(
    ({ first, last, shift }) => `${dayOf(first)} ${dayOf(last)} ${shift?.shiftCode ?? 'free'}`,
  )

test("a colleague's days come with each answer, and an edit names only those that were changed here", async () => {
  const rows = [allocation(1, [run('2026-07-01')]), allocation(2, [run('2026-07-01')])]
  const { grid, view, press, asked, day, services } = await openRoster(rows, storing(rows))
  const total = (date: number) => grid.totals.textOf(day(date))
  await vi.waitFor(() => expect(total(18)).toBe('16'))
  press('Ctrl+Delete', 1, 4)
  for (const row of rows) valuesOf(row).allocationPeriod = [run('2026-07-01', '2026-08-17'), run('2026-08-19')] as never
  for (const _press of ['Filter', 'Filter']) {
    view.apply()
    await vi.waitFor(() => expect(total(18)).toBe('8'))
  }
  await grid.saveRows()
  expect(changes(sent(asked)[0])).toEqual(['08-04 08-04 free'])

  const filled = allocation(2, [run('2026-07-01', '2026-08-09')])
  await services.vyxRowset.updateRowset(view.name, 'upsert', [filled])
  await vi.waitFor(() => expect(total(10)).toBe('8'))
})

test('a day that is taken back after a lost answer is sent, with what may be stored', async () => {
  const rows = [allocation(1, [run('2026-07-01')])]
  let isLost = true
  const { grid, press, asked, queue } = await openRoster(rows, (batch) => {
    if (isLost) throw new RequestError('No network connection')
    return storing(rows)(batch)
  })
  press('Ctrl+Delete', 1, 4)
  await expect(grid.saveRows()).rejects.toThrow('No network connection')
  press('Ctrl+A', 1, 4)
  isLost = false
  await grid.saveRows()
  const [{ userInput }] = sent(asked)
  const after = vyxUtility.getObjectValueByKey(userInput, periodPath)
  expect([userInput.allocationPeriodBefore, after].map(summary)).toEqual([['07-01 open E'], ['07-01 open E']])
  expect(userInput.allocationPeriodsUnanswered.map(summary)).toEqual([['07-01 08-03 E', '08-05 open E']])
  expect(queue.isEmpty()).toBe(true)
})

test('a new row whose answer was lost is made once, and a later edit names only its days', async () => {
  const rows = [allocation(1, [run('2026-07-01')])]
  let isLost = true
  const { grid, press, asked, queue } = await openRoster(rows, (batch) => {
    if (isLost) throw new RequestError('No network connection')
    return storing(rows)(batch)
  })
  const row = grid.insertRow(vyxUtility.clone({ attributes: rows[0]!.attributes }) as never)!
  press('Ctrl+Delete', row.id, 3)
  await expect(grid.saveRows()).rejects.toThrow('No network connection')
  press('Ctrl+Delete', row.id, 4)
  isLost = false
  await grid.saveRows()
  const made = asked.flatMap(({ body }) => (Array.isArray(body) ? body : [])).map(({ txnId, id, reqId }) => [txnId, id, reqId])
  expect(made).toEqual([
    ['create', null, made[0]![2]],
    ['create', null, made[0]![2]],
    ['edit', 900, expect.anything()],
  ])
  expect(changes(sent(asked)[0])).toEqual(['08-04 08-04 free'])
  expect(queue.isEmpty()).toBe(true)
})

test('the attendance follows the plan, from here and from others', async () => {
  const rows = [allocation(1, [run('2026-07-01')])]
  const { grid, view, press, day } = await openRoster(rows, (txn) =>
    Array.isArray(txn) ? storing(rows)(txn) : [{ id: 1, attRows: [], leaveRows: [] }],
  )
  const show = (view: string) => grid.footerButtons.find(({ id }) => id === view)!.onClick()
  const hours = (date: number) => grid.totals.textOf(day(date))
  const isOpen = (date: number) => day(date).canEdit!(grid.getRowById(1)!)
  show('attendance')
  await vi.waitFor(() => expect([hours(12), isOpen(12)]).toEqual(['8', true]))
  show('allocation')
  await vi.waitFor(() => expect(grid.footerButtons[0]!.isActive).toBe(true))
  press('Ctrl+Delete', 1, 12)
  show('attendance')
  await vi.waitFor(() => expect([hours(11), hours(12), isOpen(12)]).toEqual(['8', '0', false]))
  valuesOf(rows[0]!).allocationPeriod = [run('2026-07-01', '2026-08-19')] as never
  view.apply()
  await vi.waitFor(() => expect([hours(12), hours(20), isOpen(20)]).toEqual(['8', '0', false]))
})

test.each([
  ['Ctrl+U', 5, ['07-01 07-31 E', '09-01 open E']],
  ['Ctrl+ArrowLeft', 5, ['08-05 open E']],
  ['Ctrl+ArrowRight', 5, ['07-01 08-05 E']],
  ['Ctrl+A', 5, undefined],
])('%s cuts and joins only the days that it names', async (keys, date, expected) => {
  const { press, queue } = await openRoster([allocation(1, [run('2026-07-01')])])
  press(keys, 1, date)
  const [txn] = queue.getTxnQueue()
  expect(txn && summary(vyxUtility.getObjectValueByKey(txn.userInput, periodPath))).toEqual(expected)
})

test('"Delete" frees the selected days, and elsewhere only the day in focus', async () => {
  const { press, queue } = await openRoster([
    allocation(1, [run('2026-08-01', '2026-08-09')]),
    allocation(2, [run('2026-08-01', '2026-08-09')]),
  ])
  press('Shift+ArrowRight', 1, 4)
  press('Shift+ArrowRight', 1, 5)
  press('Delete', 1, 6)
  press('Delete', 2, 5)
  expect(queue.getTxnQueue().map(({ userInput }) => summary(vyxUtility.getObjectValueByKey(userInput, periodPath)))).toEqual([
    ['08-01 08-03 E', '08-07 08-09 E'],
    ['08-01 08-04 E', '08-06 08-09 E'],
  ])
})

test('neither a saved view nor a cleared filter leads to another month', async () => {
  const { view, grid } = await openRoster([allocation(1, [run('2026-07-01')])])
  const periodIn = (values: object) => vyxUtility.getObjectValueByKey(values, periodPath)
  expect([periodIn(view.values), periodIn(view.plainValues())]).toEqual([{ month: 8, year: 2026 }, {}])
  vyxUtility.deleteObjectByPath(view.values, periodPath)
  grid.refreshGridCols()
  expect(periodIn(view.values)).toEqual({ month: 8, year: 2026 })
})

test('who may not see the lines of a contract chooses among all shifts of the site', () => {
  const row = allocation(1, [])
  expect(getContractShifts(row, contract as never)).toEqual(['E', 'N', 'X'])
  expect(getContractShifts(row, { id: 3, attributes: { customFields: {} } })).toEqual(['E', 'N'])
})

test('times outside of the shift are refused, and another shift brings its own', async () => {
  const { accept, queue, services } = await openRoster([allocation(1, [run('2026-08-01', '2026-08-31')])])
  const edit = (shiftCode: string, inTime = '0360', outTime = '0840') => ({
    shiftCode: { id: shiftCode },
    shiftType: { id: 'regular' },
    inTime: { id: inTime },
    outTime: { id: outTime },
  })
  accept(1, 4, edit('E', '0300'))
  await vi.waitFor(() =>
    expect(services.dialogs.showAlert).toHaveBeenCalledWith({ message: 'inTime/outTime must be in range of shift time' }),
  )
  accept(1, 4, edit('E'))
  expect(queue.isEmpty()).toBe(true)
  accept(1, 4, edit('N'))
  const [, changed] = vyxUtility.getObjectValueByKey<any[]>(queue.getTxnQueue()[0]!.userInput, periodPath)!
  expect(changed).toMatchObject({ shiftCode: 'N', inTime: null, outTime: null })
})

test('a guard who had the place before gets his old row back', async () => {
  const old = allocation(1, [run('2026-07-01', '2026-07-31')])
  const { grid, queue, day } = await openRoster([old])
  const { contractId, designation, locationCode, employeeId } = vyxUtility.clone(valuesOf(old)) as any
  const row = grid.insertRow({ attributes: { customFields: { contractId, designation, locationCode } } })!
  grid.accept(row, day('employeeId'), employeeId)
  await vi.waitFor(() => expect(grid.rows.filter(grid.isShown).map(({ id }) => id)).toEqual([1]))
  expect(queue.getTxnQueue().map(({ id, userInput }) => [id, summary(vyxUtility.getObjectValueByKey(userInput, periodPath))])).toEqual([
    [1, ['07-01 08-31 E']],
  ])
})

test('attendance of another month is dropped, an unsaved day stays, and two rows of one place share theirs', async () => {
  const period = [run('2026-07-01')]
  const twins = [allocation(1, [run('2026-07-01', '2026-08-10')], 7), allocation(2, [run('2026-08-11')], 7), allocation(3, period)]
  let release = (_answer: unknown) => {}
  const answers = (txn: any) => (Array.isArray(txn) ? storing(twins)(txn) : new Promise((resolve) => (release = resolve)))
  const { grid, asked, day, accept } = await openRoster(twins, answers)
  const requests = () => asked.filter(({ body }) => body?.txnId === 'attendanceAndLeaves').map(({ body }) => body.userInput)
  grid.footerButtons.find(({ id }) => id === 'attendance')!.onClick()
  await vi.waitFor(() => expect(requests()).toHaveLength(1))
  // One row stands for its place.
  expect(requests()[0]).toMatchObject({ month: 8, year: 2026, alcIds: [2, 3] })
  const absent = {
    id: 50,
    txnDate: at('2026-08-04'),
    attributes: {
      customFields: { employeeId: [7], designation: [1], locationCode: 'Dock 4', attendanceType: { id: 'A' }, shiftCode: 'E' },
    },
  }
  release([
    { id: 2, attRows: [absent], leaveRows: [] },
    { id: 3, attRows: [], leaveRows: [] },
  ])
  await vi.waitFor(() => expect(grid.totals.textOf(day(4))).toBe('8'))
  expect(grid.totals.textOf(day(5))).toBe('16')
  accept(3, 5, { attType: { id: 'A' }, shiftType: { id: 'regular' }, shiftCode: { id: 'E' }, workingHrs: 8, overtimeHrs: 0 })
  await vi.waitFor(() => expect(grid.totals.textOf(day(5))).toBe('8'))
})

test('"Delete" takes a day of attendance back to what the server has', async () => {
  const absent = {
    id: 50,
    txnDate: at('2026-08-04'),
    attributes: {
      customFields: { employeeId: [7], designation: [1], locationCode: 'Dock 4', attendanceType: { id: 'A' }, shiftCode: 'E' },
    },
  }
  const { grid, day, accept, press, queue } = await openRoster([allocation(1, [run('2026-07-01')], 7)], () => [
    { id: 1, attRows: [absent], leaveRows: [] },
  ])
  grid.footerButtons.find(({ id }) => id === 'attendance')!.onClick()
  const hours = (date: number) => grid.totals.textOf(day(date))
  await vi.waitFor(() => expect([hours(4), hours(5)]).toEqual(['0', '8']))
  const edit = (attType: string) => ({ attType: { id: attType }, shiftType: { id: 'regular' }, shiftCode: { id: 'E' } })
  accept(1, 4, edit('P'))
  accept(1, 4, { ...edit('P'), workingHrs: 4, overtimeHrs: 0 })
  accept(1, 5, edit('A'))
  await vi.waitFor(() => expect([hours(4), hours(5)]).toEqual(['4', '0']))
  // The fifth Sunday has got a record with the first edit.
  for (const date of [4, 5, 6, 30]) press('Delete', 1, date)
  await vi.waitFor(() => expect([hours(4), hours(5), hours(6)]).toEqual(['0', '8', '8']))
  expect(queue.isEmpty()).toBe(true)
})

test('a new row that nobody has begun to fill is not stored with the change to attendance', async () => {
  const { grid, asked } = await openRoster([allocation(1, [run('2026-07-01')])], () => [{ id: 1, attRows: [], leaveRows: [] }])
  grid.insertRow()
  grid.footerButtons.find(({ id }) => id === 'attendance')!.onClick()
  await vi.waitFor(() => expect(asked.at(-1)!.body.txnId).toBe('attendanceAndLeaves'))
  expect(sent(asked)).toBeUndefined()
})

test('a save leaves out a new row without anything, and one with days until it has a guard', async () => {
  const { grid, asked, day } = await openRoster([], () => [{ id: 900 }, { status: 'ok', message: [] }])
  const { employeeId, ...place } = vyxUtility.clone(valuesOf(allocation(1, [run('2026-07-01')])))
  grid.insertRow()
  const row = grid.insertRow({ attributes: { customFields: place } })!
  const daysAlone = grid.insertRow({ attributes: { customFields: { allocationPeriod: place.allocationPeriod } } })!
  // In a list that is narrowed to a contract a row begins with it.
  grid.insertRow({ attributes: { customFields: { contractId: place.contractId } } })
  grid.setFocusedCell({ row: daysAlone, column: day(3) })
  await grid.saveRows()
  expect([sent(asked), grid.rows, row.state.refused]).toEqual([
    undefined,
    expect.arrayContaining([row, daysAlone]),
    '"Employee" is missing.',
  ])
  expect(grid.rows).toHaveLength(2)
  expect(grid.getFocusedCell()?.row).toBe(daysAlone)
  grid.updateRow(row, day('employeeId').field!, employeeId)
  await grid.saveRows()
  expect(sent(asked)).toHaveLength(1)
})

test('a new row waits for a guard of this name only until the name is given up', async () => {
  const { grid, asked, day } = await openRoster([], () => [])
  const { contractId, employeeId } = vyxUtility.clone(valuesOf(allocation(1, [])))
  const row = grid.insertRow({ attributes: { customFields: { contractId } } })!
  grid.notFound(row, day('employeeId'), 'xyz')
  await grid.saveRows()
  expect(grid.rows).toEqual([row])
  expect(row.state.refused).toContain('"xyz"')
  grid.accept(row, day('employeeId'), [])
  expect(row.state.refused).toBeUndefined()
  for (const guard of [employeeId, []]) grid.accept(row, day('employeeId'), guard)
  await grid.saveRows()
  expect([sent(asked), grid.rows]).toEqual([undefined, []])
})

test('beyond the end of a contract the attendance says why it is empty', async () => {
  const planned = vyxUtility.clone(allocation(1, [run('2026-07-01')]))
  valuesOf(valuesOf(planned).contractId![0]).contractPeriod = { min: at('2026-01-01'), max: at('2026-07-31') }
  const { grid, day } = await openRoster([planned], () => [{ id: 1, attRows: [], leaveRows: [] }])
  grid.footerButtons.find(({ id }) => id === 'attendance')!.onClick()
  await vi.waitFor(() => expect(day('total').draw!(grid.getRowById(1)!)).toBe('Contract ended'))
})

test('the totals of a month are spread over its days', () => {
  const days = Array.from({ length: 31 }, (_, place) => {
    const projectedAttType = place === 14 ? 'H' : place % 7 === 1 ? 'R' : 'P'
    return {
      date: place + 1,
      projectedAttType,
      attType: projectedAttType,
      alcRecId: 1,
      allocationHrs: 8,
      workingHrs: projectedAttType === 'P' ? 8 : 0,
      overtimeHrs: 0,
      shiftCode: 'E',
    }
  })
  const sheet = {
    payrollDaysPolicy: 'daysOfMonthExceptFourRestDaysAndHolidays',
    days: Object.fromEntries(days.map((day) => [`d${day.date}`, day])),
  } as unknown as AttendanceSheet
  const totals = { totalPresents: 22, totalOvertimeHrs: 30, maxOvertimePerDay: 4, shiftType: 'regular', shiftCode: 'E' }
  const { changes, left } = spreadTotals(sheet, totals)
  const dated = changes.map(({ day, attType, overtimeHrs }) => [(day as unknown as { date: number }).date, attType, overtimeHrs])
  expect(dated.filter(([, type]) => type === 'P')).toEqual([1, 3, 4, 5, 6, 7, 8, 10].map((date, place) => [date, 'P', place < 7 ? 4 : 2]))
  expect(dated.filter(([, type]) => type === 'A').map(([date]) => date)).toEqual([28, 29, 30, 31])
  expect(left).toBe(0)
  expect(spreadTotals(sheet, { ...totals, totalOvertimeHrs: 100 }).left).toBe(12)
  expect(spreadTotals(sheet, { ...totals, totalOvertimeHrs: 500, maxOvertimePerDay: 19 }).left).toBe(500 - 22 * 16)
})
