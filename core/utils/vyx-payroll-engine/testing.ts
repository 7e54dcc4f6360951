/** Small rows for the tests of this folder: one site, one shift from 08:00 to 16:00, a business at +05:30. */
import type { AttendanceSheetParams, StoredRow } from './records'

export const timezone = '+05:30'

/** The business midnight of a date, as records store it. */
export function midnight(date: string): string {
  return new Date(`${date}T00:00:00${timezone}`).toISOString()
}

export function row(customFields: Record<string, unknown>, own: Record<string, unknown> = {}): StoredRow {
  return { ...own, attributes: { customFields } }
}

export function select(id: string) {
  return { id, label: id.toUpperCase() }
}

export const customer = row({
  shiftItems: [
    { locationCode: select('gate'), shiftCode: 'D', inTime: select('0480'), outTime: select('0960') },
    { locationCode: 'gate', shiftCode: 'N', inTime: '1200', outTime: '0480' },
  ],
})

export function contractRow(fields: Record<string, unknown> = {}): StoredRow {
  return row({ contractPeriod: { min: midnight('2016-01-01'), max: midnight('2020-12-31') }, ...fields }, { id: 90 })
}

export function run(from: string, to: string | null, shift: Record<string, unknown> = {}) {
  return { min: midnight(from), max: to && midnight(to), shiftCode: 'D', shiftType: 'regular', inTime: null, outTime: null, ...shift }
}

export function guard(id: number, fields: Record<string, unknown> = {}): StoredRow {
  return row(fields, { id })
}

export function allocation(employee: StoredRow, ...runs: Record<string, unknown>[]): StoredRow {
  const fields = { locationCode: 'gate', designation: [{ id: 5 }], employeeId: [employee], allocationPeriod: runs }
  return row(fields, { id: Number(employee.id) + 1000 })
}

export function attendance(employee: number, date: string, fields: Record<string, unknown>): StoredRow {
  const place = { employeeId: [{ id: employee }], locationCode: 'gate', designation: [{ id: 5 }], shiftCode: 'D', shiftType: 'regular' }
  return row({ ...place, attendanceType: 'P', ...fields }, { id: `att-${date}`, txnDate: midnight(date) })
}

export function leave(employee: number, from: string, to: string, leaveType: string): StoredRow {
  const leavePeriod = { min: midnight(from), max: midnight(to) }
  return row({ employeeId: [employee], leaveType: select(leaveType), leavePeriod }, { id: `leave-${from}` })
}

/** March 2017 has 31 days and Sundays on the 5th, 12th, 19th and 26th. */
export function march2017(rows: Partial<AttendanceSheetParams>): AttendanceSheetParams {
  return { month: '03', year: 2017, timezone, businessRow: row({}), contractRow: contractRow(), customerRow: customer, ...rows }
}
