/** Days that went otherwise than the allocation says: absences, leaves, other shifts and times. The roster writes them. */
import { contract, customerOfContract, designation } from './deployment-fields'
import { bold, businessHeading, dateValue, pairs, printPage, rule, value } from './print-layout'
import {
  employeePicker,
  inFiltersAndReports,
  ordinary,
  type ReportConfigValues,
  select,
  standardTxns,
  starterFolder,
  text,
} from './starter-folder'

const printLayout = () =>
  printPage(
    businessHeading,
    rule,
    pairs(
      [['Attendance Id', value('preview.id')]],
      [['Creation Date:', dateValue('preview.creationDate')]],
      [['Employee Name:', bold(value('fields.employeeId[0].name'))]],
      [['Customer Name:', bold(value('fields.customerId[0].name'))]],
      [
        ['Contract Id:', value('fields.contractId[0].id')],
        ['Location Code:', value('fields.locationCode')],
      ],
      [
        ['Over Time (Hrs):', value('fields.overtimeHrs')],
        ['Attendance Type:', bold(value('fields.attendanceType'))],
      ],
    ),
    rule,
  )

/** Half a year of records, counted by employee and attendance type. */
const countByEmployee = (title: string, attendanceType: string): ReportConfigValues => ({
  chart: { range: '6M', legends: [], selectedLegends: [], attendanceType },
  report: {
    title,
    y: 'rate',
    form: 'table',
    type: 'column',
    stacked: true,
    aggBy: { id: 'count' },
    numerics: { id: true },
    enum1: 'employeeId',
    enum2: 'attendanceType',
    labelEnum1: 'Analyze by Guard',
    labelEnum2: 'Further Analyze by Attendance Type',
  },
  control: { url: '/reports/docs', doctypeId: 'attendance' },
})

export const attendance = starterFolder(() => ({
  row: {
    id: 'attendance',
    label: 'Attendance',
    ...ordinary,
    allowOfflineOperation: true,
    iconPath: 'attendance.png',
    printPreviewTemplate: printLayout(),
  },

  fields: [
    contract(),
    customerOfContract(),
    text('locationCode', 'Location Code', { ...inFiltersAndReports, defaults: null }),
    text('shiftCode', 'Shift Code', { ...inFiltersAndReports, defaults: null, readonly: false }),
    employeePicker('employeeId', 'Employee', inFiltersAndReports),
    designation(),
    select('shiftType', 'Shift Type', 'shiftType', { ...inFiltersAndReports, defaults: 'regular', notnull: true }),
    select('attendanceType', 'Attendance Type', 'attendanceType', { ...inFiltersAndReports, defaults: 'P', notnull: true }),
    select('inTime', 'In Time', 'timeSlot', { ...inFiltersAndReports, defaults: null }),
    select('outTime', 'Out Time', 'timeSlot', { ...inFiltersAndReports, defaults: null }),
  ],

  txns: [...standardTxns('attendance')],

  reportConfigs: [countByEmployee('Attendance Report', 'P'), countByEmployee('Leaves Report', 'absent')],
}))
