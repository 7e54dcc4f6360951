/** Reports on people: the monthly returns to the provident fund, attendance by GPS, and where everybody went. */
import type { ReportColumn } from 'core/utils/vyx-reports-core'
import { gpsAttendanceTempl } from './config/gpsAttendanceTempl'
import { column, listReport, notSummed } from './list-report'
import type { ReportSeed } from './starter-folder'

const happenedThisMonth = (field: string) => `getMonth(${field}) == getCurrentMonth() and getYear(${field}) == getCurrentYear()`

const shown = (header: string, expr: string, type?: ReportColumn['type']) => column(header, expr, type, notSummed)

const day = (header: string, expr: string): ReportColumn => ({ ...shown(header, expr, 'date'), format: 'dd/MM/yyyy' })

/** The return asks for it, but employees have no such field. */
const unknown = (answer: ReportColumn): ReportColumn => ({ ...answer, virtual: true })

const exitMembers = () =>
  listReport('pfStatutoryReportExitMembers', {
    title: 'PF Statutory Report ( Exit Members )',
    dataSource: 'employees',
    filters: happenedThisMonth('dateOfLeaving'),
    cols: [
      shown('UAN', 'uanNo', 'string'),
      day('Exit Date', 'dateOfLeaving'),
      shown('Exit Reason Code', 'reasonOfLeavingForPf.key', 'string'),
    ],
    displayProperties: { header: null },
  })

const newMembers = () =>
  listReport('pfStatutoryReportNewMembers', {
    title: 'PF Statutory Report ( New Members )',
    dataSource: 'employees',
    filters: happenedThisMonth('dateOfJoining'),
    cols: [
      shown('UAN', 'uanNo', 'string'),
      unknown(shown('Previous Member ID', 'previousMemberId', 'text')),
      shown('Member Name', 'employeeName', 'text'),
      day('DOB', 'birthDate'),
      day('DOJ', 'dateOfJoining'),
      shown('Gender', 'gender.key', 'text'),
      shown('Father/Husband Name', 'fatherName'),
      shown('Relationship With Member', 'relationshipWithMember.key', 'text'),
      shown('Mobile', 'mobile', 'text'),
      shown('Email ID', 'emailId', 'text'),
      shown('Nationality', 'nationality.key', 'text'),
      unknown(shown('Wages as on Joining', 'wagesAsOnJoining', 'text')),
      shown('Qualification', 'qualification.key', 'text'),
      shown('Marital Status', 'maritalStatus.key', 'text'),
      unknown(shown('Is International Worker', 'isInternationalWorker', 'text')),
      unknown(shown('Country Of Origin', 'countryOfOrigin', 'text')),
      unknown(shown('Passport Number', 'internationalPassportNo', 'text')),
      unknown(day('Passport Valid From Date', 'internationalPassportValidFromDate')),
      unknown(day('Passport Valid Till Date', 'internationalPassportValidTillDate')),
      unknown(shown('Is Physical Handicap', 'isPhysicallHandicapped', 'text')),
      unknown(shown('Locomotive', 'isLocomotive', 'text')),
      unknown(shown('Hearing', 'isHearing', 'text')),
      unknown(shown('Visual', 'isVisual', 'text')),
      shown('Bank Ac Number', 'bankAcNo', 'text'),
      shown('Bank IFSC', 'bankIfscCode', 'text'),
      shown('Name as in Bank', 'employeeName', 'text'),
      shown('PAN', 'panNo', 'text'),
      shown('Name as On PAN ', 'employeeName', 'text'),
      shown('Aadhaar No', 'aadharNo', 'text'),
      shown('Name as On Aadhaar', 'employeeName', 'text'),
    ],
    displayProperties: { header: null },
  })

const gpsAttendance = () =>
  listReport('gpsAttendance', {
    title: 'GPS Attendance Report',
    dataSource: 'gps_attendance',
    cols: [],
    displayProperties: { bodyTemplate: gpsAttendanceTempl },
  })

/** Settings of the statistics page. The report's id is also what it adds up along the route. */
const routeReport = (id: string, furtherBy: string | null): ReportSeed => ({
  id,
  value: {
    reportType: 'gps',
    y: 'rate',
    form: 'table',
    type: 'column',
    stacked: true,
    numerics: { route: true },
    enum1: 'employees.id',
    aggBy: { route: id },
    enum2: furtherBy,
  },
})

export function employeeReports(): ReportSeed[] {
  return [
    exitMembers(),
    newMembers(),
    gpsAttendance(),
    routeReport('distanceInKms', null),
    routeReport('distanceInMiles', null),
    routeReport('timeSpent', 'partners'),
    routeReport('visits', 'partners'),
  ]
}
