import type { BusinessDoctypes } from 'app/data/business-doctypes'
import type { ListReportConfig } from 'core/utils/vyx-reports-core'
import { expect, it } from 'vitest'
import { missingRows } from './missing-rows'

const labels: Record<string, string> = { payslips: 'Payslips', employees: 'Employees', attendancesheets: 'Attendance Sheets', AV: 'AV' }
const folders = {
  doctypes: { ask: () => [{ id: 'dateOfLeaving', label: 'Date of Leaving' }] } as unknown as BusinessDoctypes,
  labelOf: (id: string) => labels[id]!,
}
const ofMonth = 'month == getCurrentMonth() and year == getCurrentYear()'
const part = (dataSource: string) => ({ title: '', dataSource, filters: ofMonth, projections: { cols: [] } })

it.each([
  [{ dataSource: 'payslips', filters: `payslipStatus == "approved" and ${ofMonth}` }, 'No approved payslips for January 2027.'],
  [
    { dataSource: 'attendancesheets', filters: `${ofMonth} and paidByCustomer == "no"` },
    'There is nothing in this report for January 2027.',
  ],
  [
    { dataSource: 'employees', filters: 'getMonth(dateOfLeaving) == getCurrentMonth()' },
    'No employees with "Date of Leaving" in January 2027.',
  ],
  [{ dataSource: 'payslips', filters: `payslipStatus != "approved" and ${ofMonth}` }, 'There is nothing in this report for January 2027.'],
  [{ dataSource: 'AV' }, 'No AV for January 2027.'],
  [{ config: [part('payslips'), part('AV')] }, 'No payslips or AV for January 2027.'],
] as [ListReportConfig, string][])('%j: %s', (config, message) => {
  expect(missingRows(config, { month: '01', year: '2027' }, folders)).toBe(message)
})
