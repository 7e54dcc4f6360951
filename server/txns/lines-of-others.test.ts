import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { openTestServer, type TestClient, type TestServer } from 'server/http/testing'
import { day, make, period } from 'server/payroll/testing'
import { configure, joinAs } from 'server/records/testing'
import { afterAll, beforeAll, expect, it } from 'vitest'
import type { Firm } from './firm'
import { joinedLines } from './joined-lines'

let test: TestServer
beforeAll(async () => {
  test = await openTestServer()
})
afterAll(() => test?.close())

const [gate, yard, dock] = ['gate', 'yard', 'dock'].map((site) => ({ site, rate: 1 }))
const raised = { ...gate, rate: 2 }

it.each([
  ['takes what only we changed, also lines taken out', [gate, yard], [yard], [gate, yard], [yard]],
  ['keeps what only a colleague changed', [gate, yard], [gate, yard], [gate], [gate]],
  ['joins new lines with changed ones', [gate], [raised], [gate, yard], [raised, yard]],
  ['joins new lines', [gate], [gate, dock], [gate, yard], [gate, yard, dock]],
  ['joins columns of a line', [gate], [raised], [{ ...gate, qty: 3 }], [{ ...raised, qty: 3 }]],
  ['joins first lines', [], [dock], [yard], [yard, dock]],
  ['takes lines once that are sent again after a lost answer', [gate], [gate, yard, dock], [gate, yard], [gate, yard, dock]],
  ['has nothing to join where both took out the same', [gate, yard], [yard], [yard], [yard]],
  ['keeps lines that are alike on one side', [gate], [gate, dock, dock], [gate, dock, yard], [gate, dock, yard, dock]],
  ['gives up where lines are gone', [gate, yard], [yard], [gate, yard, dock], undefined],
  ['gives up where a colleague has put another line in the place', [gate, yard], [gate, { ...yard, rate: 5 }], [yard, dock], undefined],
  ['gives up where we have put another line in the place', [gate, yard], [yard, dock], [gate, { ...yard, rate: 5 }], undefined],
])('%s', (_name, known, ours, theirs, expected) => {
  expect(joinedLines({ known, sent: [], ours, theirs, names: ['site'] })).toEqual(expected)
})

it('a site that a colleague has added stays when somebody saves his older form', async () => {
  const boss = await test.signUp('sites')
  const site = (locationCode: string, city = 'Pune') => ({ locationCode, city })
  const id = await make(boss, 'partners', { locationItems: [site('Gate')] }, { name: 'Mill' })
  const read = async () => (await boss.list('partners', { id }))[0]
  const sites = async () => (await read()).attributes.customFields.locationItems.map(({ locationCode, city }: any) => [locationCode, city])
  const { lastModified } = await read()
  const edit = (locationItems: object[], before?: object[]) =>
    boss.apply('partners', 'edit', id, {
      attributes: { customFields: { locationItems } },
      ...(before && { before: { lastModified, attributes: { customFields: { locationItems: before } } } }),
    })
  await edit([site('Gate'), site('Yard')])
  await edit([site('Gate', 'Goa')], [site('Gate')])
  expect(await sites()).toEqual([
    ['Gate', 'Goa'],
    ['Yard', 'Pune'],
  ])
  expect(await edit([], [site('Gate')])).toBe(
    '422 Somebody else has changed "Locations" meanwhile. Open this once more and repeat your change.',
  )
  expect(await sites()).toHaveLength(2)
})

