/** Who is counted at two places at once, as when somebody has moved and his old place goes on. Runs name him, since both are paid. */
import type { AttendanceDay } from 'core/utils/vyx-payroll-engine'
import { minutesOf } from 'core/utils/vyx-payroll-engine/time-slots'
import type { Duty } from './duty'
import { writtenDays } from './lost-days'

export function findDoublePlaces(duties: Duty[], timezone: string): Map<number, string> {
  const found = duties.flatMap((duty): [number, string][] => {
    const days = daysAtTwoPlaces(duty)
    const reason = `Allocated at two places at once, and paid for both: ${writtenDays(days, timezone)}. Look at "Allocation".`
    return days.length ? [[duty.employee.id, reason]] : []
  })
  return new Map(found)
}

function daysAtTwoPlaces({ allocations }: Duty): Date[] {
  if (allocations.length < 2) return []
  const worked = allocations.map(({ days }) => new Set(days.filter(({ kind }) => kind === 'work').map(({ dtString }) => dtString)))
  return Object.values(allocations[0].sheet.days).flatMap(({ dt, dtString }) => {
    const there = allocations.filter((_, at) => worked[at].has(dtString)).map(({ sheet }) => sheet.days[dtString])
    const spans = there.map(spanOf).sort((one, other) => one.from - other.from)
    return spans.some(({ from }, at) => at > 0 && from < spans[at - 1].to) ? [dt] : []
  })
}

/** Minutes after the beginning of the day. A night ends after midnight. */
function spanOf({ inTime, outTime }: AttendanceDay) {
  const [from, to] = [minutesOf(inTime), minutesOf(outTime)]
  return { from, to: to > from ? to : to + 24 * 60 }
}
