import { expect, it } from 'vitest'
import { type Post, pinsOf, rankOf } from './suitability'

const everywhere = { status: true, locationCode: null, designation: null }
const contract = (id: number, pinGuards: object = {}, disallowGuards: object = {}): Post['contract'] => ({
  id,
  attributes: { customFields: {}, schedulingConstraints: { pinGuards, disallowGuards } },
})
const employee = (customFields: object) => ({ id: 7, attributes: { customFields: { groups: ['guards'], ...customFields } } })
const gate = { locationCode: 'Gate', designation: 12 }
const dock = { status: true, locationCode: 'Dock 4', designation: '11' }

it.each<[string, number | undefined, { here?: Post['contract']; other?: Post['contract']; values?: object; lastShift?: string }]>([
  ['pinned to the contract', 1, { here: contract(1, { 7: everywhere }), values: { groups: ['team'] } }],
  ['pinned to this site and designation', 1, { here: contract(1, { 7: dock }) }],
  ['pinned no more', 5, { here: contract(1, { 7: { ...everywhere, status: false } }) }],
  ['pinned to another contract', undefined, { other: contract(2, { 7: { ...gate, status: true } }), lastShift: 'E' }],
  ['pinned here and there', 1, { here: contract(1, { 7: dock }), other: contract(2, { 7: everywhere }) }],
  ['blocked', undefined, { here: contract(1, { 7: everywhere }, { 7: everywhere }), lastShift: 'E' }],
  ['blocked at another site', 2, { here: contract(1, {}, { 7: { ...gate, status: true } }), lastShift: 'E' }],
  ['there in another shift', 3, { lastShift: 'N' }],
  ['of the trade', 4, { values: { designation: [{ id: 12 }], designationsForClientDeployment: [{ id: 11 }] } }],
  ['of another trade', undefined, { values: { designation: [{ id: 12 }] } }],
  ['of no trade', 5, {}],
  ['from the office', undefined, { values: { groups: ['team'] } }],
])('a guard who is %s has rank %s', (_, expected, { here = contract(1), other = contract(2), values = {}, lastShift }) => {
  const allocationPeriod = [
    { min: '2026-07-01', shiftCode: 'L' },
    { min: '2026-07-08', shiftCode: lastShift },
  ]
  const rows = new Map(lastShift ? [[7, [{ id: 8, attributes: { customFields: { allocationPeriod } } }]]] : [])
  const post = { contract: here, locationCode: 'Dock 4', designation: { id: 11 }, shiftCode: 'E', rows }
  expect(rankOf(employee(values) as never, post, pinsOf([here, other]))).toBe(expected)
})
