/**
 * The option lists and number sequences that a new business begins with. Fields name a list by its id, and records and
 * expressions hold the ids of options, so only labels may change. A select without an empty choice starts at the first option.
 */
import { statesData } from 'core/brxl/components/resources/statesData'
import type { DataSourceDef, QueryFn, SequenceDef } from 'core/lib/vyx-doctypes'
import { vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'

/** An id and its label, or one text for both. */
type Option = string | [id: string | number, label: string]

/**
 * The codes are padded so that sorting them as text follows the calendar; unpadded, '10' would
 * come before '9'. Both `month` and `arrearMonth` are made from this array, but `list` builds new
 * option objects for each, so the two sources share nothing that a caller could change.
 */
const months: Option[] = [
  ['01', 'Jan'],
  ['02', 'Feb'],
  ['03', 'Mar'],
  ['04', 'Apr'],
  ['05', 'May'],
  ['06', 'Jun'],
  ['07', 'Jul'],
  ['08', 'Aug'],
  ['09', 'Sep'],
  ['10', 'Oct'],
  ['11', 'Nov'],
  ['12', 'Dec'],
]

/** A business gets the later years on its own. */
const years: Option[] = ['2014', '2015', '2016', '2017', '2018', '2019', '2020', '2021']

/**
 * Turns the short notation into the id and label objects of a data source, keeping the given
 * order. Both notations may be mixed in one list, as `uom` does with 'Head' and ['piece',
 * 'Piece']. Nothing here rejects a repeated id; reference-data.test.ts checks for that.
 */
function list(id: string, label: string, options: Option[]): DataSourceDef {
  // The test for a text has to come first, because indexing a text gives its letters: 'New'[0] is
  // 'N'. So 'New' becomes { id: 'New', label: 'New' }, while [5, '5%'] becomes { id: 5, label:
  // '5%' } with the id still a number. Since a plain text serves as both, editing it changes the
  // id too. To change only what is shown, write a pair that keeps the old id, such as ['Sqft',
  // 'Square Feet'].
  const data = options.map((option) => (typeof option === 'string' ? { id: option, label: option } : { id: option[0], label: option[1] }))
  // Has `data` and no `doctypeId`, the reverse of what `folder` returns. The tests demand exactly
  // one of the two for each source, so a list must have at least one option.
  return { id, label, data }
}

/** The records of a folder. Parts in braces are filled from the record that is being edited. */
function folder(id: string, label: string, doctypeId: string, filters?: string): DataSourceDef {
  // Spreading undefined or an empty text adds nothing, so without a filter the object has no
  // `filters` key at all instead of one that is undefined. `productId` therefore comes out with
  // only id, label and doctypeId.
  return { id, label, doctypeId, ...(filters && { filters }) }
}

/** Every half hour of the day: "0480" is 08:00. */
function timeSlots(): Option[] {
  // The two functions are taken off the engine object and called on their own, so they must keep
  // working without it as `this`.
  const { timeSlotInterval, maxTimeSlot, minsToHrs, normalizeShiftTime } = vyxPayrollEngine
  // The + 1 includes both ends, midnight and `maxTimeSlot` itself. With steps of 30 minutes, the
  // 48 slots that the tests expect run from 0 to 47 * 30 = 1410, that is from 00:00 to 23:30.
  // `maxTimeSlot` should be a multiple of the interval, since `Array.from` drops a fraction of the
  // length and the last slot would then fall short of the maximum.
  return Array.from({ length: maxTimeSlot / timeSlotInterval + 1 }, (_, slot) => {
    // The slot number times the interval gives minutes since midnight: slot 17 is 510 minutes,
    // which splits into 8 hours and 30 minutes.
    const { hrs, mins } = minsToHrs(slot * timeSlotInterval)
    // Pads both parts to two digits, so 8 and 30 read as 08:30 and not 8:30.
    const clock = [hrs, mins].map((part) => String(part).padStart(2, '0')).join(':')
    // The id is the count of minutes as a padded text, so 510 becomes "0510". It is not a clock
    // reading: "0510" is labelled 08:30. Records store this id, so changing the normalizing would
    // cut them off from their options.
    return [normalizeShiftTime(String(slot * timeSlotInterval)), clock]
  })
}

/**
 * Ignores both arguments and builds the lists anew on each call, so a caller may change its copy.
 * `state` and `permanentState` bypass `list` and hand out `statesData` itself, which must not be
 * changed in place. Order counts: `memberOfUnion` begins with 'no' but `deductPf` with 'yes', and
 * the first option is what a select without an empty choice takes. Some filters depend on ids of
 * other lists: `inventoryIssues` looks for "issue" from `adjustmentTypes`, and `purchaseOrders`
 * for "purchaseOrder" from `purchaseTypes`. The null test in `invAdjBeltNoPicker` leaves out
 * recruitments that have no employee.
 */
export const getDataSources: QueryFn<DataSourceDef[]> = () => () => [
  list('timeAdjustReasons', 'TimeAdjustReasons', [
    ['reason1', 'Reason1'],
    ['reason2', 'Reason2'],
    ['reason3', 'Reason3'],
  ]),
  list('test', 'Test', ['q', 'w']),
  list('gst', 'Gst', [
    [0, 'Not Applicable'],
    [5, '5%'],
    [12, '12%'],
    [18, '18%'],
    [28, '28%'],
  ]),
  list('orderStatus', 'OrderStatus', ['New', 'In Process', 'Dispatched']),
  list('wagesOn', 'Wages On', [
    ['MonthlyBasis', 'Monthly Basis'],
    ['DailyBasis', 'Daily Basis'],
  ]),
  list('complexion', 'Complexion', ['fair', 'brown', 'wheatish', 'dark']),
  list('bloodGroup', 'BloodGroup', [
    ['o+', 'O+'],
    ['o-', 'O-'],
    ['a+', 'A+'],
    ['a-', 'A-'],
    ['b+', 'B+'],
    ['b-', 'B-'],
    ['ab+', 'AB+'],
    ['ab-', 'AB-'],
  ]),
  list('hairColor', 'HairColor', ['black', 'light brown', 'dark brown', 'burgundy', 'red', 'white']),
  list('eyeColor', 'EyeColor', ['blue', 'brown', 'gray', 'green', 'silver', 'amber']),
  list('gender', 'Gender', [
    ['M', 'Male'],
    ['F', 'Female'],
  ]),
  { id: 'state', label: 'State', data: statesData },
  list('bonusPolicy', 'BonusPolicy', [
    ['na', 'Not Applicable'],
    ['monthly', 'Monthly'],
    ['quarterly', 'Quarterly'],
    ['halfYearly', 'Half Yearly'],
    ['yearly', 'Yearly'],
  ]),
  list('deductEsi', 'DeductEsi', ['yes', 'no']),
  list('productType', 'Product Type', [
    ['inventory', 'Inventory'],
    ['nonInventory', 'Non Inventory'],
    ['services', 'Services'],
  ]),
  folder('printPreviewTemplate', 'Print Preview Template', 'printTemplate'),
  list('uom', 'UOM', ['Head', 'Sqft', ['piece', 'Piece'], 'Box', ['kg', 'Kilo Gram']]),
  list('deductPf', 'DeductPf', ['yes', 'no']),
  folder('beltNoPicker', 'BeltNoPicker', 'recruitment', 'employeeId[0].id == {id}'),
  list('month', 'Month', months),
  list('year', 'Year', years),
  list('attendanceExceptionType', 'AttendanceExceptionType', [
    ['dailyAttendance', 'Daily Attendance'],
    ['monthlyAttendance', 'Monthly Attendance'],
  ]),
  list('attendanceType', 'AttendanceType', [['P', 'Present/OT'], ['A', 'Absent'], 'PL', 'CL', 'SL', ['R', 'Rest'], ['H', 'Holiday']]),
  folder('printTemplate', 'Print Template', 'printTemplate'),
  list('designation', 'Designation', [
    ['securityGuard', 'Security Guard'],
    ['gunman', 'Gunman'],
    ['womanGuard', 'Woman Guard'],
    ['bouncer', 'Bouncer'],
    ['securitySupervisor', 'Security Supervisor'],
    ['driver', 'Driver'],
    ['accountant', 'Accountant'],
    ['officeAdmin', 'Office Admin'],
    ['fieldOfficer', 'Field Officer'],
    ['canteenBoy', 'Canteen Boy'],
    ['officeBoy', 'Office Boy'],
    ['peon', 'Peon'],
  ]),
  folder('employeeId', 'EmployeeId', 'employees'),
  folder('customerId', 'CustomerId', 'partners'),
  folder('contractId', 'ContractId', 'contracts'),
  list('payslipStatus', 'PayslipStatus', ['created', 'approved']),
  list('payslipType', 'PayslipType', ['regular', 'arrear']),
  list('shiftType', 'ShiftType', [
    ['regular', 'Regular'],
    ['overtime', 'Overtime'],
  ]),
  list('arrearMonth', 'ArrearMonth', months),
  list('arrearYear', 'ArrearYear', years),
  folder('distributorType', 'DistributorType', 'groups', 'id contains "dtype_"'),
  folder('distributorId', 'DistributorId', 'partners', 'groups contains "distributors"'),
  folder('productId', 'ProductId', 'products'),
  folder('productName', 'Product Name', 'products'),
  folder('mediaName', 'Media Name', 'media'),
  list('invoiceCategory', 'Invoice Categories', [
    ['regular', 'Regular'],
    ['arrears', 'Arrears'],
  ]),
  list('quotationStatus', 'QuotationStatus', [
    ['pending', 'Pending For Approval'],
    ['approved', 'Approved'],
    ['rejected', 'Rejected'],
  ]),
  list('adjustmentTypes', 'Adjustment Types', [
    ['issue', 'Issue'],
    ['return', 'Return'],
  ]),
  list('attendancePolicy', 'Attendance Policy', [
    ['presentUnlessMarkedAbsent', 'Present Unless Marked Absent'],
    ['absentUnlessMarkedPresent', 'Absent Unless Marked Present'],
  ]),
  list('avStatus', 'Verification Status', [
    ['applied', 'Applied'],
    ['approved', 'Approved'],
    ['rejected', 'Rejected'],
  ]),
  list('category', 'Category', [
    ['manPower', 'Man Power'],
    ['uniforms', 'Uniforms'],
    ['equipment', 'Equipment'],
    ['consumables', 'Consumables'],
    ['other', 'Other'],
  ]),
  list('department', 'Department', [
    ['worker', 'Worker'],
    ['operations', 'Operations'],
    ['administration', 'Administration'],
    ['accounts', 'Accounts'],
    ['sales', 'Sales'],
  ]),
  folder('districtId', 'District', 'district'),
  list('employeeType', 'Employee Type', [
    ['dailyWager', 'Daily Wager'],
    ['regular', 'Regular'],
  ]),
  folder('esiPolicyId', 'ESI Policy', 'esiPolicyMap'),
  folder('groups', 'Groups', 'groups'),
  list('gunmanCategory', 'Gunman Category', [
    ['exServiceman', 'Ex-Serviceman'],
    ['civilian', 'Civilian'],
  ]),
  folder(
    'invAdjBeltNoPicker',
    'Belt Number Of Employee',
    'recruitment',
    'employeeId[0].id != null and employeeId[0].id == {employeeId[0].id}',
  ),
  list('invAdjIssueStatus', 'Issue Status', [
    ['review', 'In Review'],
    ['rejected', 'Rejected'],
    ['issued', 'Issued'],
  ]),
  list('invAdjReturnStatus', 'Return Status', [
    ['pending', 'Pending'],
    ['rejected', 'Rejected'],
    ['returned', 'Returned'],
  ]),
  folder('inventoryIssues', 'Inventory Issues', 'inventoryAdjustments', 'adjustmentType.id == "issue"'),
  folder('inventoryProducts', 'Inventory Products', 'products', 'productType.id == "inventory" or productType.id == "nonInventory"'),
  list('invoiceType', 'Invoice Type', [
    ['taxInvoice', 'Tax Invoice'],
    ['billOfSupply', 'Bill Of Supply'],
  ]),
  list('leaveStatus', 'Leave Status', [
    ['created', 'Created'],
    ['approved', 'Approved'],
    ['rejected', 'Rejected'],
  ]),
  list('leaveType', 'Leave Type', [
    ['PL', 'Privilege Leave'],
    ['CL', 'Casual Leave'],
    ['SL', 'Sick Leave'],
    ['LWP', 'Leave Without Pay'],
    ['A', 'Absent'],
  ]),
  list('maritalStatus', 'Marital Status', [
    ['U', 'Unmarried'],
    ['M', 'Married'],
    ['W', 'Widowed'],
    ['D', 'Divorced'],
  ]),
  list('memberOfUnion', 'Member Of Union', [
    ['no', 'No'],
    ['yes', 'Yes'],
  ]),
  list('nationality', 'Nationality', ['Indian', 'Nepalese', 'Bhutanese', 'Other']),
  list('partnerGroups', 'Partner Groups', [
    ['customers', 'Customers'],
    ['distributors', 'Distributors'],
    ['suppliers', 'Suppliers'],
    ['buyers', 'Buyers'],
  ]),
  list('paymentModes', 'Payment Modes', [
    ['cash', 'Cash'],
    ['cheque', 'Cheque'],
    ['bankTransfer', 'Bank Transfer'],
    ['upi', 'UPI'],
    ['card', 'Card'],
  ]),
  list('paymentTerms', 'Payment Terms', [
    ['na', 'Not Applicable'],
    ['advance', 'In Advance'],
    ['onDelivery', 'On Delivery'],
    ['days15', '15 Days'],
    ['days30', '30 Days'],
    ['days45', '45 Days'],
    ['days60', '60 Days'],
  ]),
  list('payrollDaysPolicy', 'Payroll Days Policy', [
    ['daysOfMonthExceptFourRestDaysAndHolidays', 'Days Of Month Except Four Rest Days And Holidays'],
    ['daysOfMonthExceptWeeklyRestDaysAndHolidays', 'Days Of Month Except Weekly Rest Days And Holidays'],
    ['daysOfMonthExceptFourRestDays', 'Days Of Month Except Four Rest Days'],
    ['daysOfMonthExceptWeeklyRestDays', 'Days Of Month Except Weekly Rest Days'],
    ['daysOfMonth', 'Days Of Month'],
    ['flatNumberOfPayrollDaysEveryMonth', 'Flat Number of Payroll Days Every Month'],
  ]),
  { id: 'permanentState', label: 'Permanent State', data: statesData },
  list('professionalTaxPolicy', 'Professional Tax Policy', [
    ['na', 'Not Applicable'],
    ['fixedAmount', 'Fixed Amount'],
    ['stateSlabs', 'By State'],
  ]),
  list('purchaseOrderStatus', 'Purchase Order Status', [
    ['review', 'In Review'],
    ['rejected', 'Rejected'],
    ['approved', 'Approved'],
    ['received', 'Received'],
    ['returned', 'Returned'],
  ]),
  folder('purchaseOrders', 'Purchase Orders', 'purchase', 'purchaseType.id == "purchaseOrder"'),
  list('purchaseReturnStatus', 'Purchase Return Status', [
    ['pending', 'Pending'],
    ['rejected', 'Rejected'],
    ['approved', 'Approved'],
  ]),
  list('purchaseTypes', 'Purchase Types', [
    ['purchaseOrder', 'Purchase Order'],
    ['purchaseReturn', 'Purchase Return'],
  ]),
  list('qualification', 'Qualification', [
    ['N', 'Non Matric'],
    ['M', 'Matric'],
    ['S', 'Senior Secondary'],
    ['G', 'Graduate'],
    ['P', 'Post Graduate'],
    ['D', 'Doctorate'],
    ['T', 'Technical/Professional'],
    ['I', 'Illiterate'],
  ]),
  list('quarter', 'Quarter', [
    ['1', 'Jan-Mar'],
    ['2', 'Apr-Jun'],
    ['3', 'Jul-Sep'],
    ['4', 'Oct-Dec'],
  ]),
  list('quotationType', 'Quotation Type', [
    ['withSSG', 'With Salary Structure Group'],
    ['withoutSSG', 'Without Salary Structure Group'],
  ]),
  list('reasonOfLeavingForEsi', 'Reason Of Leaving - ESI', [
    ['2', 'Left Service'],
    ['3', 'Retired'],
    ['4', 'Out Of Coverage'],
    ['5', 'Expired'],
    ['6', 'Non Implemented Area'],
    ['7', 'Compliance By Immediate Employer'],
    ['10', 'Retrenchment'],
    ['12', 'Does Not Belong To This Employer'],
    ['13', 'Duplicate Insured Person'],
  ]),
  list('reasonOfLeavingForPf', 'Reason Of Leaving - PF', [
    ['C', 'Cessation (Short Service)'],
    ['S', 'Superannuation'],
    ['R', 'Retirement'],
    ['D', 'Death In Service'],
    ['P', 'Permanent Disablement'],
  ]),
  list('recruitmentStatus', 'Recruitment Status', [
    ['applied', 'Applied'],
    ['approved', 'Approved'],
    ['rejected', 'Rejected'],
  ]),
  list('relationshipWithMember', 'Relationship With Member', [
    ['F', 'Father'],
    ['H', 'Husband'],
  ]),
  folder('salarystructureGroupId', 'Salary Structure Group', 'salarystructuregroups'),
  list('serviceTaxToBePaidByCustomer', 'Service Tax To Be Paid By Customer', [
    ['no', 'No'],
    ['yes', 'Yes'],
  ]),
  list('subCategory', 'Sub Category', [
    ['worker', 'Worker'],
    ['supervisor', 'Supervisor'],
    ['manager', 'Manager'],
    ['other', 'Other'],
  ]),
  folder('suppliers', 'Suppliers', 'partners'),
  list('timeSlot', 'Time Slot', timeSlots()),
  list('weeklyRestPolicy', 'Weekly Rest Policy', [
    ['none', 'No Rest'],
    ['everySunday', 'Every Sunday'],
    ['everyMonday', 'Every Monday'],
    ['everyTuesday', 'Every Tuesday'],
    ['everyWednesday', 'Every Wednesday'],
    ['everyThursday', 'Every Thursday'],
    ['everyFriday', 'Every Friday'],
    ['everySaturday', 'Every Saturday'],
  ]),
]

/**
 * Builds new objects on each call, so raising a `value` in one result leaves the others at 0. The
 * tests pin the four ids and their order, so a new sequence has to be added there as well.
 */
export const getSequences: QueryFn<SequenceDef[]> = () => () => [
  { id: 'beltNoSeq', label: 'Belt Number Sequence', value: 0 },
  { id: 'invoiceNoSeq', label: 'Invoice Number Sequence', value: 0 },
  { id: 'quotationNoSeq', label: 'Quotation Number Sequence', value: 0 },
  { id: 'orderNoSeq', label: 'Order Number Sequence', value: 0 },
]
