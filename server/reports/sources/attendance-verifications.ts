/** Who proved on a day that he was at work. Everybody but the office sees his own proofs only. */
import type { RecordOf } from 'core/brxl/records'
import { formatBusinessDate } from 'core/utils/vyx-template'
import { firstPicked, idOf, personName, valuesOf } from 'core/utils/vyx-utility/record-values'
import { seesTeam } from 'server/accounts/sessions'
import { rule } from 'server/txns/firm'
import { chosenText } from '../chosen-text'
import type { Day, ReportSource } from '.'

/**
 * Lists the attendance proofs of one day, with one set of columns for the office and a shorter one
 * for everybody else. The search by transaction date is wider than the day, and the time of each
 * proof then decides whether it belongs. The keys of the column maps must match those of the row
 * builders, because the table finds its cells by them.
 */
interface Answer {
  header: { id: string; label: string }[]
  data: Record<string, string>[]
}

const ofOffice = {
  employee: 'Employee',
  time: 'Time',
  customer: 'Customer',
  location: 'Location Code',
  shift: 'Shift Code',
  status: 'Status',
}
const ofGuard = { timestamp: 'Time', status: 'Status' }

export const attendanceVerifications: ReportSource<Answer> = {
  async read(firm, session, day) {
    const { start, end } = day
    const isOffice = seesTeam(session)
    // Without an employee id the condition compares with 0 instead of falling away, which would
    // show everybody's proofs.
    const own = isOffice ? '' : ` and ${rule`employeeId[0].id == ${session.env.employeeId ?? 0}`}`
    const found = await firm.find('AV', madeAround(day) + own)
    // Both sides are ISO texts in UTC, so comparing them as text compares the times. The end
    // itself belongs to the next day.
    const proofs = found.filter((row) => timeOf(row) >= start && timeOf(row) < end)
    const header = Object.entries(isOffice ? ofOffice : ofGuard).map(([id, label]) => ({ id, label }))
    const read = isOffice ? (row: RecordOf<'AV'>) => officeRow(row, firm.timezone) : guardRow
    return { header, data: proofs.map(read) }
  },
  // Only `timestamp` holds a full time and becomes a date; the office's `time` is already text
  // such as 08:30 in the firm's timezone.
  table: ({ header, data }) => [
    header.map(({ label }) => ({ value: label, bold: true })),
    ...data.map((row) => header.map(({ id }) => (id === 'timestamp' ? new Date(row[id]) : row[id]))),
  ],
}

/** The proofs of a day and of its night, and some more. */
export const madeAround = ({ start, end }: Day): string =>
  rule`txnDate >= date(${start.slice(0, 10)}) and txnDate < date(${end.slice(0, 10)}) + interval("2 days")`

/**
 * The transaction date stands in where no timestamp is stored. A value that is no date throws
 * here.
 */
export const timeOf = (row: RecordOf<'AV'>): string => new Date(String(valuesOf(row).timestamp ?? row.txnDate)).toISOString()

const statusOf = (row: RecordOf<'AV'>) => idOf(valuesOf(row).avStatus) ?? 'applied'

const guardRow = (row: RecordOf<'AV'>) => ({ timestamp: timeOf(row), status: statusOf(row) })

function officeRow(row: RecordOf<'AV'>, timezone: string): Record<string, string> {
  const { employeeId, customerId, locationCode, shiftCode } = valuesOf(row)
  const employee = firstPicked(employeeId)
  return {
    employee: personName(employee),
    time: String(formatBusinessDate(timeOf(row), 'HH:mm', timezone) ?? ''),
    customer: String(firstPicked(customerId)?.name ?? ''),
    location: chosenText(locationCode),
    shift: chosenText(shiftCode),
    status: statusOf(row),
  }
}