it('a value that a colleague has entered since the form was opened is not replaced without a word, nor his record deleted', async () => {
  const boss = await test.signUp('values')
  const id = await make(
    boss,
    'contracts',
    { contractPeriod: period('2026-01-01', '2026-12-31'), professionalTaxPolicy: 'none' },
    { name: 'Mill' },
  )
  const read = async () => (await boss.list('contracts', { id }))[0]
  const form = await read()
  const edit = (customFields: object, known?: object) =>
    boss.apply('contracts', 'edit', id, {
      attributes: { customFields },
      ...(known && { before: { lastModified: form.lastModified, attributes: { customFields: known } } }),
    })
  const { contractPeriod } = valuesOf<any>(form)
  await edit({ contractPeriod: period('2026-01-01', '2027-12-31'), professionalTaxPolicy: 'stateSlabs' })

  expect(await edit({ contractPeriod: { max: day('2026-06-30') } }, { contractPeriod })).toMatch(
    /^409 Somebody else has entered "Contract Period: /,
  )
  expect(await edit({ professionalTaxPolicy: null }, { professionalTaxPolicy: 'none' })).toMatch(/meanwhile. Save again to keep yours.$/)
  expect(await edit({ contractPeriod: { min: day('2026-02-01') } }, { contractPeriod })).toHaveLength(1)
  expect(await edit({ professionalTaxPolicy: 'stateSlabs' }, { professionalTaxPolicy: 'none' })).toHaveLength(1)
  expect(valuesOf<any>(await read()).contractPeriod).toEqual(period('2026-02-01', '2027-12-31'))

  /** With what was sent before and never answered. */
  const editAgain = (...unanswered: object[]) => {
    const values = (customFields: object) => ({ attributes: { customFields } })
    const [ours, known] = [values({ professionalTaxPolicy: null }), values({ professionalTaxPolicy: 'none' })]
    return boss.apply('contracts', 'edit', id, { ...ours, before: { ...known, unanswered: unanswered.map(values) } })
  }
  expect(await editAgain({ professionalTaxPolicy: 'na' }, { workOrderNo: '7' })).toMatch(/^409/)
  expect(await editAgain({ professionalTaxPolicy: 'stateSlabs', professionalTax: 'much' })).toMatch(/^409/)
  expect(await editAgain({ professionalTaxPolicy: 'stateSlabs' }, { professionalTax: 'much' })).toHaveLength(1)

  const remove = (lastModified: unknown) => boss.apply('contracts', 'delete', id, { before: { lastModified } })
  expect(await remove(form.lastModified)).toMatch(/^409 Somebody else has changed this meanwhile/)
  expect(await remove((await read()).lastModified)).toEqual([{ id }])
})

const [second, corrected] = [
  { ...yard, rate: 20 },
  { ...yard, rate: 21 },
]

/** We have added a line, got no answer, and corrected it. */
it.each([
  ['the first save is stored', [gate, second], [gate, corrected]],
  ['it is stored with what the folder computes', [gate, { ...second, amount: 20 }], [gate, { ...corrected, amount: 20 }]],
  ['it never arrived', [gate], [gate, corrected]],
  ['it is stored, and a colleague has changed another line', [raised, second], [raised, corrected]],
  ['it is stored, and a colleague has added a line', [gate, second, dock], [gate, corrected, dock]],
  ['it never arrived, and a colleague has added a line', [gate, dock], [gate, dock, corrected]],
  ['a colleague has added figures to our line', [gate, { ...second, qty: 2 }], [gate, { ...corrected, qty: 2 }]],
  ['a colleague has changed our line, or added one like it', [gate, { ...yard, rate: 8 }], undefined],
])('takes a line once that was corrected after a lost answer, where %s', (_name, theirs, expected) => {
  const ours = [gate, corrected]
  expect(joinedLines({ known: [gate], sent: [[gate, second]], ours, theirs, names: ['site'] })).toEqual(expected)
  const sent = [
    [gate, second],
    [gate, { ...yard, rate: 22 }],
  ]
  expect(joinedLines({ known: [gate], sent, ours, theirs, names: ['site'] })).toEqual(expected)
})

