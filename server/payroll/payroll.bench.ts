/** A month's pay, with an attendance record for each day of each guard. */
import { findSession } from 'server/accounts/sessions'
import { openTestServer } from 'server/http/testing'
import { store } from 'server/records/testing'
import { benchOthers } from 'server/testing/bench-others'
import { applyBatch, applyTxn } from 'server/txns/apply'
import { bench, describe } from 'vitest'
import { day, openWorks } from './testing'

const test = await openTestServer()

/** A firm of its own with so many guards, and how to pay them. */
async function firmWith(guards: number) {
  const works = await openWorks(test, `firm${guards}`)
  const { businessId } = works.boss
  const session = (await findSession(test.system, works.boss.session))!
  const numbers = Array.from({ length: guards }, (_, index) => index)
  const groups = ['team', 'guards']
  const employees = await store(
    test,
    businessId,
    'employees',
    numbers.map((index) => ({
      name: `Guard ${index}`,
      customFields: { employeeName: `Guard ${index}`, groups, employeeType: 'dailyWager' },
    })),
  )
  const place = { contractId: [works.firstContract], designation: [works.guard], locationCode: 'Dock 4' }
  const run = { min: day('2026-08-01'), max: day('2027-12-31'), shiftCode: 'E', shiftType: 'regular' }
  await store(
    test,
    businessId,
    'allocation',
    employees.map((id) => ({ customFields: { ...place, employeeId: [id], allocationPeriod: [run] } })),
  )
  const dates = Array.from({ length: 31 }, (_, index) => day(`2026-08-${String(index + 1).padStart(2, '0')}`))
  for (const txnDate of dates) {
    const customFields = { ...place, shiftCode: 'E', shiftType: 'regular', attendanceType: 'P', inTime: '0360', outTime: '0840' }
    await store(
      test,
      businessId,
      'attendance',
      employees.map((id) => ({ txnDate, customFields: { ...customFields, employeeId: [id] } })),
    )
  }
  await test.system.db.rows('analyze applications.docs')

  const userInput = { attributes: { customFields: { month: '08', year: '2026' } } }
  return {
    async pay() {
      const answer = await applyTxn(test.system, session, { doctypeId: 'payslips', txnId: 'generatePayroll', userInput })
      let last: any
      for await (const element of answer as AsyncIterable<unknown>) last = element
      if (last.status !== 'ok' || last.message.length !== guards + 1) throw new Error(JSON.stringify(last.message.slice(0, 3)))
    },
    async forget() {
      const sql = `delete from applications.docs where owner_business_id = $1 and type in ('payslips', 'attendancesheets')`
      await test.system.db.rows(sql, [businessId])
    },
    /** The payslips as they are now, as a client would make them. */
    async copies() {
      const rows = await test.system.db.rows<{ customFields: object }>(
        `select attributes -> 'customFields' as "customFields" from applications.docs where owner_business_id = $1 and type = 'payslips'`,
        [businessId],
      )
      return rows.map(({ customFields }) => ({
        doctypeId: 'payslips',
        txnId: 'create',
        id: null,
        userInput: { attributes: { customFields } },
      }))
    },
    async create(requests: object[]) {
      await applyBatch(test.system, session, requests)
    },
  }
}

const [large, middle, small] = [await firmWith(500), await firmWith(300), await firmWith(50)]
await large.pay()
const copies = await large.copies()
const first = { iterations: 1, warmupIterations: 0, warmupTime: 0, time: 0, setup: () => large.forget() }
const again = { ...first, setup: () => {} }

describe('payroll of a month', () => {
  bench('500 guards', large.pay, first)
  bench('50 guards', small.pay, { ...first, setup: () => small.forget() })
})

describe('payroll of 500 guards', () => {
  bench('for the first time', large.pay, first)
  bench('a batch that creates the same payslips', () => large.create(copies), again)
})

describe('while 300 guards are paid', () => benchOthers(test, middle.pay, middle.forget))

describe('payroll that comes again', () => {
  bench('once more', large.pay, { ...again, setup: () => large.forget().then(large.pay) })
  bench('for the first time', large.pay, first)
})
