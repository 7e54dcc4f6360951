import { openTestServer, type TestServer } from 'server/http/testing'
import { openBilledWorks } from 'server/invoicing/testing'
import { afterAll, beforeAll, expect, it } from 'vitest'

let test: TestServer
let works: Awaited<ReturnType<typeof openBilledWorks>>
beforeAll(async () => {
  test = await openTestServer()
  works = await openBilledWorks(test)
})
afterAll(() => test?.close())

const needed = (what: string, user: string) => `422 ${what} is needed by ${user}. For a new name, add another one.`

it('a customer keeps the sites and shifts that his contracts and their people need', async () => {
  const { boss, customer, guard, firstContract, hire, allocate } = works
  const allocation = await allocate(await hire('Ravi'), '2026-01-01', null, { run: { shiftCode: 'L' } })
  const sites = (...codes: string[]) => codes.map((locationCode) => ({ locationCode, state: 'Maharashtra' }))
  const shifts = (...codes: string[]) => codes.map((shiftCode) => ({ locationCode: 'Dock 4', shiftCode, inTime: '0360', outTime: '0840' }))
  const edit = (values: object) => boss.apply('partners', 'edit', customer, values)

  expect(await edit({ locationItems: sites('Main Dock') })).toBe(needed('The location "Dock 4"', `Contracts ${firstContract}`))
  expect(await edit({ shiftItems: shifts('Early', 'L') })).toBe(needed('Shift "E" at "Dock 4"', `Contracts ${firstContract}`))
  expect(await edit({ shiftItems: shifts('E') })).toBe(needed('Shift "L" at "Dock 4"', `Allocation ${allocation}`))
  expect(await edit({ locationItems: sites('Main Dock', 'Dock 4'), shiftItems: shifts('L', 'E') })).toMatchObject([{ id: customer }])
  expect(await edit({ locationItems: sites('Dock 4') })).toMatchObject([{ id: customer }])

  expect(await boss.apply('allocation', 'delete', allocation)).toMatchObject([{ id: allocation }])
  const contractItems = [{ locationCode: 'Dock 4', designation: [guard], shiftCode: 'L', qty: 1 }]
  expect(await boss.apply('contracts', 'edit', firstContract, { contractItems })).toMatchObject([{ id: firstContract }])
  expect(await edit({ shiftItems: shifts('L') })).toMatchObject([{ id: customer }])
})

it('a business keeps the offices from which it has billed, and each GSTIN has its office', async () => {
  const { boss } = works
  const place = `resources.profile.${boss.businessId}.profile`
  const profile = (await boss.post('/shells/business-env-list', {})).body.result[0].bsettings.resources.profile[boss.businessId].profile
  const [goa, mumbai] = profile.locationItems
  const [ofMumbai, ofGoa] = profile.gstInItems
  const save = async (changes: object) => {
    const userInput = { edits: { [place]: { ...profile, ...changes } }, scope: 'business' }
    const { status, body } = await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput })
    return status === 200 ? 'saved' : `${status} ${body.message}`
  }
  const renamed = { locationItems: [{ ...goa, locationCode: 'Panaji' }, mumbai] }

  expect(await save(renamed)).toBe('422 GSTIN "30OWN" belongs to the location "Goa". Choose another one for it.')
  expect(await save({ ...renamed, gstInItems: [ofMumbai, { ...ofGoa, locationCode: ['Panaji'] }] })).toBe('saved')
  const [{ id }] = await boss.apply('invoices', 'create', null, { businessLocationId: 'Panaji' })
  expect(await save({})).toBe(needed('The location "Panaji"', `Invoices ${id}`))
})
