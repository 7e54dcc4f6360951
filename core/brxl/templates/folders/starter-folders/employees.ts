/** The people of the business. Each of them is also a user, with login name, password and groups. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { employeeReports } from './employee-reports'
import { cardValue, listCard } from './list-card'
import {
  admin,
  createTxn,
  date,
  deleteTxn,
  editTxn,
  inFilters,
  inFiltersAndReports,
  inNeither,
  linkTo,
  listTxn,
  mapMarker,
  number,
  password,
  picker,
  range,
  recordset,
  savedView,
  select,
  spreadsheetTxns,
  starterFolder,
  team,
  text,
  toggle,
  viewTxn,
} from './starter-folder'

const adminOrSelf = `${admin} or id == env.employee.id`

/** Everybody edits his own record, and nobody his own pay or post. */
const ofOffice = { readonlyExpr: `not (${admin} or id != env.employee.id)` }

/** What another folder holds about a guard. */
const ofGuard = (id: string, label: string, dest: string, displayOrder: number) =>
  linkTo(id, label, {
    src: 'employees',
    displayOrder,
    dest,
    txnId: 'list',
    filters: 'employeeId = id',
    inputs: null,
    visibleExpr: 'some (groups , [g], g.id == "guards")',
  })

const searched = { ...inFilters, defaults: null }
const counted = { ...inFiltersAndReports, defaults: null }

/** The option list has the id of the field. */
const choice = (id: string, label: string, keys?: FieldDef) => select(id, label, id, keys)

const designations = { ...inFiltersAndReports, textFields: { name: true } }

export const employees = starterFolder(() => ({
  row: {
    id: 'employees',
    label: 'Employees',
    canDisable: false,
    canShare: true,
    copyFrom: false,
    allowOfflineOperation: false,
    appPath: 'employees-list.html',
    iconPath: 'employees.png',
    rowTemplate: listCard(
      [
        ['Mobile:', cardValue('mobile')],
        ['Rec. Belt No:', `BeltNo: ${cardValue('beltNoPicker[0].attributes.customFields.beltNo')}`],
        ['Employee Type:', cardValue('employeeType.label')],
        ['Father/Husband Name:', cardValue('fatherName')],
        ['Designation:', `Name: ${cardValue('designation[0].name')}`],
        ['Department:', cardValue('department.label')],
        ['Date of Joining:', cardValue('dateOfJoining', 'date:"dd-MMM-yyyy"')],
        ['Groups:', cardValue('groups.join(", ")')],
      ],
      'row.attributes.customFields.employeeName',
    ),
  },

  fields: [
    ofGuard('recruitmentForm', 'Recruitment Form', 'recruitment', -35),
    ofGuard('allocationHistoryGuard', 'Allocation History', 'allocation', -34),
    ofGuard('salaryStructureHistory', 'Salary Structure', 'salarystructure', -33),

    // Only ever sent to the server, never answered.
    password('password', 'Password', inNeither),
    toggle('allowLogin', 'Allow Login', { defaults: false, readonlyExpr: 'true' }),
    mapMarker('locationMarker', 'Location Marker'),
    text('employeeName', 'Employee Name', searched),
    choice('groups', 'Groups', { defaults: ['team'], allowMultiple: true, readonlyExpr: `not (${admin})` }),
    picker('beltNoPicker', 'Rec. Belt No', 'beltNoPicker', {
      ...searched,
      readonlyExpr: 'true',
      textFields: { beltNo: true },
      valueField: 'id',
      primaryFilterId: 'beltNo',
      allowTextFieldEdit: false,
      isAutoIncrement: true,
    }),
    choice('gender', 'Gender', { ...inFiltersAndReports, defaults: 'male', notnull: true }),
    choice('nationality', 'Nationality', { ...inFiltersAndReports, defaults: 'Indian', notnull: true }),
    date('birthDate', 'Birth Date', searched),
    text('mobile', 'Mobile'),
    text('emailId', 'Email'),
    text('address1', 'Address1', searched),
    text('address2', 'Address2', searched),
    text('city', 'City', searched),
    choice('state', 'State/Union Territory', counted),
    text('zipcode', 'Zipcode', searched),
    text('fatherName', 'Father/Husband Name', searched),
    choice('relationshipWithMember', 'Relationship with member', { ...counted, notnull: true }),
    choice('qualification', 'Qualification', { ...searched, notnull: true }),
    choice('maritalStatus', 'Marital Status', { ...searched, notnull: true }),

    choice('employeeType', 'Employee Type', { ...inFiltersAndReports, ...ofOffice, defaults: 'dailyWager', notnull: true }),
    picker('designation', 'Designation', 'productName', { ...designations, ...ofOffice }),
    picker('designationsForClientDeployment', 'Designations for client deployment', 'productName', {
      ...designations,
      ...ofOffice,
      allowMultipleSelection: true,
    }),
    choice('department', 'Department', searched),
    date('dateOfJoining', 'Date of Joining', { ...searched, ...ofOffice, allowNullValue: false }),
    date('dateOfLeaving', 'Date of Leaving', { ...searched, ...ofOffice, allowNullValue: false }),
    choice('reasonOfLeavingForPf', 'Reason Of Leaving - PF', counted),
    choice('reasonOfLeavingForEsi', 'Reason Of Leaving - ESI', counted),

    text('bankAcNo', 'Bank Ac No', searched),
    text('bankName', 'Bank Name', searched),
    text('bankIfscCode', 'Bank IFSC Code', searched),
    toggle('pfDeduct', 'Deduct Pf', { ...ofOffice, defaults: true }),
    toggle('pfExceed', 'Deduct Pf on Basic Salary', { ...ofOffice, defaults: false, visibleExpr: 'pfDeduct == true' }),
    toggle('esiDeduct', 'Deduct ESI', { ...ofOffice, defaults: true }),
    toggle('esiExceed', 'Deduct ESI for more than 21,000 of Salary', { ...ofOffice, defaults: false, visibleExpr: 'esiDeduct == true' }),
    number('esiPercentage', 'ESI Percentage', { ...ofOffice, defaults: 1.75, visibleExpr: 'esiDeduct == true' }),
    text('panNo', 'PAN No', inFilters),
    text('aadharNo', 'Aadhar No', inFilters),
    text('pfNo', 'PF No', inFilters),
    text('uanNo', 'UAN No', inFilters),
    text('esicNo', 'ESIC No', inFilters),

    recordset(
      'weeklyRestPolicyItems',
      'Weekly Rest Policy Items',
      [
        range('employmentPeriod', 'Employment Period', { ...inFilters, rangeType: 'date' }),
        choice('weeklyRestPolicy', 'Weekly Rest Policy', inFiltersAndReports),
      ],
      { ...counted, ...ofOffice },
    ),
    toggle('tracking', 'Track User Location'),
  ],

  txns: [
    createTxn({ txnWorkerHandler: 'vyx_employees_create' }),
    editTxn({ permissions: adminOrSelf, txnWorkerHandler: 'vyx_employees_edit', txnPostHandler: 'vyx_employee_edit_post_handler' }),
    deleteTxn(),
    viewTxn({ permissions: adminOrSelf }),
    listTxn({ permissions: team }),
    ...spreadsheetTxns(),
  ],

  // The list of records tells the two apart by their titles.
  filterConfigs: [
    savedView('allocatedGuards', 'Allocated Guards', { groups: ['guards'] }),
    savedView('freeGuards', 'Free Guards', { groups: ['guards'] }),
  ],

  listReportsConfig: employeeReports(),
}))
