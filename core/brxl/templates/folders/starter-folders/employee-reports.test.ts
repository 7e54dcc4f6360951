import { type ListReportConfig, vyxReportsCore } from 'core/utils/vyx-reports-core'
import { expect, it } from 'vitest'
import { employeeReports } from './employee-reports'

const time = '2017-07-04T04:30:00.000Z'

/** The rows of one site, as texts. */
function attendance(role: string): string[] {
  const config = employeeReports().find(({ id }) => id === 'gpsAttendance')?.value as ListReportConfig
  const guard = { employeeName: 'Ravi', attendanceStatus: 'Present', starttime: time, submitAV: 1, avStartTime: time }
  const header = [{ shiftBlock: 'day', inTime: time, outTime: time, actualQty: 1, contractQty: 2 }]
  const rows = [{ customerName: 'Mill', arData: [{ locationCode: 'gate', header, data: { day: { 5: guard, 6: null } } }] }]
  const env = { role: [role], timezone: '+05:30' }
  const { reportBody } = vyxReportsCore.getReportHtml({ config, rows, ctrlParams: { offset: 0 }, env })
  const lines = reportBody.split('</tr>').map((line) =>
    line
      .replace(/<[^>]+>/g, ' ')
      .replace(/\s+/g, ' ')
      .trim(),
  )
  return lines.filter(Boolean)
}

it('the GPS attendance report shows details to suppliers alone', () => {
  const when = '10:00 (04 Jul 2017)'
  const summary = [`SHIFT BLOCK day ${when} - ${when}`, 'SUMMARY', 'Actual / Contracted 1/2', 'NAME DETAILS']
  expect(attendance('buyer')).toEqual(['Times - HH:MM Verified Attendance - ✔ gate', ...summary, 'Ravi Present ✔'])
  expect(attendance('supplier')).toEqual([
    'Times - HH:MM * - Insufficient Data Mill - gate',
    ...summary,
    'Headers Status Start Time End Time Breaks Time Break Counts AV R/S AV Times',
    'Ravi Present 10:00 1 10:00',
  ])
})
