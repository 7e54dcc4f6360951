/** Pay: the month of a contract, what people earned in it, and their payslips. */
export { keepAttendanceSheets } from './attendance-sheets'
export { type DeployedContract, type Deployment, type DeploymentQuery, readDeployment } from './deployment'
export { type AllocationDuty, type Duty, type DutyDay, dutiesOf } from './duty'
export { generatePayroll } from './generate-payroll'
export { payrollQuestion } from './question'
export { markCorrected } from './store-payslips'
export { wageRegister } from './wage-register'
