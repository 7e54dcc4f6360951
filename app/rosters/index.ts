/** Months of duty: who works where on which day, and who was there. */
import './cells.css'

export { showAttendanceSummary } from './attendance-summary'
export { allocationRoster, attendancePickers } from './grid-setup'
export { timeRecords } from './time-records'
