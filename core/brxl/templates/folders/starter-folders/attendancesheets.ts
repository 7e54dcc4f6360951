/** What an employee worked under an allocation in one month, day by day and in total. The server makes the sheets. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import type { ListReportConfig, ReportColumn } from 'core/utils/vyx-reports-core'
import { attendanceRegisterTempl } from './config/attendanceRegisterTempl'
import {
  admin,
  bareTxn,
  inFiltersAndReports,
  number,
  ordinary,
  picker,
  type StarterTxn,
  select,
  starterFolder,
  text,
  unlabelled,
} from './starter-folder'

const total = (id: string, label: string, keys?: FieldDef) => number(id, label, { ...inFiltersAndReports, defaults: 0, ...keys })
const computed = { readonlyExpr: 'true' }

const open = (keys: Partial<StarterTxn>): Partial<StarterTxn> => ({ permissions: admin, displayOrder: null, ...keys })

const column = (header: string, expr: string, type: ReportColumn['type'], keys?: Partial<ReportColumn>): ReportColumn => ({
  expr,
  header,
  type,
  ...keys,
})

const register = (): ListReportConfig => ({
  reportType: 'predefined',
  title: 'Attendance Register',
  dataSource: 'attendancesheets',
  filters: 'month == getCurrentMonth() and year == getCurrentYear()',
  projections: {
    cols: [
      column('month', 'month.id', 'string', { visible: false }),
      column('year', 'year.id', 'string', { visible: false }),
      column('Contract ID', 'contractId.id', 'string'),
      column('Contract Name', 'contractId.name', 'string'),
      column('Location Code', 'locationCode', 'string'),
      column('Emp Name', 'employeeId.employeeName', 'string'),
      column('Designation', 'designation.name', 'string'),
      column('Working Days', 'workingDays', 'number'),
      column('Contract Hrs', 'contractHrs', 'number'),
      column('Working Hrs', 'workingHrs', 'number'),
      column('Overtime Hours', 'overtimeHrs', 'number'),
      column('Attendance Days', 'attendanceDays', 'number'),
      column('Overtime Days', 'overtimeDays', 'number'),
      {
        expr: 'attendanceData',
        header: 'attendanceData',
        isAttribute: true,
        path: ['attributes', 'customFields', 'attendanceData'],
        visible: false,
      },
    ],
  },
  displayProperties: { bodyTemplate: attendanceRegisterTempl },
})

export const attendancesheets = starterFolder(() => ({
  row: {
    id: 'attendancesheets',
    label: 'Attendance Sheets',
    ...ordinary,
    allowOfflineOperation: true,
    printPreviewTemplate: '<table style="width: 100%;"></table>',
  },

  fields: [
    picker('contractId', 'Contract Id', 'contractId', { ...inFiltersAndReports, textFields: { id: true } }),
    total('contractHrs', 'Contract Hrs', { defaults: 8 }),
    picker('customerId', 'Customer', 'customerId', { ...inFiltersAndReports, textFields: { name: true }, primaryFilterId: 'name' }),
    text('locationCode', 'Location Code', { ...inFiltersAndReports, defaults: null }),
    ...[
      picker('employeeId', '', 'employeeId', {
        ...inFiltersAndReports,
        textFields: { employeeName: true },
        primaryFilterId: 'employeeName',
      }),
      picker('designation', '', 'productName', { ...inFiltersAndReports, textFields: { name: true }, defaults: null, notnull: true }),
      select('month', '', 'month', { ...inFiltersAndReports, defaults: '01', notnull: true }),
      select('year', '', 'year', { ...inFiltersAndReports, defaults: '2017', notnull: true }),
      total('workingDays', '', computed),
      total('workingHrs', ''),
      total('overtimeHrs', ''),
      total('overtimeDays', ''),
    ].map(unlabelled),
    total('attendanceDays', 'Total Presence Days', computed),
    total('netAttendanceDays', 'Net Attendance Days', computed),
  ],

  txns: [
    bareTxn('create', open({ label: 'Create', txnServerHandler: 'vyx_tracking_txn_create' })),
    bareTxn('view', open({ label: 'View' })),
    bareTxn('list', open({ label: 'List' })),
  ],

  listReportsConfig: [{ id: 'monthlyAttendanceRegister', value: register() }],
}))
