/*
 * Pins the reference data of a new business, so that an accidental edit to a long table shows up
 * as a failed count or a moved row. The district rows are checked from three sides: totals per
 * state, positions in the array, and totals per date. The folder tree is checked by working out
 * parents from the `subFolders` lists, since the checks climb from a folder to its modules. Option
 * lists are asked for anew in nearly every check, which lets one test damage its copy without
 * touching the others. The list of states is the exception, being one shared array that no test
 * may change.
 */
import { statesData } from 'core/brxl/components/resources/statesData'
import type { DataSourceDef } from 'core/lib/vyx-doctypes'
import { Expression } from 'expressions/run/expression'
import { describe, expect, it } from 'vitest'
import { districtsEsiInfo } from './districts-esi-info'
import { type FolderNode, foldersTree } from './folders-tree'
import { lwfPolicies } from './lwf-policies'
import { getDataSources, getSequences } from './resources'

/**
 * The first row with a key starts from 0 through `??` and makes it 1. Keys that never occur are
 * absent rather than 0, so an expected object must leave them out.
 */
function countBy<Row>(rows: Row[], keyOf: (row: Row) => string): Record<string, number> {
  const counts: Record<string, number> = {}
  for (const row of rows) counts[keyOf(row)] = (counts[keyOf(row)] ?? 0) + 1
  return counts
}

