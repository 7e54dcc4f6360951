import type { EmployeesReport } from 'core/utils/vyx-utility/team-answers'
import { openTestServer, type TestClient, type TestServer } from 'server/http/testing'
import { packTracks } from 'server/location'
import { joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'

const minute = 60_000
const hour = 60 * minute
const day = 24 * hour
const noon = Date.parse('2026-08-04T12:00+05:30')
const at = (time: number) => new Date(time).toISOString()
type Place = [longitude: number, latitude: number]
const gate: Place = [73.85, 18.52]
const dock: Place = [73.934, 18.52]

function siteAt([x, y]: Place, locationCode: string) {
  const corners = [[-1, -1], [1, -1], [1, 1], [-1, 1], [-1, -1]].map(([across, up]) => [x + across / 1000, y + up / 1000]) // biome-ignore format: one ring
  return { locationCode, location: { type: 'FeatureCollection', features: [{ properties: {}, geometry: { coordinates: [corners] } }] } }
}

/** A position in each minute. */
const stay = ([longitude, latitude]: Place, from: number, minutes: number) =>
  Array.from({ length: minutes + 1 }, (_, each) => ({ time: from + each * minute, longitude, latitude, accuracy: 10 }))

let test: TestServer
let boss: Awaited<ReturnType<TestServer['signUp']>>
let asha: TestClient & { employeeId: number }
let sunil: TestClient & { employeeId: number }
let customers: number[]

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: noon })
  test = await openTestServer()
  boss = await test.signUp('north')
  asha = await joinAs(test, boss.businessId, 'Asha', ['guards'])
  sunil = await joinAs(test, boss.businessId, 'Sunil', ['guards'])
  await boss.apply('groups', 'edit', 'guards', { tracking: 'enforced' })
  customers = await store(test, boss.businessId, 'partners', [
    { name: 'Acme', customFields: { locationItems: [siteAt(gate, 'Gate')] } },
    { name: 'Harbour', customFields: { locationItems: [siteAt(dock, 'Dock 4'), siteAt([74, 18], 'Nobody there')] } },
  ])
  await asha.post('/location/saveLocations', [...stay(gate, noon - 180 * minute, 30), ...stay(dock, noon - 60 * minute, 60)])
  await sunil.post('/location/saveLocations', stay(dock, noon - 20 * minute, 20))
  const location = { latitude: 18.52, longitude: 73.85, time: noon - 170 * minute }
  await store(test, boss.businessId, 'AV', [
    { txnDate: at(noon - 170 * minute), createdBy: asha.employeeId, customFields: { location, photo: [7] } },
    { txnDate: at(noon - 3000 * minute), createdBy: asha.employeeId, customFields: { location } },
    { txnDate: at(noon - minute), createdBy: asha.employeeId },
  ])
})
afterAll(async () => {
  vi.useRealTimers()
  await test?.close()
})

async function ask(client: TestClient, more: object = {}, url = '/reports/addressbook') {
  const answer = await client.post(url, {
    report: { form: 'map', numerics: { route: true }, aggBy: { route: 'visits' }, enum1: 'employees.id' },
    chart: { range: '1D' },
    control: {},
    map: { _start: at(noon - 1440 * minute), _end: at(noon) },
    ...more,
  })
  return answer.status === 200 ? (answer.body.result[0].vyx_get_employees_report as EmployeesReport) : answer.status
}

const visitors = ({ reports }: EmployeesReport, customer: number) =>
  reports[customer]?.map(({ name, site, visits, hours }) => [name.name, site, visits, hours])

it('shows who went where, whom he visited, and what he recorded there', async () => {
  const map = (await ask(boss)) as EmployeesReport
  expect(map.routes.map(({ id, name }) => [id, name.name])).toEqual([
    [asha.employeeId, 'Asha'],
    [sunil.employeeId, 'Sunil'],
  ])
  expect(map.routes[0].routes!.trip.summary.length).toBeCloseTo(8.86, 1)
  expect(map.geojson.map(({ id, name }) => [id, name])).toEqual([
    [customers[0], 'Acme'],
    [customers[1], 'Harbour'],
  ])
  expect(visitors(map, customers[0])).toEqual([['Asha', 'Gate', 1, 0.5]])
  expect(visitors(map, customers[1])).toEqual([
    ['Asha', 'Dock 4', 1, 1],
    ['Sunil', 'Dock 4', 1, 0.33],
  ])
  expect(map.docs).toMatchObject([
    {
      type: 'AV',
      created_by: asha.employeeId,
      createdBy: { name: 'Asha' },
      attributes: { customFields: { location: { latitude: 18.52 } } },
    },
  ])
})

