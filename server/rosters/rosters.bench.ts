/** A month of attendance in one save, as the app's queue sends it, and a month that the server fills. */
import { findSession } from 'server/accounts/sessions'
import { openTestServer } from 'server/http/testing'
import { day, openWorks } from 'server/payroll/testing'
import { openFolder } from 'server/records/folder'
import { store } from 'server/records/testing'
import { applyBatch } from 'server/txns/apply'
import { bench, describe } from 'vitest'
import { fillMonth } from '.'

const test = await openTestServer()
const { system } = test
const once = { iterations: 1, warmupIterations: 0, warmupTime: 0, time: 0 }
const numbers = (count: number) => Array.from({ length: count }, (_, index) => index)
const dates = numbers(30).map((index) => day(`2026-09-${String(index + 1).padStart(2, '0')}`))

/** A firm of its own, with so many guards and contracts of five people each. */
async function firmWith(guards: number, lines: number) {
  const works = await openWorks(test, `firm${guards}`)
  const { boss, guard, customer, line } = works
  const { businessId } = boss
  const session = (await findSession(system, boss.session))!
  const customFields = { groups: ['team', 'guards'], designation: [guard] }
  const employees = await store(
    test,
    businessId,
    'employees',
    numbers(guards).map((index) => ({ name: `Guard ${index}`, customFields: { ...customFields, employeeName: `Guard ${index}` } })),
  )
  const contractItems = [{ ...line, qty: 5 }]
  const contractPeriod = { min: day('2026-01-01') }
  const contracts = await store(
    test,
    businessId,
    'contracts',
    numbers(lines).map(() => ({ customFields: { customerId: [customer], contractPeriod, contractItems } })),
  )
  await system.db.rows('analyze applications.docs')
  const folder = await openFolder(system, session, 'allocation')

  return {
    works,
    session,
    employees,
    async fill() {
      const { rows, message } = await fillMonth(
        { system, session, folder, reqId: 'bench' },
        { contractIds: contracts, month: 8, year: 2026 },
      )
      if (rows.length !== guards || message) throw new Error(`${rows.length} allocations, ${message}`)
    },
    forget: (type: string) =>
      system.db.rows('delete from applications.docs where owner_business_id = $1 and type = $2', [businessId, type]),
  }
}

const [large, small] = [await firmWith(500, 100), await firmWith(50, 10)]

describe('filling a month', () => {
  bench('500 guards and 100 contract lines', large.fill, { ...once, setup: () => large.forget('allocation').then(() => {}) })
  bench('50 guards and 10 contract lines', small.fill, { ...once, setup: () => small.forget('allocation').then(() => {}) })
})

const { works, session, employees, forget } = large
const longContract = await works.contract({ contractItems: numbers(60).map(() => works.line) })
const days = employees.slice(0, 100).flatMap((employee) => dates.map((txnDate) => ({ employee, txnDate })))
const valuesOf = (employee: number) => ({
  ...{ contractId: [longContract], designation: [works.guard], employeeId: [employee], locationCode: 'Dock 4' },
  ...{ attendanceExceptionType: 'dailyAttendance', attendanceType: 'P', shiftType: null, shiftCode: 'E', inTime: null, outTime: null },
})
let reqId = 0

describe('3,000 attendance records', () => {
  const clear = { ...once, setup: () => forget('attendance').then(() => {}) }
  bench(
    'in one save',
    async () => {
      const requests = days.map(({ employee, txnDate }) => ({
        ...{ doctypeId: 'attendance', txnId: 'create', id: null, reqId: ++reqId },
        userInput: { type: 'attendance', txnDate, attributes: { customFields: valuesOf(employee) } },
      }))
      const { status, message } = (await applyBatch(system, session, requests)).at(-1) as { status: string; message: object[] }
      if (status !== 'ok') throw new Error(JSON.stringify(message[0]))
    },
    clear,
  )
  bench(
    'by bare inserts',
    () =>
      system.db.transaction(async (db) => {
        for (const { employee, txnDate } of days) {
          await db.rows(
            `insert into applications.docs (id, owner_business_id, type, txn_date, attributes)
             values (nextval('applications.ids'), $1, 'attendance', $2, $3)`,
            [works.boss.businessId, txnDate, JSON.stringify({ customFields: valuesOf(employee) })],
          )
        }
      }),
    clear,
  )
})
