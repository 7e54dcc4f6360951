import { testEngines } from 'server/db/testing'
import { openTestServer, type TestServer } from 'server/http/testing'
import { day, openWorks, type Works } from 'server/payroll/testing'
import { joinAs } from 'server/records/testing'
import type { Firm } from 'server/txns/firm'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { periodsOf } from './periods'
import { chartOf } from './series'
import { type Tracks, travelSeries } from './travel'

let test: TestServer
let works: Works
beforeAll(async () => {
  // On PostgreSQL, where there is one, requests run beside each other.
  test = await openTestServer({}, testEngines.at(-1))
  works = await openWorks(test)
})
afterAll(() => test?.close())

const attendance = (attendanceType: string, chart: object = {}) => ({
  report: { enum1: 'employeeId', numerics: { id: true }, aggBy: { id: 'count' } },
  chart: { range: '6M', _start: day('2026-07-20'), _end: day('2026-09-03'), attendanceType, ...chart },
  control: { url: '/reports/docs', doctypeId: 'attendance' },
})

it('counts the days on which people were there, and those on which they were not', async () => {
  const ravi = await works.hire('Ravi Kumar')
  const asha = await works.hire('g100', { employeeName: 'Asha' })
  for (const guard of [ravi, asha]) await works.allocate(guard, '2026-08-01')
  await works.attend(ravi, '2026-08-12', { attendanceType: 'A' })
  const ask = async (type: string, chart?: object) => (await works.boss.post('/reports/docs', attendance(type, chart))).body
  const there = await ask('P')
  expect(there).toMatchObject({
    series: [
      { id: asha, name: 'Asha' },
      { id: ravi, name: 'Ravi Kumar' },
    ],
    of: 2,
  })
  const rows = (answer: any) => answer.result[0].vyx_get_employees_report.map((row: any) => [row.date, row[asha].value, row[ravi].value])
  expect(rows(there)).toEqual([
    [day('2026-07-20'), 0, 0],
    [day('2026-08-01'), 27, 26],
    [day('2026-09-01'), 2, 2],
  ])
  expect(rows(await ask('absent')).map((row: any) => row.slice(1))).toEqual([
    [0, 0],
    [0, 1],
    [0, 0],
  ])
  // What is entered late counts the next time.
  await works.leave(asha, '2026-08-24T03:30:00Z', '2026-08-25T12:30:00Z')
  expect(rows(await ask('absent'))[1].slice(1)).toEqual([2, 1])
})

it('makes the sheets of a month once when a chart and a report ask for them at the same moment', async () => {
  const guard = await works.hire('Sunil')
  await works.allocate(guard, '2026-07-01')
  const cols = [{ header: 'Name', expr: 'employeeId.employeeName' }]
  const period = { month: '07', year: '2026' }
  const config = { reportType: 'list', dataSource: 'attendancesheets', projections: { cols }, period }
  const july = attendance('P', { _start: day('2026-07-01'), _end: day('2026-07-31') })
  const answers = await Promise.all([works.boss.post('/reports/view', { config }), works.boss.post('/reports/docs', july)])
  expect(answers.map(({ status }) => status)).toEqual([200, 200])
  const sheets = await test.system.db.rows(
    `select id from applications.docs where type = 'attendancesheets' and deleted_at is null
     and attributes #> '{customFields,employeeId}' @> $1 and attributes #>> '{customFields,month}' = '07'`,
    [JSON.stringify([guard])],
  )
  expect(sheets).toHaveLength(1)
})

it('answers nobody who may not list the folder, and nothing that is no time', async () => {
  const guard = await joinAs(test, works.boss.businessId, 'Guard', ['team', 'guards'])
  expect((await guard.post('/reports/docs', attendance('P'))).status).toBe(403)
  const ask = async (chart: object) => (await works.boss.post('/reports/docs', attendance('P', chart))).status
  expect(await Promise.all([ask({ range: 'constructor' }), ask({ _end: day('2026-07-01') }), ask({ _start: day('1900-01-01') })])).toEqual([
    400, 400, 422,
  ])
})

