/** 500 records of one contract, which each of them shows whole. */
import { configure, store } from 'server/records/testing'
import { bench, describe } from 'vitest'
import { openTestServer } from './testing'

const test = await openTestServer()
const boss = await test.signUp('sharing')
const { businessId } = boss
const lines = { type: 'recordset', label: 'Lines', recordDef: [{ id: 'site', type: 'text', label: 'Site' }] }
const duties = { customField: { contractId: { type: 'docpicker', label: 'Contract', datasource: 'contracts' } } }

await configure(test, businessId, {
  datasource: { contracts: { doctypeId: 'contracts' } },
  folders: { contracts: { customField: { lines } }, longDuties: duties, shortDuties: duties },
})

async function dutiesOf(folder: string, lineCount: number) {
  const sites = Array.from({ length: lineCount }, (_, at) => ({ site: `Gate ${at} of the mall in the old town`, rate: 18_000 + at }))
  const [contract] = await store(test, businessId, 'contracts', [{ name: 'Gates', customFields: { lines: sites } }])
  await store(
    test,
    businessId,
    folder,
    Array.from({ length: 500 }, () => ({ customFields: { contractId: [contract] } })),
  )
  return async () => {
    const { status } = await boss.post('/txn/list?shared=1', { filters: { doctypeId: folder }, controlParams: { offset: 0, limit: 500 } })
    if (status !== 200) throw new Error(`The list answered ${status}.`)
  }
}

const [long, short] = [await dutiesOf('longDuties', 60), await dutiesOf('shortDuties', 1)]

describe('the list of 500 records of one contract', () => {
  bench('with 60 lines', long)
  bench('with one line', short)
})
