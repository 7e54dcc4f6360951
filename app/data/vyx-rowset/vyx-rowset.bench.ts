import { createServices } from 'app/services'
import { answering } from 'app/testing/answering'
import { bench, describe } from 'vitest'
import type { Row } from './types'

const record = (id: number, hours = 8): Row => ({
  id,
  name: `Shift ${id}`,
  txnDate: '2027-01-04T18:30:00.000Z',
  attributes: { customFields: { hours, site: [{ id: 4, name: 'North gate' }], guard: [{ id: 9, name: 'Ravi' }] } },
})
const rows = Array.from({ length: 2000 }, (_, index) => record(2000 - index))
const { vyxRowset } = createServices({ http: answering({ '/txn/list': { result: rows, rowCount: 2000 } }) })
for (const name of ['shiftsList', 'shiftsList__a', 'shiftsList__b']) {
  await vyxRowset.load({ name, url: '/txn/list', uniqueKey: 'id', insertPos: 'start' }, {}, { pageSize: 1000 })
}

let hours = 0
const changed = () => {
  hours++
  return Array.from({ length: 500 }, (_, index) => record(index * 3 + 1, hours))
}

describe('500 changed rows', () => {
  bench('into a list of 2,000 with two copies', () => vyxRowset.updateRowset('shiftsList', 'upsert', changed()))

  const plain = [...rows]
  const places = new Map(rows.map((row, index) => [row.id, index]))
  bench('into an array and a map', () => {
    for (const row of changed()) plain[places.get(row.id)!] = row
  })
})
