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

it.each<[string, number | undefined, { here?: Post['contract']; other?: Post['contract']; values?: object; hasRow?: boolean }]>([
  ['pinned to the contract', 1, { here: contract(1, { 7: everywhere }), values: { groups: ['team'] } }],
  ['pinned to this site and designation', 1, { here: contract(1, { 7: dock }) }],
  ['pinned no more', 4, { here: contract(1, { 7: { ...everywhere, status: false } }) }],
  ['pinned to another contract', undefined, { other: contract(2, { 7: { ...gate, status: true } }), hasRow: true }],
  ['pinned here and there', 1, { here: contract(1, { 7: dock }), other: contract(2, { 7: everywhere }) }],
  ['blocked', undefined, { here: contract(1, { 7: everywhere }, { 7: everywhere }), hasRow: true }],
  ['blocked at another site', 2, { here: contract(1, {}, { 7: { ...gate, status: true } }), hasRow: true }],
  ['of the trade', 3, { values: { designation: [{ id: 12 }], designationsForClientDeployment: [{ id: 11 }] } }],
  ['of another trade', undefined, { values: { designation: [{ id: 12 }] } }],
  ['of no trade', 4, {}],
  ['from the office', undefined, { values: { groups: ['team'] } }],
])('a guard who is %s has rank %s', (_, expected, { here = contract(1), other = contract(2), values = {}, hasRow = false }) => {
  const post = { contract: here, locationCode: 'Dock 4', designation: { id: 11 }, rows: new Map(hasRow ? [[7, []]] : []) }
  expect(rankOf(employee(values) as never, post, pinsOf([here, other]))).toBe(expected)
})