it('who edits several records at once adds to the lists of each, and replaces everything else', async () => {
  const boss = await test.signUp('several')
  const guard = await make(boss, 'products', {}, { name: 'Guard', attributes: { customFields: { price: 700 } } })
  const sites = ['Gate', 'Yard']
  const ids: number[] = []
  for (const locationCode of sites) ids.push(await make(boss, 'contracts', { workOrderNo: '1', contractItems: [{ locationCode, qty: 1 }] }))
  const dock = { locationCode: 'Dock', designation: [guard], qty: 2 }
  // Without an answer people press "Save" again.
  for (const _time of [1, 2])
    expect(await boss.apply('contracts', 'edit', ids, { workOrderNo: '2', contractItems: [dock] })).toHaveLength(2)
  const linesOf = async () =>
    (await boss.list('contracts', {})).map(({ attributes: { customFields } }: any) => [
      customFields.workOrderNo,
      ...customFields.contractItems.map(({ locationCode }: any) => locationCode.id ?? locationCode),
    ])
  expect(await linesOf()).toEqual([
    ['2', 'Yard', 'Dock'],
    ['2', 'Gate', 'Dock'],
  ])
  // Who corrects the line after lost answers has it once. A line that he has not sent stays.
  const values = (contractItems: object[]) => ({ attributes: { customFields: { contractItems } } })
  const correct = (site: string, ...unanswered: object[]) =>
    boss.apply('contracts', 'edit', ids, {
      ...values([{ ...dock, locationCode: site }]),
      before: { unanswered: unanswered.map((line) => values([line])) },
    })
  await correct('Pier', dock)
  await correct('Quay', { qty: 2 })
  expect(await linesOf()).toEqual([
    ['2', 'Yard', 'Pier', 'Quay'],
    ['2', 'Gate', 'Pier', 'Quay'],
  ])

  const people: number[] = []
  for (const [name, groups] of Object.entries({ Ravi: ['team'], Sita: ['sales', 'guards'] }))
    people.push(await make(boss, 'employees', { employeeName: name, groups }, { name }))
  const changed = await boss.apply('employees', 'edit', people, { groups: ['guards'] })
  expect(changed.map((row: any) => valuesOf<any>(row).groups)).toEqual([
    ['team', 'guards'],
    ['sales', 'guards'],
  ])

  // What the server writes into several records takes the place of their lists.
  const replace = async (firm: Firm) => firm.edit('contracts', await firm.find('contracts'), { contractItems: [{ locationCode: 'Pier' }] })
  await test.system.inFirm(boss.businessId, replace, { createdBy: boss.employeeId })
  expect(await linesOf()).toEqual([
    ['2', 'Pier'],
    ['2', 'Pier'],
  ])
})

it('what differs for one record alone never lands in the line of a colleague', async () => {
  const boss = await test.signUp('overrides')
  const group = { id: 'group', type: 'docpicker' as const, datasource: 'products', overrideFields: { price: true } }
  const items = { type: 'recordset' as const, label: 'Items', recordDef: [{ id: 'site', type: 'text' as const }, group] }
  await configure(test, boss.businessId, { folders: { papers: { customField: { items } } } })
  const guard = await make(boss, 'products', {}, { name: 'Guard' })
  const line = (site: string) => ({ site, group: [guard] })
  const id = await make(boss, 'papers', { items: [line('Gate')] })
  const place = (at: number) => `attributes.customFields.items[${at}].group[0]:${guard}`
  const save = (sites: string[], at: number, price: number | null, known: string[], ...unanswered: string[][]) => {
    const values = (names: string[]) => ({ customFields: { items: names.map(line) } })
    const overrides = { [place(at)]: price && { attributes: { customFields: { price } } } }
    const before = { attributes: values(known), unanswered: unanswered.map((sent) => ({ attributes: values(sent) })) }
    return boss.apply('papers', 'edit', id, { attributes: { ...values(sites), overrides }, before })
  }
  expect(await save(['Gate', 'Dock'], 1, 13, ['Gate'])).toHaveLength(1)
  expect(await save(['Gate', 'Yard'], 1, 15, ['Gate'])).toHaveLength(1)
  // Both mean a line of their own, and there is only one.
  const refusal = '422 Somebody else has changed "Items" meanwhile. Open this once more and repeat your change.'
  expect(await save(['Gate', 'Dock'], 1, 16, ['Gate'])).toBe(refusal)
  // After a lost answer it is our own line that stands there.
  expect(await save(['Gate', 'Dock'], 1, 14, ['Gate'], ['Gate', 'Dock'])).toHaveLength(1)
  const [{ attributes }] = await boss.list('papers', { id })
  const prices = Object.entries<any>(attributes.overrides).map(([key, value]) => [key, value.attributes.customFields.price])
  expect(Object.fromEntries(prices)).toEqual({ [place(1)]: 14, [place(2)]: 15 })
  // A line goes with what differs in it, also when it is sent again after a lost answer.
  for (const unanswered of [[], [['Gate', 'Dock']]]) {
    expect(await save(['Gate', 'Dock'], 2, null, ['Gate', 'Dock', 'Yard'], ...unanswered)).toHaveLength(1)
  }

  // A line for several records comes behind those that each of them has.
  const others = [await make(boss, 'papers', { items: [line('Gate')] }), await make(boss, 'papers', {})]
  const overrides = { [place(0)]: { attributes: { customFields: { price: 16 } } } }
  const userInput = { attributes: { customFields: { items: [line('Pier')] }, overrides } }
  for (const _time of [1, 2]) {
    const rows = await boss.apply('papers', 'edit', others, userInput)
    expect(rows.map((row: any) => Object.keys(row.attributes.overrides))).toEqual([[place(1)], [place(0)]])
  }
})