it('shows as many people as one can tell apart: those who were picked, else those with the most', () => {
  const people = Array.from({ length: 60 }, (_, id) => ({ id, name: `Guard ${id}`, values: [id] }))
  const shown = (count: number, picked?: number[]) => chartOf([{ from: 0, to: 1 }], people.slice(0, count), picked)
  const idsOf = ({ series }: ReturnType<typeof chartOf>) => series.map(({ id }) => Number(id)).sort((one, other) => one - other)
  expect(idsOf(shown(50, [3]))).toHaveLength(50)
  expect(idsOf(shown(60, [3, 7]))).toEqual([3, 7])
  expect(idsOf(shown(60))).toEqual(people.slice(10).map(({ id }) => id))
  expect(shown(60).of).toBe(60)
})

describe('the ways of people', () => {
  const time = (text: string) => Date.parse(`${text}+05:30`)
  const stay = { uid: '412:Dock 4', from: time('2026-08-03T10:20'), to: time('2026-08-03T11:50') }
  const place = (at: string, longitude: number) => ({ time: time(at), longitude, latitude: 0 })
  /** 111 km at a quarter past ten, and 222 km at noon. */
  const places = [place('2026-08-03T09:00', 0), place('2026-08-03T10:15', 1), place('2026-08-03T12:00', 3)]

  async function series(
    range: string,
    [from, to]: [string, string],
    measure: 'distanceInKms' | 'timeSpent' | 'visits',
    customerIds = [412],
  ) {
    const { employeeId } = works.boss
    const tracks: Tracks = {
      tracksOf: async () => [{ employeeId, kms: 333, stays: [stay], places }],
      async *sumsByDay() {
        const [evening, midnight, morning] = ['2026-08-03T22:00', '2026-08-04T00:00', '2026-08-04T06:00'].map(time)
        const before = { ...stay, from: evening, to: midnight }
        const after = { ...stay, from: midnight, to: morning, goesOn: true }
        yield { day: time('2026-08-03T00:00'), sums: [{ employeeId, kms: 17.8, stays: [stay, before] }] }
        yield { day: midnight, sums: [{ employeeId, kms: 0, stays: [after] }] }
      },
    }
    const periods = periodsOf(range, { from: time(from), to: time(to) }, '+05:30')
    const question = { asker: new AbortController().signal, measure, employeeIds: [], customerIds }
    const work = (firm: Firm) => travelSeries(tracks, firm, periods, question)
    const [{ name, values }] = await test.system.inFirm(works.boss.businessId, work, { createdBy: employeeId })
    expect(name).toBe('boss')
    return values.map(Math.round)
  }

  const morning: [string, string] = ['2026-08-03T09:00', '2026-08-03T13:00']
  const week: [string, string] = ['2026-07-29T00:00', '2026-08-05T00:00']

  it('name everybody who is tracked, also who went nowhere', async () => {
    const { boss } = works
    const idle = await joinAs(test, boss.businessId, 'Idle', ['drivers'])
    await boss.apply('groups', 'create', null, { id: 'drivers', name: 'Drivers', tracking: 'enforced' })
    const route = {
      control: {},
      report: { enum1: 'name', aggBy: { route: 'visits' } },
      chart: { range: '1W', _start: `${week[0]}+05:30`, _end: `${week[1]}+05:30` },
    }
    const { body } = await boss.post('/reports/gps', route)
    expect(body).toMatchObject({ series: [{ id: idle.employeeId, name: 'Idle' }], of: 1 })
  })

  it('are counted by hours, and by days from the sums of each day', async () => {
    expect(await series('1D', morning, 'distanceInKms')).toEqual([0, 111, 0, 222])
    expect(await series('1D', morning, 'visits')).toEqual([0, 1, 0, 0])
    expect(await series('1W', week, 'distanceInKms')).toEqual([0, 0, 0, 0, 0, 18, 0])
    expect(await series('1W', week, 'timeSpent')).toEqual([0, 0, 0, 0, 0, 4, 6])
    expect(await series('3Mw', week, 'visits')).toEqual([0, 2])
    expect(await series('1W', week, 'visits', [7])).toEqual([0, 0, 0, 0, 0, 0, 0])
  })
})
