import { bench, describe } from 'vitest'
import { packRecords } from './shared-records'

const result = Array.from({ length: 1000 }, (_, id) => ({
  id,
  name: `Shift ${id}`,
  txnDate: '2027-01-04T18:30:00.000Z',
  createdBy: [{ id: 7 }],
  attributes: { customFields: { hours: 8, site: [{ id, name: `Gate ${id}` }], guard: [{ id, name: 'Ravi', beltNo: `B-${id}` }] } },
}))

describe('1,000 records that share nothing', () => {
  bench('packed', () => void packRecords({ result, rowCount: 1000 }))
  bench('written as JSON', () => void JSON.stringify({ result, rowCount: 1000 }))
})
