/**
 * The days on which a guard is allocated, held as a short list of runs. Single days are changed by cutting and joining
 * the runs, with the same result as a way through one record for each day.
 */
import { assertListable, type DateLike, oneDayInMS, timeOf } from 'core/utils/vyx-utility/date-values'
import { dateOfMidnight, openEnd } from './business-clock'
import type { AllocationDate, AllocationPeriodRecord, Select, Shift } from './records'
import { isObjectValueEquals } from './stored-values'

type Run = AllocationPeriodRecord
type AllocatedDay = Shift & { dt: DateLike }
type AttendanceInput = Shift & { attType?: Select; workingHrs?: number; overtimeHrs?: number }

/** A run without an end goes on to the last day of the sixth month after the current one, one without a start gives no days. */
export function allocationPeriodToDates(period: Run[] | null | undefined): AllocationDate[] {
  return (period ?? []).flatMap((run) => {
    if (!run.min) return []
    const first = timeOf(run.min)
    const last = timeOf(run.max || openEnd(dateOfMidnight(first) - first))
    const dates: AllocationDate[] = []
    assertListable((last - first) / oneDayInMS)
    for (let at = first; at <= last; at += oneDayInMS) {
      const dt = new Date(at)
      dates.push({ dt, dtString: dt.toISOString(), ...shiftOf(run) })
    }
    return dates
  })
}

/** The fewest runs for these days, in date order. Also puts the list it is given in date order. */
export function datesToAllocationPeriod(dates: AllocatedDay[]): Run[] {
  dates.sort((a, b) => timeOf(a.dt) - timeOf(b.dt))
  return joinNeighbours(dates.map((day) => ({ min: day.dt, max: day.dt, ...shiftOf(day) })))
}

/** Allocates one day, or changes its shift. Empty times of the given shift become null. */
export function addDateToAllocationPeriod(dt: DateLike, shift: Shift, period: Run[] | null | undefined): Run[] {
  shift.inTime ||= null
  shift.outTime ||= null
  const { shiftCode, shiftType, inTime, outTime } = shift
  const day: Run = { min: dt, max: dt, shiftCode, shiftType, inTime, outTime }
  const runs = period ?? []
  return joinRuns(replaceDay(runs, dt, ({ shiftTime }) => [{ ...day, shiftTime }]) ?? [...runs, day])
}

export function deleteDateFromAllocationPeriod(dt: DateLike, period: Run[] | null | undefined): Run[] {
  const runs = period ?? []
  return joinRuns(replaceDay(runs, dt, () => []) ?? runs)
}

/** Days of a period that get another shift, or are freed with null. Without `last` they never end. */
interface ChangedDays {
  first: Date
  last: Date | null
  shift: Shift | null
}

/** Gives the days from `first` to `last` this shift, or frees them with null. Open ends stay open. */
export function setDays(period: Run[] | null | undefined, first: DateLike, last: DateLike | null, shift: Shift | null): Run[] {
  const start = timeOf(first)
  const end = last ? timeOf(last) : Number.POSITIVE_INFINITY
  let shiftTime = shift?.shiftTime
  const kept = (period ?? []).flatMap((run) => {
    if (!hasDays(run) || endOf(run) < start || timeOf(run.min) > end) return run
    shiftTime ??= run.shiftTime
    const before = { ...run, max: new Date(start - oneDayInMS) }
    return last ? [before, { ...run, min: new Date(end + oneDayInMS) }] : before
  })
  return joinRuns(shift ? [...kept, { min: new Date(start), max: last && new Date(end), ...shiftOf({ ...shift, shiftTime }) }] : kept)
}

/** The runs of days in which two periods differ, each with its new shift, null where it was freed. */
export const changedDays = (before: Run[] | null | undefined, after: Run[] | null | undefined): ChangedDays[] =>
  daysWhere([after, before], ([now, old]) => !isSameShift(old, now))

/** The runs of days on which the shifts of several periods meet a condition, each with the shift of the first period. */
export function daysWhere(periods: (Run[] | null | undefined)[], isMeant: (shifts: (Shift | null)[]) => boolean): ChangedDays[] {
  const dated = periods.map((period) => (period ?? []).filter(hasDays).map(withExactDays))
  const edges = new Set(dated.flat().flatMap((run) => [timeOf(run.min), endOf(run) + oneDayInMS]))
  const starts = [...edges].filter(Number.isFinite).sort((a, b) => a - b)
  const changed: ChangedDays[] = []
  for (const [at, start] of starts.entries()) {
    const shifts = dated.map((runs) => shiftOn(runs, start))
    const [shift] = shifts
    if (!isMeant(shifts)) continue
    const last = at + 1 < starts.length ? new Date(starts[at + 1] - oneDayInMS) : null
    const previous = changed.at(-1)
    const continues = previous?.last && start - previous.last.getTime() === oneDayInMS && isSameShift(previous.shift, shift)
    if (continues) previous.last = last
    else changed.push({ first: new Date(start), last, shift })
  }
  return changed
}

