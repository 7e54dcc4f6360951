/** Guards prove with a photo and their position that they are at work. The server accepts it, or an administrator rejects it. */
import { avReportTempl } from './config/avReportTempl'
import { listReport } from './list-report'
import {
  admin,
  bareTxn,
  createTxn,
  employeePicker,
  guards,
  inFiltersAndReports,
  inNeither,
  listTxn,
  location,
  media,
  nobody,
  picker,
  select,
  starterFolder,
  team,
  txn,
  viewTxn,
} from './starter-folder'

const captured = { ...inNeither, defaults: null, readonlyExpr: 'true' }

const siteCodes = ' map (customerId[0].locationItems, [l], option = {}; option.name = l.locationCode; option.id = l.locationCode; option)'
const shiftCodes =
  'map (filter (customerId[0].shiftItems, [si], if (locationCode.id != null, locationCode.id == si.locationCode.id, false)), [s], ' +
  'option = {}; option.name = s.shiftCode ; option.id = s.shiftCode; option)'

export const av = starterFolder(() => ({
  row: {
    id: 'AV',
    label: 'Attendance Verification',
    canDisable: true,
    canShare: true,
    copyFrom: true,
    allowOfflineOperation: true,
    enableOfflineOperation: true,
    disableTxnDateSelection: true,
    iconPath: '',
  },

  fields: [
    select('avStatus', 'Status', 'avStatus', {
      ...inFiltersAndReports,
      displayOrder: 2,
      defaults: 'applied',
      readonlyExpr: 'true',
      notnull: true,
    }),
    picker('customerId', 'Customer', 'customerId', {
      ...inFiltersAndReports,
      displayOrder: 3,
      textFields: { name: true },
      primaryFilterId: 'name',
    }),
    select('locationCode', 'Location Code', { displayOrder: 4, dataExpr: siteCodes }),
    select('shiftCode', 'Shift Code', { displayOrder: 5, dataExpr: shiftCodes }),
    employeePicker('employeeId', 'Employee', { ...inFiltersAndReports, displayOrder: 6, readonlyExpr: 'true', visibleExpr: admin }),
    media('photo', 'Photo', { ...captured, displayOrder: 7 }),
    location('location', 'Location', { ...captured, displayOrder: 8, visibleExpr: 'true' }),
  ],

  txns: [
    createTxn({ permissions: guards, txnWorkerHandler: 'vyx_insert_av_record', visibleExpr: 'type == "accounts"' }),
    bareTxn('edit', {
      label: 'Edit',
      txnServerHandler: 'vyx_tracking_txn_edit',
      txnWorkerHandler: 'edit_av_record',
      permissions: 'avStatus.id != "rejected"',
      displayOrder: null,
      notifications: null,
    }),
    viewTxn({ permissions: `${admin} or employeeId[0].id == env.employee.id` }),
    txn('delete', 'Delete', { permissions: nobody }),
    listTxn({ permissions: team }),
    bareTxn('reject', {
      label: 'Reject AV',
      system: false,
      editable: true,
      permissions: `${admin} and avStatus.id != "rejected"`,
      actions: 'avStatus = "rejected" ;',
      notifications: null,
    }),
  ],

  listReportsConfig: [
    listReport('avReport', {
      title: 'Attendance Verification Report',
      dataSource: 'avReport',
      cols: [],
      displayProperties: { bodyTemplate: avReportTempl },
    }),
  ],
}))
