/**
 * The businesses that a business deals with: customers, suppliers, distributors, buyers. Sites and shifts are theirs. The same
 * fields are the form of the business's own profile.
 */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import {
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
  picker,
  recordset,
  select,
  spreadsheetTxns,
  starterFolder,
  team,
  tel,
  text,
  toggle,
  unlabelled,
  unnumbered,
  viewTxn,
} from './starter-folder'
import { statutoryDeductions } from './statutory-deductions'

const onlyCustomers = { visibleExpr: 'some (groups , [g], g.id == "customers")' }

/** For each line of the list the codes of the record's own sites. */
const siteCodes = (list: string, line: string) =>
  `map(${list}, [${line}], map (locationItems, [l, i], option = {}; option.id = l.locationCode; option.name = l.locationCode; option))`

const image = (id: string, label: string): FieldDef =>
  picker(id, label, 'mediaName', {
    doctypeId: 'media',
    source: { service: 'vyxMediaService', rowTemplateUrl: 'partials/media-row.html' },
    visible: true,
    allowMultipleSelection: false,
    allowSelectAll: false,
    primaryFilterId: 'id',
    textFields: { name: true },
    valueField: 'id',
  })

const policy = (id: string, label: string, defaults: string) => select(id, label, id, { ...inFiltersAndReports, defaults, notnull: false })

const contact = () => [
  select('state', 'State', 'state', { textField: 'label', valueField: 'id' }),
  select('mobileCountryId', 'Mobile Country Code', {
    source: { url: '/common/mobile-countries-list' },
    textField: 'countryName',
    valueField: 'countryId',
    defaults: 116,
    placeholder: 'Select',
  }),
  tel('mobile', 'Mobile'),
  text('email', 'Email'),
  text('bxhandle', 'Brixholm Handle'),
  image('photo', 'Photo'),
  image('logo', 'Logo'),
  text('websiteUrl', 'Website URL'),
]

const locationColumns = () => [
  text('locationCode', 'Location Code', inFilters),
  text('address1', 'Address1', inFilters),
  text('city', 'City', inFilters),
  picker('districtId', 'District Id', 'districtId', inFilters),
  select('state', 'State/Union Territory', 'state', inFiltersAndReports),
  text('zipcode', 'Zipcode', inFilters),
  text('telephone', 'Telephone', inFilters),
  mapMarker('location', 'Location', inNeither),
  toggle('headOffice', 'Head Office', { defaults: false }),
]

const gstInColumns = () => [
  text('gstIn', 'GSTIN', inFilters),
  select('locationCode', 'Location Code', { ...inFilters, allowMultiple: true, dataExpr: siteCodes('gstInItems', 'gi') }),
  select('state', 'State/Union Territory', 'state', inFiltersAndReports),
]

const shiftColumns = () => [
  select('locationCode', 'Location Code', { ...inFilters, dataExpr: siteCodes('shiftItems', 'si') }),
  text('shiftCode', 'Shift', inFilters),
  select('inTime', 'In Time', 'timeSlot', { ...inFilters, notnull: true }),
  select('outTime', 'Out Time', 'timeSlot', { ...inFilters, notnull: true }),
  date('from', 'Applicable From'),
  date('to', 'Applicable Upto'),
]

const bankColumns = () => [
  text('bankAcNo', 'Bank Ac No', inFilters),
  text('bankName', 'Bank Name', inFilters),
  text('bankIfscCode', 'Bank IFSC Code', inFilters),
]

export const partners = starterFolder(() => ({
  row: {
    id: 'partners',
    label: 'Partners',
    canDisable: false,
    canShare: true,
    copyFrom: false,
    allowOfflineOperation: false,
    iconPath: 'partners.png',
  },

  fields: [
    linkTo('allocationHistoryCustomer', 'Allocation History', {
      ...onlyCustomers,
      displayOrder: -32,
      src: 'partners',
      dest: 'allocation',
      txnId: 'list',
      inputs: null,
      filters: 'customerId = id',
    }),
    linkTo('createSVR', 'Create SVR', {
      ...onlyCustomers,
      displayOrder: -30,
      src: 'partners',
      dest: 'SVR',
      txnId: 'create',
      inputs: 'customerId = id',
      filters: null,
    }),
    select('groups', 'Groups', 'partnerGroups', {
      ...inFiltersAndReports,
      allowMultiple: true,
      defaults: ['customers'],
      notnull: true,
      readonlyExpr: 'not (env.employee.groups contains "admin")',
    }),
    ...contact().map(unnumbered),
    recordset('locationItems', 'Locations', locationColumns(), inFiltersAndReports),
    recordset('gstInItems', 'Location wise GSTIN', gstInColumns(), inFiltersAndReports),
    recordset('shiftItems', 'Shifts', shiftColumns(), inFiltersAndReports),
    recordset('bankDetails', 'Bank Details', bankColumns(), inFiltersAndReports),
    ...statutoryDeductions('ESI Percentage'),
    text('panNo', 'PAN No', inFilters),
    text('cinNo', 'Corporate Identification No', inFilters),
    text('serviceTaxRegistrationNo', 'Service Tax Registration No', inFilters),
    text('tanNo', 'TAN No', inFilters),
    text('pfRegistrationNo', 'PF Registration No', inFilters),
    text('esiCompanyCode', 'ESI Company Code', inFilters),
    text('esiBranchCode', 'ESI Branch Code', inFilters),
    policy('attendancePolicy', 'Attendance Policy', 'presentUnlessMarkedAbsent'),
    policy('weeklyRestPolicy', 'Weekly Rest Policy', 'everySunday'),
    policy('payrollDaysPolicy', 'Payroll Days Policy', 'daysOfMonthExceptFourRestDaysAndHolidays'),
    number('payrollDays', 'Payroll Days', { ...inFiltersAndReports, defaults: 0 }),
    toggle('notifyOnOutOfBoundary', 'Notify on "EmployeeOutOfBoundary" (Map Dashboard)', {
      defaults: false,
      visibleExpr: 'bxhandle == env.business.bxhandle',
    }),
  ],

  txns: [
    unlabelled(createTxn({ txnWorkerHandler: 'vyx_partners_create' })),
    editTxn({ txnWorkerHandler: 'vyx_partners_edit' }),
    deleteTxn(),
    viewTxn({ permissions: team }),
    listTxn(),
    ...spreadsheetTxns(),
  ],
}))
