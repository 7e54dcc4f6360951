/** Who works under which contract, at which site, on which days. The roster edits the days as runs that share one shift. */
import { contract, customerOfContract, designation } from './deployment-fields'
import { bold, businessHeading, dateValue, pairs, printPage, rule, value } from './print-layout'
import {
  date,
  employeePicker,
  inFilters,
  inFiltersAndReports,
  ordinary,
  recordset,
  savedView,
  select,
  standardTxns,
  starterFolder,
  text,
  txn,
} from './starter-folder'

const runColumns = () => [
  text('shiftCode', 'Shift', inFilters),
  select('shiftType', 'Shift Type', 'shiftType', { ...inFilters, defaults: 'regular' }),
  select('inTime', 'In Time', 'timeSlot', { ...inFilters, defaults: null }),
  select('outTime', 'Out Time', 'timeSlot', { ...inFilters, defaults: null }),
  date('min', 'Min', { ...inFilters, notnull: true }),
  date('max', 'Max', { ...inFilters, notnull: true }),
]

/** From the first day of the first run to the last day of the last one. */
const period = `<% var runs = fields.allocationPeriod || []
if (runs.length > 0) { %>${dateValue('runs[0].min')} - ${dateValue('runs[runs.length - 1].max')}<% } %>`

const printLayout = () =>
  printPage(
    businessHeading,
    rule,
    pairs(
      [
        ['Allocation Id', value('preview.id')],
        ['Creation Date:', dateValue('preview.creationDate')],
      ],
      [
        ['Employee Name:', bold(value('fields.employeeId[0].name'))],
        ['Customer Name:', bold(value('fields.customerId[0].name'))],
      ],
      [
        ['Contract Id:', value('fields.contractId[0].id')],
        ['Allocation Period:', bold(period)],
      ],
    ),
    rule,
  )

const gridColumn = (id: string, label: string, visible: boolean, cellFreeze: boolean) => ({ id, label, visible, cellFreeze })

const gridCols = () => [
  gridColumn('id', 'Id', false, false),
  gridColumn('txnDate', 'Date', false, false),
  gridColumn('name', 'Notes', false, false),
  gridColumn('createdBy', 'Created By', false, false),
  gridColumn('contractId', 'Contract Id', true, true),
  gridColumn('customerId', 'Customer Id', false, false),
  gridColumn('locationCode', 'Location Code', true, true),
  gridColumn('designation', 'Designation', true, true),
  gridColumn('employeeId', 'Employee', true, true),
  gridColumn('contractHrs', 'Contract Hrs', true, true),
  gridColumn('allocationHrs', 'Allocation Hrs', true, true),
  gridColumn('shiftType', 'Shift Type', true, true),
  gridColumn('allocationPeriod', 'Allocation Period', true, false),
  gridColumn('attendancePolicy', 'Attendance Policy', false, false),
]

/** A head over shoulders. */
const userIcon = `<div style="width: 24px; opacity: 0.6;">
<div style="width: 12px; height: 12px; margin: 0 auto 2px; border-radius: 50%; background: currentColor;"></div>
<div style="height: 10px; border-radius: 12px 12px 0 0; background: currentColor;"></div>
</div>`

const listRow = `<div style="display: flex; align-items: center; gap: 12px;" vyx-tap="rowClickHandler(row, props)">
${userIcon}
<div style="flex: 1; min-width: 0;">
<div>{{ row.name | vyxTruncate:30 }}</div>
<div style="display: flex; flex-wrap: wrap; justify-content: space-between; gap: 0 12px; font-size: 12px;">
<span>[{{ row.id }}]&nbsp; {{ row.createdByUserName }}</span>
<span>{{ row.txnDate | vyxDateToLocalTimezone | date:"dd-MM-yyyy @ h:mma" }}</span>
</div>
</div>
<div style="font-size: 24px;">&#8250;</div>
</div>`

export const allocation = starterFolder(() => ({
  row: {
    id: 'allocation',
    label: 'Allocation',
    ...ordinary,
    allowOfflineOperation: false,
    printPreviewTemplate: printLayout(),
  },

  fields: [
    contract(),
    customerOfContract(),
    text('locationCode', 'Location Code', { ...inFiltersAndReports, defaults: null }),
    designation(),
    employeePicker('employeeId', 'Employee', inFiltersAndReports),
    recordset('allocationPeriod', 'Allocation Period', runColumns(), inFiltersAndReports),
  ],

  txns: [
    ...standardTxns('allocation'),
    txn('attendanceAndLeaves', 'Attendance And Leaves', { txnServerHandler: 'vyx_get_attendance_and_leaves' }),
  ],

  filterConfigs: [
    savedView('default', 'Default', {
      default: true,
      template: 'vgrid',
      gridCols: gridCols(),
      previewTemplate: listRow,
      attributes: { customFields: { contractId: [], customerId: [], employeeId: [], designation: [] } },
    }),
  ],
}))