describe('ESI districts', () => {
  // The order matters twice: it sets the first four number columns of the table below, and later
  // checks pick a status by its index, such as `statuses[3]` for not implemented.
  const statuses = [
    'Fully Implemented Districts',
    'Districts Hqrs area notified',
    'Partially Implemented Districts',
    'Non Implemented Districts',
  ]

  /** Rows: fully, headquarters, partially, not implemented, with a date. */
  it.each([
    ['Andaman Nicobar', 0, 0, 1, 2, 0],
    ['Andhra Pradesh', 13, 0, 0, 0, 0],
    ['Arunachal Pradesh', 0, 0, 0, 21, 0],
    ['Assam', 6, 10, 7, 10, 15],
    ['Bihar', 15, 0, 0, 23, 15],
    ['Chandigarh', 1, 0, 0, 0, 0],
    ['Chhattisgarh', 10, 17, 0, 0, 27],
    ['Dadra Nagar Haveli', 1, 0, 0, 0, 1],
    ['Daman Diu', 0, 0, 0, 2, 0],
    ['Delhi', 11, 0, 0, 0, 0],
    ['Goa', 2, 0, 0, 0, 0],
    ['Gujarat', 0, 0, 19, 14, 0],
    ['Haryana', 22, 0, 0, 0, 0],
    ['Himachal Pradesh', 7, 0, 0, 5, 7],
    ['Jammu Kashmir', 8, 14, 0, 0, 22],
    ['Jharkhand', 9, 13, 2, 0, 24],
    ['Karnataka', 30, 0, 0, 0, 0],
    ['Kerala', 14, 0, 0, 0, 0],
    ['Lakshadweep', 0, 0, 0, 1, 0],
    ['Madhya Pradesh', 21, 30, 0, 0, 51],
    ['Maharashtra', 22, 0, 0, 14, 20],
    ['Manipur', 0, 0, 0, 16, 0],
    ['Meghalaya', 0, 0, 2, 9, 0],
    ['Mizoram', 0, 0, 1, 7, 0],
    ['Nagaland', 0, 0, 1, 10, 0],
    ['Odisha', 20, 3, 0, 7, 23],
    ['Puducherry', 3, 0, 0, 1, 1],
    ['Punjab', 0, 0, 21, 1, 0],
    ['Rajasthan', 34, 0, 0, 0, 1],
    ['Sikkim', 0, 0, 1, 3, 0],
    ['Tamil Nadu', 1, 0, 30, 1, 0],
    ['Telangana', 31, 0, 0, 0, 0],
    ['Tripura', 1, 4, 0, 3, 5],
    ['Uttar Pradesh', 42, 0, 0, 33, 42],
    ['Uttarakhand', 6, 0, 0, 7, 6],
    ['West Bengal', 17, 0, 2, 4, 8],
  ])('of %s', (state, ...expected) => {
    // A row whose status is spelled differently falls into none of the four counts, so the state
    // comes out short. Assam, for example, must give 6 + 10 + 7 + 10 = 33 rows, 15 of them with a
    // date. The four status columns of the whole table add up to 719, the length checked below, so
    // a row under an unlisted state name cannot slip through.
    const rows = districtsEsiInfo.filter((row) => row.state === state)
    const counts = statuses.map((status) => rows.filter((row) => row.esiStatus === status).length)
    // An empty date text is falsy and counts as no date.
    expect([...counts, rows.filter((row) => row.esiRegDate).length]).toEqual(expected)
  })

  // Because a position is a code, a new district belongs at the end. Inserting it in alphabetical
  // order would shift the code of every row after it.
  it('keep their places, which are stored codes', () => {
    expect(districtsEsiInfo).toHaveLength(719)
    const names = districtsEsiInfo.map(({ state, district }) => `${state}\t${district}`)
    // The first 718 rows must be sorted by state and district without repeats; a repeat would make
    // the Set shorter than the slice. The last row, at 718, is left out because it was appended
    // outside that order.
    expect(names.slice(0, 718)).toEqual([...new Set(names.slice(0, 718))].sort())
    // `Object.values` follows the order in which a row's properties were created, so the rows must
    // keep state, district, status and date in that order.
    const telling = [0, 2, 3, 59, 217, 219, 247, 249, 474, 717, 718].map((at) => [at, ...Object.values(districtsEsiInfo[at])])
    expect(telling).toEqual([
      [0, 'Andaman Nicobar', 'Nicobar', statuses[3], ''],
      [2, 'Andaman Nicobar', 'South Andaman', statuses[2], ''],
      [3, 'Andhra Pradesh', 'Anantapur', statuses[0], ''],
      [59, 'Assam', 'Lakhimpur', statuses[2], '2017-03-31T18:30:00.000Z'],
      [217, 'Himachal Pradesh', 'Solan', statuses[0], '2017-02-28T18:30:00.000Z'],
      [219, 'Jammu Kashmir', 'Anantnag', statuses[1], '2017-03-31T18:30:00.000Z'],
      [247, 'Jharkhand', 'Garhwa', statuses[2], '2017-02-28T18:30:00.000Z'],
      [249, 'Jharkhand', 'Godda', statuses[2], '2017-02-28T18:30:00.000Z'],
      [474, 'Puducherry', 'Mahe', statuses[0], '1976-06-25T18:30:00.000Z'],
      [717, 'West Bengal', 'Uttar Dinajpur', statuses[3], ''],
      [718, 'Rajasthan', 'Nasirabad', statuses[0], '2017-07-31T18:30:00.000Z'],
    ])
  })

  it('carry the known number of each date', () => {
    // 18:30 UTC is midnight at +05:30, so '2016-05-31' here stands for 1 June 2016 in India. A
    // date with any other time keeps its tail and turns up as an unexpected key.
    const dates = countBy(
      districtsEsiInfo.filter((row) => row.esiRegDate),
      (row) => row.esiRegDate.replace('T18:30:00.000Z', ''),
    )
    // These counts add up to 268, the same as the last column of the table by state.
    expect(dates).toEqual({
      '1976-06-25': 1,
      '2016-05-31': 42,
      '2016-07-31': 22,
      '2016-08-31': 36,
      '2016-09-30': 2,
      '2016-10-31': 4,
      '2016-11-30': 2,
      '2016-12-31': 47,
      '2017-01-31': 32,
      '2017-02-28': 31,
      '2017-03-31': 34,
      '2017-04-30': 1,
      '2017-05-31': 1,
      '2017-06-30': 1,
      '2017-07-31': 9,
      '2017-10-31': 3,
    })
  })
})

it('spells six states otherwise in the other lists', () => {
  const known = new Set(statesData.map((state) => state.id))
  expect(known.size).toBe(36)
  // Names that would find nothing when looked up among the ids of `statesData`. The Set keeps
  // first appearance, with districts before policies, so Puducherry is listed once although both
  // lists have it.
  const others = new Set([...districtsEsiInfo, ...lwfPolicies].map((row) => row.state).filter((state) => !known.has(state)))
  expect([...others]).toEqual(['Andaman Nicobar', 'Dadra Nagar Haveli', 'Daman Diu', 'Jammu Kashmir', 'Puducherry'])
  expect(lwfPolicies).toHaveLength(16)
})

