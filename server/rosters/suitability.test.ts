/*
 * Checks how rankOf orders guards for one post, where the lowest rank goes first and undefined
 * rules somebody out. The first table goes through pins, blocks, earlier shifts and trades with
 * whole ranks. The second varies the dates of earlier stays and so reaches the fractions and the
 * surcharge for a place elsewhere. Both build their posts and guards from the small factories
 * here, which share guard 7, designation 11 and the shift E.
 */
import { day } from 'server/payroll/testing'
import { expect, it } from 'vitest'
import { type Post, pinsOf, rankOf, stayOf } from './suitability'

const begins = new Date(day('2026-08-01'))
const everywhere = { status: true, locationCode: null, designation: null }
const contract = (id: number, pinGuards: object = {}, disallowGuards: object = {}): Post['contract'] => ({
  id,
  attributes: { customFields: {}, schedulingConstraints: { pinGuards, disallowGuards } },
})
/**
 * The given fields are spread last, so a case can replace the guards group. The id has to match
 * the key 7 in the pin, block and row maps.
 */
const employee = (customFields: object) => ({ id: 7, attributes: { customFields: { groups: ['guards'], ...customFields } } })
const gate = { locationCode: 'Gate', designation: 12 }
/**
 * The designation is a string on purpose: isHere converts it with Number before comparing it with
 * the post's 11.
 */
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
  // Without a max a run counts as lasting until the month begins, so ago is 0 and the ranks stay
  // whole: 2 for E, 3 for N.
  const allocationPeriod = [
    { min: '2026-07-01', shiftCode: 'L' },
    { min: '2026-07-08', shiftCode: lastShift },
  ]
  const rows = new Map(lastShift ? [[7, [{ id: 8, attributes: { customFields: { allocationPeriod } } }]]] : [])
  const post = { contract: here, locationCode: 'Dock 4', designation: { id: 11 }, shiftCode: 'E', rows }
  const before = { begins, pins: pinsOf([here, other]), lastPlaces: new Map() }
  expect(rankOf(employee(values) as never, post, before)).toBe(expected)
})

const rowOf = (...runs: [min: string, max: string, shiftCode?: string][]) => ({
  id: 8,
  attributes: {
    customFields: { allocationPeriod: runs.map(([min, max, shiftCode = 'E']) => ({ min: day(min), max: day(max), shiftCode })) },
  },
})

// A rank by stay adds a thousandth per day since the last one. For a stay ending on 11 July that
// is 21 - 1 = 20 days, hence 2.02. A stay that only starts with the month is skipped, and its
// infinite gap is capped at 999.
it.each<[string, { here?: ReturnType<typeof rowOf>; elsewhere?: ReturnType<typeof rowOf> }, number]>([
  ['was here until the month began', { here: rowOf(['2026-07-01', '2026-07-31']) }, 2],
  ['helped out here, and has no other place', { here: rowOf(['2026-07-10', '2026-07-11']) }, 2.02],
  ['is here from this month on', { here: rowOf(['2026-08-01', '2026-08-02']) }, 2.999],
  ['was here at night until the month began', { here: rowOf(['2026-07-01', '2026-07-31', 'N']) }, 3],
  ['has a place elsewhere', { elsewhere: rowOf(['2026-07-01', '2026-07-31']) }, 6],
  [
    'helped out here, and has a place elsewhere',
    { here: rowOf(['2026-07-10', '2026-07-11']), elsewhere: rowOf(['2026-07-12', '2026-07-31']) },
    6,
  ],
  [
    'belongs here, and helped out elsewhere',
    { here: rowOf(['2026-07-01', '2026-07-29']), elsewhere: rowOf(['2026-07-30', '2026-07-31']) },
    2.002,
  ],
])('who %s is taken in his turn', (_, { here, elsewhere }, expected) => {
  const rows: any = new Map(here ? [[7, [here]]] : [])
  const post = { contract: contract(1), locationCode: 'Dock 4', designation: { id: 11 }, shiftCode: 'E', rows }
  // rankOf compares these days with those spent here, so stayOf counts both: 20 against 2 gives 4
  // + 2 = 6, while 2 against 29 leaves the guard here.
  const lastPlaces: any = new Map(elsewhere ? [[7, [{ row: elsewhere, ...stayOf([elsewhere as never], begins) }]]] : [])
  const values = { designation: [{ id: 11 }] }
  expect(rankOf(employee(values) as never, post, { begins, pins: new Map(), lastPlaces })).toBeCloseTo(expected, 5)
})