it('what a colleague has entered is told to those who see it, and nobody else can guess it', async () => {
  const boss = await test.signUp('unseen')
  const guard = await joinAs(test, boss.businessId, 'Ravi', ['team'])
  const rights = { create: 'true', edit: 'true', list: 'true', view: 'env.employee.groups contains "admin"' }
  const txn = Object.fromEntries(Object.entries(rights).map(([id, permissions]) => [id, { id, system: true, permissions }]))
  const text = (id: string, label: string) => ({ id, type: 'text' as const, label })
  const family = { type: 'recordset' as const, label: 'Family', recordDef: [text('name', 'Name'), text('city', 'City')] }
  const customField = { number: text('number', 'Number'), pay: { ...text('pay', 'Pay'), readonlyExpr: 'true' }, family }
  await configure(test, boss.businessId, { folders: { papers: { txn, customField, rowTemplate: '{{ row.name }}' } } })
  const [{ id }] = await boss.apply('papers', 'create', null, { number: '4829', pay: '900', family: [{ name: 'Asha' }] })
  const edit = (client: TestClient, values: object, known: object, unanswered: object[] = []) =>
    client.apply('papers', 'edit', id, { ...values, before: { attributes: { customFields: known }, unanswered } })
  expect(await edit(boss, { number: '1' }, { number: '2' })).toContain('"Number: 4829"')
  const refusal = '409 Somebody else has entered "Number" meanwhile. Save again to keep yours.'
  const sent = { attributes: { customFields: { number: '4829' } } }
  expect(await edit(guard, { number: '1' }, { number: '2' })).toBe(refusal)
  expect(await edit(guard, { number: '1' }, { number: '4829' })).toBe(refusal)
  expect(await edit(guard, { number: '1' }, { number: '2' }, [sent])).toBe(refusal)
  expect(await edit(guard, { number: '4829' }, { number: '2' })).toBe(refusal)
  for (const pay of ['900', '901']) expect(await guard.apply('papers', 'edit', id, { pay })).toBe('403 Pay cannot be changed.')
  for (const name of ['Ravi', 'Asha']) {
    expect(await edit(guard, { family: [{ name, city: 'Pune' }] }, { family: [{ name, city: 'Goa' }] })).toHaveLength(1)
  }
  expect(valuesOf<any>((await boss.list('papers', { id }))[0]).family).toEqual([
    { name: 'Asha' },
    { name: 'Ravi', city: 'Pune' },
    { name: 'Asha', city: 'Pune' },
  ])
})