it('is narrowed by time, people and customers', async () => {
  const lastHalfHour = (await ask(boss, { map: { _start: at(noon - 30 * minute), _end: at(noon) } })) as EmployeesReport
  expect(visitors(lastHalfHour, customers[1])).toEqual([
    ['Asha', 'Dock 4', 1, 0.5],
    ['Sunil', 'Dock 4', 1, 0.33],
  ])
  expect([lastHalfHour.docs, lastHalfHour.geojson.length]).toEqual([[], 1])
  const ofSunil = (await ask(boss, { chart: { range: '1D', employees: { id: [sunil.employeeId] } } })) as EmployeesReport
  expect([ofSunil.docs, ofSunil.routes.length, Object.keys(ofSunil.reports)]).toEqual([[], 1, [String(customers[1])]])
  const atAcme = (await ask(boss, { chart: { range: '1D', partners: [customers[0]] } })) as EmployeesReport
  expect(Object.keys(atAcme.reports)).toEqual([String(customers[0])])
})

it('counts a night at a site once, in all its hours, and an evening and a morning twice', async () => {
  const night = { map: { _start: at(noon - 4 * day), _end: at(noon - 2 * day) } }
  const midnight = noon - 3 * day - 12 * hour
  await sunil.post('/location/saveLocations', [...stay(gate, midnight - hour, 180), ...stay(dock, midnight + 3 * hour, 60)])
  await asha.post('/location/saveLocations', [...stay(gate, midnight - hour, 30), ...stay(gate, midnight + hour, 30)])
  for (const work of [async () => {}, packTracks]) {
    await work(test.system)
    const map = (await ask(boss, night)) as EmployeesReport
    expect(visitors(map, customers[0])).toEqual([
      ['Asha', 'Gate', 2, 1],
      ['Sunil', 'Gate', 1, 3],
    ])
  }
  // Whoever looks from midnight on sees a visit as well.
  const morning = (await ask(boss, { map: { _start: at(midnight + 1), _end: at(midnight + hour) } })) as EmployeesReport
  expect(visitors(morning, customers[0])).toEqual([['Sunil', 'Gate', 1, 1]])
})

it('shows the records of a folder, as far as the caller may view them', async () => {
  const recordsFor = async (client: TestClient) => {
    const map = (await ask(client, { control: { doctypeId: 'AV' } }, '/reports/docs')) as EmployeesReport
    return [map.docs.length, map.routes]
  }
  expect(await recordsFor(boss)).toEqual([1, []])
  expect(await recordsFor(sunil)).toEqual([0, []])
})

it('says that there are older records than a map can show, also where some of the newest have no position', async () => {
  const photo = (index: number) => ({
    txnDate: at(noon - minute - index),
    createdBy: asha.employeeId,
    customFields: index % 2 ? { location: { latitude: 18.52, longitude: 73.85, time: noon } } : {},
  })
  await store(
    test,
    boss.businessId,
    'AV',
    Array.from({ length: 600 }, (_, index) => photo(index)),
  )
  expect(await ask(boss, { control: { doctypeId: 'AV' } }, '/reports/docs')).toMatchObject({ docs: { length: 250 }, hasOlder: true })
})

it('answers the office alone, and no time that is none', async () => {
  const stranger = await test.signUp('south')
  expect(await ask(asha)).toBe(403)
  expect(await ask(stranger, { chart: { range: '1D', employees: { id: [asha.employeeId] } } })).toMatchObject({
    routes: [],
    docs: [],
    reports: {},
  })
  expect(await ask(boss, { map: { _start: at(noon), _end: null } })).toBe(400)
})
