/** Fields that belong to other folders. A contact shows one only while at least one of its folders is in use. */

const hiring = ['recruitment']
const visits = ['SVR']
const deployment = ['allocation', 'contracts']
const pay = ['payslips']
const salaries = ['salarystructure']
const contracts = ['contracts']
const billing = ['invoices']
const attendance = ['attendance', 'attendancesheets', 'payslips']
const deductions = ['recruitment', 'contracts', 'payslips']
const contractPay = ['contracts', 'payslips']

export const fieldsByFolders: Record<string, string[]> = {
  beltNoPicker: hiring,
  recruitmentForm: hiring,
  fatherName: hiring,
  relationshipWithMember: hiring,
  qualification: hiring,
  maritalStatus: hiring,
  employeeType: hiring,
  designation: hiring,
  department: hiring,
  dateOfJoining: hiring,
  dateOfLeaving: hiring,
  reasonOfLeavingForPf: hiring,
  reasonOfLeavingForEsi: hiring,
  bankAcNo: hiring,
  bankName: hiring,
  bankIfscCode: hiring,
  panNo: hiring,
  aadharNo: hiring,
  pfNo: hiring,
  uanNo: hiring,
  esicNo: hiring,
  locationMarker: visits,
  route: visits,
  createSVR: visits,
  gpsUserTrackingEnabled: visits,
  allocationHistoryGuard: deployment,
  allocationHistoryCustomer: deployment,
  oldPayslips: pay,
  salaryStructureHistory: salaries,
  locationItems: contracts,
  cinNo: billing,
  serviceTaxRegistrationNo: billing,
  tanNo: billing,
  pfRegistrationNo: billing,
  esiCompanyCode: billing,
  esiBranchCode: billing,
  attendancePolicy: attendance,
  weeklyRestPolicy: attendance,
  weeklyRestPolicyItems: attendance,
  payrollDaysPolicy: attendance,
  payrollDays: attendance,
  pfDeduct: deductions,
  pfExceed: deductions,
  pfPolicy: deductions,
  pfPercentage: deductions,
  pfAmount: deductions,
  esiDeduct: deductions,
  esiExceed: deductions,
  esiPercentage: deductions,
  esiPolicy: deductions,
  esiAmount: deductions,
  esiEmpPercentage: contractPay,
}
