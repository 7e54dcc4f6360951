import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { openTestServer, type TestServer } from 'server/http/testing'
import { day, make, period } from 'server/payroll/testing'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { mergedLines } from './lines-of-others'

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
])('%s', (_name, known, ours, theirs, expected) => {
  expect(mergedLines(known, ours, theirs)).toEqual(expected)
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

  const remove = (lastModified: unknown) => boss.apply('contracts', 'delete', id, { before: { lastModified } })
  expect(await remove(form.lastModified)).toMatch(/^409 Somebody else has changed this meanwhile/)
  expect(await remove((await read()).lastModified)).toEqual([{ id }])
})
