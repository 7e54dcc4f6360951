/** The monthly roster: what was worked, what is planned, and who fills the gaps. */
export { keepOthersDays } from './allocation-days'
export { attendanceAndLeaves } from './attendance-and-leaves'
export { asDailyRecord, oneRecordADay } from './attendance-days'
export { contractSummary } from './contract-summary'
export { takeCustomer } from './customer'
export { fillMonth } from './fill-month'
export { planBasis } from './plan-basis'
