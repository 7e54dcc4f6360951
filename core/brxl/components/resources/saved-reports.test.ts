/*
 * Checks which saved reports and filters are offered and which page opens them. Those of the
 * business are read from `bsettings` by `enumReports` and `enumFilters`, those of a user from
 * `usettings` by `customReports` and `customFilters`.
 */
import { expect, it } from 'vitest'
import { ids, settings } from '../../testing/business'
import { customFilters, enumFilters } from './saved-filters'
import { customReports, enumReports } from './saved-reports'

/**
 * `lost` has no folder, so no folder may list it.
 */
const bsettings = settings({
  resources: {
    report: {
      gpsAttendance: { reportType: 'gps', dataSource: 'employees' },
      visits: { reportType: 'gps', dataSource: 'employees' },
      unpaid: { reportType: 'list', dataSource: 'invoices' },
      late: { reportType: 'list', dataSource: 'attendance' },
    },
    filter: { open: { title: 'Open', doctypeId: 'invoices' }, mine: { title: 'Mine', doctypeId: 'visits' }, lost: { title: 'Lost' } },
  },
})

// The columns are title, roles, inputs and expected ids. In the last case the buyer is first
// narrowed to gpsAttendance; the default type 'list' then drops it, and the result stays empty
// instead of falling back to the other reports.
it.each([
  ['list reports by default', [], {}, ['unpaid', 'late']],
  ['reports on one folder', [], { reportDoctypeId: 'invoices' }, ['unpaid']],
  ['gps reports', [], { reportType: 'gps' }, ['gpsAttendance', 'visits']],
  ['a buyer sees the attendance report', ['buyer'], { reportType: 'gps' }, ['gpsAttendance']],
  ['and no other', ['buyer'], {}, []],
])('%s', (_name, role, inputs, expected) => {
  expect(ids(enumReports({ businessId: 42, bsettings, env: { role } })({ doctypeId: 'reports', ...inputs }))).toEqual(expected)
})

it('lists the saved filters of the folder alone', () => {
  const names = (doctypeId: string) => enumFilters({ businessId: 42, bsettings })({ doctypeId }).map(({ queryName }) => queryName)
  expect(names('invoices')).toEqual(['Open'])
  expect(names('')).toEqual([])
})

it("opens the user's own filters and reports on the pages that show them", () => {
  // `Plain` has neither a model nor a `control`, so it takes the general report page and must not
  // fail on the absent folder.
  const customReport = { Visits: { reportingModel: 'svrVisit', control: { doctypeId: 'devices' } }, Plain: {} }
  const usettings = { devices: { customFilter: { Idle: { doctypeId: 'devices' } }, customReport } }
  const pages = (entries: { name: string; path?: string }[]) => entries.map(({ name, path }) => [name, path])
  // The first entry keeps its fixed page, while the saved one takes the page of the folder.
  expect(pages(customFilters({ usettings })({ doctypeId: 'devices' }))).toEqual([
    ['Default', 'tracking-list.html'],
    ['Idle', 'devices-list.html'],
  ])
  expect(pages(customReports({ usettings })({ doctypeId: 'devices' }))).toEqual([
    ['Visits', 'svr-visit-report.html'],
    ['Plain', 'report.html'],
  ])
  // Without any user settings, a folder id that plain objects inherit as a key must still give the
  // fixed entry alone.
  expect(pages(customFilters({})({ doctypeId: 'constructor' }))).toEqual([['Default', 'tracking-list.html']])
})
