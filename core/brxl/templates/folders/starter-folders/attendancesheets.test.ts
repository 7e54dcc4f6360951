import type { ListReportConfig } from 'core/utils/vyx-reports-core'
import { vyxTemplate } from 'core/utils/vyx-template'
import { vyxUtility } from 'core/utils/vyx-utility'
import { expect, it } from 'vitest'
import { attendancesheets } from './attendancesheets'

/** The attendance register as the texts of its cells, line by line. */
function register(rows: Record<string, unknown>[]): string[][] {
  const config = attendancesheets().listReportsConfig[0].value as ListReportConfig
  const env = { businessName: 'Safe & Co', timezone: '+05:30' }
  const page = vyxTemplate.processLodashTemplate(config.displayProperties?.bodyTemplate, { rows, env, config, vyxUtility }, { html: true })
  expect(page).toContain('>Safe &amp; Co</h3>')
  expect(config).toEqual(attendancesheets().listReportsConfig[0].value)
  const cells = (line: string) => [...line.matchAll(/<t[hd]>(.*?)<\/t[hd]>/g)].map(([, text]) => text)
  return [...page.matchAll(/<tr.*?<\/tr>/gs)].map(([line]) => cells(line))
}

const columns = [
  ['S.No.', 'Contract ID', 'Contract Name', 'Location Code', 'Emp Name', 'Designation', 'Working Days', 'Contract Hrs'],
  ['Working Hrs', 'Overtime Hours', 'Attendance Days', 'Overtime Days'],
].flat()

it('the register has a column for each day of the month', () => {
  const attendanceData = {
    '2024-01-31T18:30:00.000Z': { attType: 'P', workingHrs: 8, overtimeHrs: 4 },
    '2024-02-01T18:30:00.000Z': { attType: 'P', workingHrs: 7.5, overtimeHrs: 0 },
    '2024-02-02T18:30:00.000Z': { attType: 'A', workingHrs: 0, overtimeHrs: 0 },
    '2024-02-03T18:30:00.000Z': { workingHrs: 8 },
    '2024-02-28T18:30:00.000Z': { attType: 'P', workingHrs: 0, overtimeHrs: 8 },
  }
  const sheet = { month: '02', year: '2024', 'Emp Name': '<b>Asha</b>', 'Working Days': 0, 'Contract ID': null }
  const [headings, asha, other] = register([{ ...sheet, attendanceData }, sheet])

  expect(headings.slice(0, 12)).toEqual(columns)
  expect(headings.slice(12)).toEqual(Array.from({ length: 29 }, (_, day) => String(day + 1).padStart(2, '0')))
  expect(asha.slice(0, 7)).toEqual(['1', '', '', '', '&lt;b&gt;Asha&lt;/b&gt;', '', '0'])
  expect(asha.slice(12)).toEqual(['P( 8+4)', 'P( 7.5)', 'A( 0)', ...Array(25).fill(''), 'P( 0+8)'])
  expect(other[0]).toBe('2')
  expect(other.slice(12)).toEqual(Array(29).fill(''))
})

it('without sheets it shows its headings alone', () => {
  expect(register([])).toEqual([columns])
})
