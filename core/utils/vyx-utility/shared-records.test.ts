import { expect, test } from 'vitest'
import { packRecords, unpackRecords } from './shared-records'

const throughLine = (answer: unknown) => JSON.parse(JSON.stringify(packRecords(answer)))

test('a record in several places is written once, also inside of another, and comes back as one frozen object', () => {
  const customer = { id: 1, city: 'Pune' }
  const contract = { id: 2, customer: [customer], lines: [{ rate: 5 }] }
  const result = [
    { id: 10, contract: [contract], at: new Date(0) },
    { id: 11, contract: [contract], customer: [customer] },
  ]
  const packed = throughLine({ result, rowCount: 2 })
  expect(JSON.stringify(packed).match(/Pune/g)).toHaveLength(1)
  const answer = unpackRecords<{ result: any[] }>(packed)
  expect(answer).toEqual(JSON.parse(JSON.stringify({ result, rowCount: 2 })))
  expect(answer.result[0].contract[0]).toBe(answer.result[1].contract[0])
  expect(answer.result[0].contract[0].customer[0]).toBe(answer.result[1].customer[0])
  expect(Object.isFrozen(answer.result[1].contract[0].lines[0])).toBe(true)
  expect(Object.isFrozen(answer.result[0])).toBe(false)
})

test.each([[[]], [null], [{ message: 'No.' }], [[{ id: 1 }, null, { status: 'ok' }]]])('%j stays as it is', (answer) => {
  expect(unpackRecords(throughLine(answer))).toEqual(answer)
})

test('an answered row that also stands elsewhere stays a row of its own', () => {
  const row = { id: 1 }
  const [first, second] = unpackRecords<any[]>(throughLine([row, { id: 2, boss: [row], deputy: [row] }]))
  expect(first).not.toBe(second.boss[0])
  expect([first, second]).toEqual([row, { id: 2, boss: [row], deputy: [row] }])
})

test('no stored value is taken for a place', () => {
  const forged = { $$a: 2, $a: 1, $: 0, '': 3, note: { $: 5 } }
  const shared = { id: 7, secret: 1 }
  expect(unpackRecords(throughLine([{ forged, a: shared, b: shared }]))).toEqual([{ forged, a: shared, b: shared }])
  expect(unpackRecords(throughLine([{ forged }]))).toEqual([{ forged }])
})
