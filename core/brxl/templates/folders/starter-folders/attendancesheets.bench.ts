/** The attendance register of a firm with 500 guards. */
import type { ListReportConfig } from 'core/utils/vyx-reports-core'
import { escapeHtml, vyxTemplate } from 'core/utils/vyx-template'
import { vyxUtility } from 'core/utils/vyx-utility'
import { bench, describe } from 'vitest'
import { attendancesheets } from './attendancesheets'

const timezone = '+05:30'
const config = attendancesheets().listReportsConfig[0].value as ListReportConfig
const shown = config.projections!.cols.filter(({ visible }) => visible !== false)
const daysOf = (month: string, year: string) =>
  vyxUtility.getDatesFromDateRange(
    vyxUtility.getFirstDateOfMonth(month, year, timezone),
    vyxUtility.getLastDateOfMonth(month, year, timezone),
  )

interface Day {
  attType: string
  workingHrs: number
  overtimeHrs: number
}

const rows = Array.from({ length: 500 }, (_, row) => ({
  month: '07',
  year: '2017',
  ...Object.fromEntries(shown.map(({ header }) => [header, `${header} ${row}`])),
  attendanceData: Object.fromEntries(
    daysOf('07', '2017').map(({ dtString }, day): [string, Day] => [dtString, { attType: 'P', workingHrs: 8, overtimeHrs: day % 3 }]),
  ),
}))

const dayText = ({ attType, workingHrs, overtimeHrs }: Day) => `${attType}( ${workingHrs}${overtimeHrs > 0 ? `+${overtimeHrs}` : ''})`

describe('the attendance register of 500 guards', () => {
  bench('its template', () => {
    const data = { rows, env: { businessName: 'North Gate', timezone }, config, vyxUtility }
    vyxTemplate.processLodashTemplate(config.displayProperties?.bodyTemplate, data, { html: true })
  })
  bench('plain joining of its cells', () => {
    const days = daysOf('07', '2017')
    const cells = (row: Record<string, any>) => [
      ...shown.map(({ header }) => row[header]),
      ...days.map(({ dtString }) => dayText(row.attendanceData[dtString])),
    ]
    void rows
      .map(
        (row) =>
          `<tr>${cells(row)
            .map((cell) => `<td>${escapeHtml(cell)}</td>`)
            .join('')}</tr>`,
      )
      .join('\n')
  })
})