function shiftOn(runs: DatedRun[], day: number): Shift | null {
  const run = runs.find((each) => holdsDay(each, day))
  return run ? shiftOf(run) : null
}

export function isSameShift(a: Shift | null, b: Shift | null): boolean {
  return a && b ? !isAllocationChanged(a, b) : a === b
}

export function holdsDay({ min, max }: Run, day: number): boolean {
  if (!min || (max && day > timeOf(max))) return false
  const sinceStart = day - timeOf(min)
  return sinceStart >= 0 && sinceStart % oneDayInMS === 0
}

/** Cuts the first run that holds the day around it. Null when no run holds it. */
function replaceDay(runs: Run[], dt: DateLike, replacement: (run: Run) => Run[]): Run[] | null {
  const day = timeOf(dt)
  const at = runs.findIndex((run) => holdsDay(run, day))
  if (at < 0) return null
  const run = runs[at]
  const before = { ...run, max: new Date(day - oneDayInMS) }
  const after = { ...run, min: new Date(day + oneDayInMS) }
  return [...runs.slice(0, at), before, ...replacement(run), after, ...runs.slice(at + 1)]
}

/** Runs without a start have no days and stay as they are. */
function joinRuns(runs: Run[]): Run[] {
  const undated = runs.filter((run) => !run.min)
  const dated = runs.filter(hasDays).map(withExactDays)
  const inOrder = [...dated].sort((a, b) => timeOf(a.min) - timeOf(b.min))
  const overlap = inOrder.some((run, at) => at > 0 && timeOf(run.min) <= endOf(inOrder[at - 1]))
  return [...undated, ...(overlap ? joinThroughDays(dated) : joinNeighbours(inOrder))]
}

type DatedRun = Run & { min: DateLike }

function hasDays(run: Run): run is DatedRun {
  return !!run.min && timeOf(run.min) <= endOf(run)
}

function endOf(run: Run): number {
  return run.max ? timeOf(run.max) : Number.POSITIVE_INFINITY
}

function withExactDays(run: DatedRun): DatedRun {
  const first = timeOf(run.min)
  const max = run.max ? new Date(endOf(run) - ((endOf(run) - first) % oneDayInMS)) : run.max
  return { min: new Date(first), max, ...shiftOf(run) }
}

function joinNeighbours(inOrder: DatedRun[]): DatedRun[] {
  const joined: DatedRun[] = []
  for (const run of inOrder) {
    const previous = joined.at(-1)
    const continues = previous && timeOf(run.min) - endOf(previous) === oneDayInMS && !isAllocationChanged(previous, run)
    if (continues) joined[joined.length - 1] = { ...run, min: previous.min }
    else joined.push(run)
  }
  return joined
}

/** Where runs overlap, each day counts once for each of them. An open run is closed one day after everything else and opened again. */
function joinThroughDays(runs: DatedRun[]): Run[] {
  const lastKnown = Math.max(...runs.map((run) => timeOf(run.max || run.min)))
  const closed = runs.map((run) => (run.max ? run : { ...run, max: new Date(lastKnown + oneDayInMS) }))
  return datesToAllocationPeriod(allocationPeriodToDates(closed)).map((run) => (endOf(run) > lastKnown ? { ...run, max: null } : run))
}

function shiftOf({ shiftCode, shiftType, inTime, outTime, shiftTime }: Shift): Shift {
  const shift = { shiftCode, shiftType, inTime: inTime || null, outTime: outTime || null }
  return shiftTime == null ? shift : { ...shift, shiftTime }
}

export function isAllocationChanged(a: Shift | null | undefined, b: Shift | null | undefined): boolean {
  if (!a || !b) return true
  return a.shiftCode !== b.shiftCode || !haveEqualValues(a, b, ['shiftType', 'inTime', 'outTime'])
}

export function isAttendanceChanged(a: AttendanceInput | null | undefined, b: AttendanceInput | null | undefined): boolean {
  if (!a || !b) return true
  const isSame = a.shiftCode === b.shiftCode && a.workingHrs === b.workingHrs && a.overtimeHrs === b.overtimeHrs
  return !isSame || !haveEqualValues(a, b, ['attType', 'shiftType', 'inTime', 'outTime'])
}

function haveEqualValues<Day>(a: Day, b: Day, keys: (keyof Day)[]): boolean {
  return keys.every((key) => isObjectValueEquals(a[key], b[key]))
}
