/** The invoices of a month, each for a contract of its own with two guards. */
import { openTestServer } from 'server/http/testing'
import { day, period } from 'server/payroll/testing'
import { store } from 'server/records/testing'
import { bench, describe } from 'vitest'
import { openBilledWorks } from './testing'

const test = await openTestServer()

/** A firm with so many contracts, and how to bill them. */
async function firmWith(contracts: number) {
  const works = await openBilledWorks(test, `firm${contracts}`)
  const { businessId } = works.boss
  const place = { locationCode: 'Dock 4', designation: [works.guard] }
  const contractItems = [{ ...place, shiftCode: 'E', qty: 2, monthlyRate: 21700 }]
  const terms = { customerId: [works.customer], contractPeriod: period('2026-01-01', null), contractItems }
  const ids = await store(
    test,
    businessId,
    'contracts',
    Array.from({ length: contracts }, () => ({ customFields: terms })),
  )
  const posts = ids.flatMap((id) => [id, id])
  const groups = ['team', 'guards']
  const guards = await store(
    test,
    businessId,
    'employees',
    posts.map((_id, index) => ({ name: `Guard ${index}`, customFields: { employeeName: `Guard ${index}`, groups } })),
  )
  const run = { min: day('2026-08-01'), max: day('2026-12-31'), shiftCode: 'E', shiftType: 'regular' }
  await store(
    test,
    businessId,
    'allocation',
    posts.map((id, index) => ({ customFields: { ...place, contractId: [id], employeeId: [guards[index]], allocationPeriod: [run] } })),
  )
  await test.system.db.rows('analyze applications.docs')
  return {
    async bill() {
      const outcomes = await works.bill('08', { contractId: ids })
      if (outcomes.length !== contracts || outcomes.some(({ err }) => err)) throw new Error(JSON.stringify(outcomes.slice(0, 3)))
    },
    forget: () => test.system.db.rows(`delete from applications.docs where owner_business_id = $1 and type = 'invoices'`, [businessId]),
  }
}

const [many, few] = [await firmWith(100), await firmWith(10)]

describe('invoices of a month', () => {
  const once = { iterations: 3, warmupIterations: 1, warmupTime: 0, time: 0 }
  bench('100 contracts', () => many.forget().then(many.bill), once)
  bench('10 contracts', () => few.forget().then(few.bill), once)
})