describe('folder tree', () => {
  const nodes = new Map(foldersTree.map((node) => [node.id, node]))
  const parentsOf = (id: string) => foldersTree.filter((node) => node.subFolders?.includes(id)).map((node) => node.id)
  // Climbs from a folder through its containers until it reaches one without a parent. The Set is
  // needed because a folder can reach the same module by several paths. A module itself yields an
  // empty list, and a cycle in `subFolders` would recurse without end.
  const modulesOf = (id: string): string[] => [
    ...new Set(parentsOf(id).flatMap((parent) => (parentsOf(parent).length ? modulesOf(parent) : [parent]))),
  ]

  it('holds every folder that a container names, and each once', () => {
    // A Map keeps one entry per id, so a repeated folder makes it smaller than the tree.
    expect(nodes.size).toBe(foldersTree.length)
    expect(foldersTree.flatMap((node) => node.subFolders ?? []).filter((id) => !nodes.has(id))).toEqual([])
  })

  it('has three modules in their order', () => {
    // Roots are found by having no parent and are not sorted here, so their order in the array
    // must agree with `displayOrder`.
    const roots = foldersTree.filter((node: FolderNode) => !parentsOf(node.id).length)
    expect(roots.map(({ id, displayOrder, enabled }) => [id, displayOrder, enabled])).toEqual([
      ['erp', 1, true],
      ['channelAutomation', 2, false],
      ['fieldAutomation', 3, false],
    ])
  })

  it.each([
    ['customers', ['erp', 'channelAutomation', 'fieldAutomation']],
    ['products', ['erp', 'channelAutomation']],
    ['employees', ['erp', 'fieldAutomation']],
    ['SVR', ['fieldAutomation']],
    ['AV', ['erp']],
  ])('%s lies under %j', (id, modules) => {
    expect(modulesOf(id)).toEqual(modules)
  })
})

describe('data sources', () => {
  const ask = () => getDataSources({})({ doctypeId: 'folders' })
  // The cast hides a missing source, so a wrong id shows up as a type error at the first use of
  // the result.
  const sourceOf = (id: string) => ask().find((source) => source.id === id) as DataSourceDef
  const idsOf = (id: string) => sourceOf(id).data?.map((option) => option.id)

  it('have options of their own or a folder', () => {
    const sources = ask()
    expect(new Set(sources.map((source) => source.id)).size).toBe(sources.length)
    // Equal booleans mean that a source has both options and a folder, or neither. An empty option
    // list counts as having none.
    expect(sources.filter(({ data, doctypeId }) => Boolean(data?.length) === Boolean(doctypeId))).toEqual([])
    // A folder source has no data, and `new Set(undefined)` is empty, so both sides are 0.
    for (const { data } of sources) expect(new Set(data?.map((option) => option.id)).size).toBe(data?.length ?? 0)
    const folders = new Set(['salarystructuregroups', ...foldersTree.map((node) => node.id)])
    expect(sources.filter(({ doctypeId }) => doctypeId && !folders.has(doctypeId))).toEqual([])
  })

  it('have readable filters', () => {
    const filters = [
      ...ask().map((source) => source.filters),
      ...lwfPolicies.flatMap((policy) => [policy.rules, policy.employeeContribution]),
    ]
    // Parts in braces are filled in before a filter is parsed, so a plain 1 stands in for them:
    // 'employeeId[0].id == {id}' is read as 'employeeId[0].id == 1'.
    const texts = filters.filter((filter) => typeof filter === 'string').map((filter) => filter.replace(/\{.*?\}/g, '1'))
    // 7 filters of data sources, 13 rules that are not null, and the one employee contribution
    // written as text. Adding any of these means raising the number.
    expect(texts).toHaveLength(21)
    for (const text of texts) expect(() => new Expression(text).parse()).not.toThrow()
  })

  it('list months, codes and times in the order in which they are chosen', () => {
    expect(idsOf('month')?.slice(8)).toEqual(['09', '10', '11', '12'])
    // The id is the number 0, and '0' would not pass.
    expect(sourceOf('gst').data?.[0]).toEqual({ id: 0, label: 'Not Applicable' })
    expect(idsOf('reasonOfLeavingForEsi')).toEqual(['2', '3', '4', '5', '6', '7', '10', '12', '13'])
    expect(sourceOf('timeSlot').data).toHaveLength(48)
    // Slot 17 is 17 * 30 = 510 minutes after midnight, which is 08:30.
    expect(sourceOf('timeSlot').data?.[17]).toEqual({ id: '0510', label: '08:30' })
  })

  it('are new for each caller, only the states are shared', () => {
    // Removes an option from the first source, which has three, then asks again; a shared array
    // would now hold two.
    ask()[0].data?.pop()
    expect(ask()[0].data).toHaveLength(3)
    expect(sourceOf('state').data).toBe(statesData)
    expect(getSequences({})({ doctypeId: 'folders' }).map((sequence) => sequence.id)).toEqual([
      'beltNoSeq',
      'invoiceNoSeq',
      'quotationNoSeq',
      'orderNoSeq',
    ])
  })
})
