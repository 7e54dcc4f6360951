/** Days on which people were at work, or were not, by the sheets of their months. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { firstPicked, idOf, personName, valuesOf } from 'core/utils/vyx-utility/record-values'
import { keepAttendanceSheets, type PayMonth, payMonth } from 'server/payroll'
import type { System } from 'server/system'
import { type Firm, rule } from 'server/txns/firm'
import { checkWaiting } from './asker'
import { type Period, periodAt, periodsOf } from './periods'
import type { Series } from './series'

/** "absent" are days without leave and those on any leave. */
export type CountedDays = 'P' | 'absent'

/** Neither there nor absent. */
const freeDays = ['', 'R', 'H']

interface Attendance {
  name: string
  /** Whether he was there, by the beginning of the day. */
  days: Map<string, boolean>
}

/** One series for everybody with a sheet in that time. */
export async function attendanceSeries(firm: Firm, periods: Period[], counted: CountedDays): Promise<Series[]> {
  const people = new Map<number, Attendance>()
  for (const { month, year } of monthsOf(periods, firm.timezone)) {
    for (const sheet of await firm.find('attendancesheets', rule`month == ${month} and year == ${year}`)) {
      const { employeeId, attendanceData } = valuesOf(sheet)
      const id = idOf(employeeId)
      if (id === undefined) continue
      const person = people.get(id) ?? { name: personName(firstPicked(employeeId) ?? sheet), days: new Map() }
      people.set(id, person)
      addDays(person, (attendanceData ?? {}) as Record<string, { attType?: string }>)
    }
  }
  return [...people].map(([id, { name, days }]) => ({ id, name, values: countDays(days, periods, counted === 'P') }))
}

/** Who missed one of two duties of a day was there all the same. */
function addDays({ days }: Attendance, sheet: Record<string, { attType?: string }>) {
  for (const [day, { attType = '' }] of Object.entries(sheet)) {
    if (!freeDays.includes(attType)) days.set(day, attType === 'P' || days.get(day) === true)
  }
}

function countDays(days: Attendance['days'], periods: Period[], wasThere: boolean): number[] {
  const counts = periods.map(() => 0)
  for (const [day, isPresent] of days) {
    const index = isPresent === wasThere ? periodAt(periods, Date.parse(day)) : -1
    if (index >= 0) counts[index]++
  }
  return counts
}

/** The months of a window, oldest first. */
function monthsOf(periods: Period[], timezone: string): PayMonth[] {
  return periodsOf('6M', { from: periods[0].from, to: periods.at(-1)!.to }, timezone).map(({ from }) => {
    const first = vyxUtility.translateDateToBusinessTimezone(new Date(from), timezone)
    return payMonth(first.getMonth() + 1, first.getFullYear())
  })
}

/** Makes the sheets that a chart needs. Attendance is entered late, so those of the last months are brought up to date. */
export async function keepSheetsOf(system: System, { businessId, createdBy, asker }: Author, periods: Period[], timezone: string) {
  const months = monthsOf(periods, timezone)
  const latest = months.slice(-2)
  for (const month of months) {
    checkWaiting(asker)
    await keepAttendanceSheets(system, { businessId, createdBy, ...month, missing: !latest.includes(month) })
  }
}

interface Author {
  businessId: number
  createdBy: number
  asker: AbortSignal
}
