/** What the returns to the authorities need beyond the stored fields: columns, forms of values, and tests. */
import type { RecordOf, ValuesOf } from 'core/brxl/records'
import { vyxUtility } from 'core/utils/vyx-utility'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { ReportEnv, ReportFilterValues, ReportRow, TabularColumn } from './records'

interface StatutoryReport {
  columns?(filterValues: ReportFilterValues, env: ReportEnv): TabularColumn[]
  /** The value to show, given the value so far. */
  transform?(row: ReportRow, column: TabularColumn, filterValues: ReportFilterValues, value: unknown, timezone?: string): unknown
  /** By column id. */
  validations?: Record<string, (value: unknown) => boolean>
}

const employeeField = (label: string, order: number, field: string, type = 'text', format?: string): TabularColumn => ({
  label,
  order,
  type,
  path: ['attributes', 'customFields', field],
  ...(format && { format }),
})

const isPresent = (value: unknown): boolean => value !== null && value !== undefined && value !== ''

const reports: Record<string, StatutoryReport> = {
  esicStatutoryReport: { transform: showLeaversOfTheMonth },
  pfStatutoryReportEcr: {
    columns: () => [employeeField('EDLI WAGES', 6, 'epsSalary', 'number', '%d')],
    validations: { uanNo: isPresent },
  },
  pfStatutoryReportArrears: {
    columns: () => [employeeField('ARREAR EDLI WAGES', 5, 'epsSalary', 'number', '%d')],
    validations: { uanNo: isPresent },
  },
  pfStatutoryReportExitMembers: { transform: datesWithSlashes('dateOfLeaving') },
  pfStatutoryReportNewMembers: {
    columns: () => [
      employeeField('Previous Member ID', 2, 'previousMemberId'),
      employeeField('Wages as on Joining', 12, 'wagesAsOnJoining'),
      employeeField('Is International Worker', 15, 'isInternationalWorker'),
      employeeField('Country Of Origin', 16, 'countryOfOrigin'),
      employeeField('Passport Number', 17, 'internationalPassportNo'),
      employeeField('Passport Valid From Date', 18, 'internationalPassportValidFromDate'),
      employeeField('Passport Valid Till Date', 19, 'internationalPassportValidTillDate'),
      employeeField('Is Physical Handicap', 20, 'isPhysicallyHandicapped'),
      employeeField('Locomotive', 21, 'isLocomotive'),
      employeeField('Hearing', 22, 'isHearing'),
      employeeField('Visual', 23, 'isVisual'),
      employeeField('Name as in Bank', 26, 'nameAsInBank'),
      employeeField('Name as On PAN ', 28, 'nameAsOnPan'), // the authority's form has the blank
      employeeField('Name as On Aadhaar', 30, 'nameAsOnAadhaar'),
    ],
    transform: datesWithSlashes('dateOfJoining', 'birthDate'),
  },
  monthlyAttendanceRegister: { columns: dayColumns, transform: showAttendance },
}

export function statutoryReport(reportId: string | undefined): StatutoryReport | undefined {
  return reportId !== undefined && Object.hasOwn(reports, reportId) ? reports[reportId] : undefined
}

/** The ids of month and year: a choice in the filter leaves whole options. */
export function periodIn(filterValues: ReportFilterValues) {
  const { month, year } = valuesOf(filterValues)
  return { month: idOf<string>(month), year: idOf<string | number>(year) }
}

export function columnId({ path }: TabularColumn): string {
  return String(path[path.length - 1])
}

/** Reason and last working day are reported only in the month in which the employee left. */
function showLeaversOfTheMonth(row: ReportRow, column: TabularColumn, filterValues: ReportFilterValues, value: unknown, timezone?: string) {
  const id = columnId(column)
  if (id === 'dateOfLeaving') return leftInMonth(row, filterValues, timezone) ? value : null
  if (id === 'reasonOfLeavingForEsi') return (leftInMonth(row, filterValues, timezone) && value) || 0
  return value
}

function leftInMonth(row: ReportRow, filterValues: ReportFilterValues, timezone?: string): boolean {
  const employee = firstPicked((valuesOf(row).employeeId ?? row.employeeId) as RecordOf<'employees'>[] | undefined)
  const date = vyxUtility.makeDate(valuesOf(employee).dateOfLeaving)
  if (!date) return false
  const left = vyxUtility.translateDateToBusinessTimezone(date, timezone)
  const { month, year } = periodIn(filterValues)
  return left.getMonth() + 1 === Number(month) && left.getFullYear() === Number(year)
}

function datesWithSlashes(...ids: (keyof ValuesOf<'employees'>)[]): StatutoryReport['transform'] {
  return (_row, column, _filterValues, value) =>
    typeof value === 'string' && ids.some((id) => id === columnId(column)) ? value.replaceAll('-', '/') : value
}

/** One column for each day. The attendance of a day is stored under the ISO text of its business midnight. */
function dayColumns(filterValues: ReportFilterValues, { timezone }: ReportEnv): TabularColumn[] {
  const { month, year } = periodIn(filterValues)
  if (!month || !year) return []
  const first = vyxUtility.getFirstDateOfMonth(month, year, timezone)
  const last = vyxUtility.getLastDateOfMonth(month, year, timezone)
  return vyxUtility.getDatesFromDateRange(first, last).map(({ dtString }, at) => ({
    label: String(at + 1).padStart(2, '0'),
    order: 20 + at,
    type: 'text',
    path: ['attributes', 'customFields', 'attendanceData', dtString, 'attType'],
  }))
}

/** "P (8+4)": present for 8 hours, with 4 hours of overtime. */
function showAttendance(row: ReportRow, column: TabularColumn, _filterValues: ReportFilterValues, value: unknown): unknown {
  if (columnId(column) !== 'attType') return value
  const day = vyxUtility.getObjectValueByKey<Record<string, unknown>>(row, column.path.slice(0, -1))
  if (!day) return ''
  const overtime = Number(day.overtimeHrs) > 0 ? `+${day.overtimeHrs}` : ''
  return `${day.attType ?? ''} (${day.workingHrs ?? 0}${overtime})`
}
