/**
 * What one open roster knows beside its rows: the month, the view, the calendar, what is selected and copied, and the sums. It
 * is gone with its page; another roster over it has one of its own.
 */

import type { FolderGrid, GridRow } from 'app/grid/customizations'
import type { RecordOf } from 'core/brxl/records'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { changedDays } from 'core/utils/vyx-payroll-engine/allocation-period'
import type { AllocationPeriodRecord, RecordId } from 'core/utils/vyx-payroll-engine/records'
import { vyxUtility } from 'core/utils/vyx-utility'
import { oneDayInMS, timeOf } from 'core/utils/vyx-utility/date-values'
import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import { computed, shallowRef } from 'vue'
import { type AttendanceBook, createAttendance } from './attendance'
import { createConstraints, type GuardConstraints } from './constraints'
import {
  type AllocationStatus,
  allocationStatuses,
  getTotalAllocationHrsAndDays,
  type HrsAndDays,
  kindOfDay,
  lastDayOf,
  noHours,
  type RosterCalendar,
} from './day-status'
import { createMonthSums, type MonthSums } from './month-sums'
import { isNew, periodOf, recordOf } from './rows'

export type RosterView = 'allocation' | 'attendance'

export const periodPath = 'attributes.customFields.allocationPeriod'

export interface RosterMonth {
  month: number
  year: number
  /** The instants at which the business days begin. */
  days: readonly Date[]
}

/** The days of one row in the month shown. */
interface RowMonth {
  statuses: readonly AllocationStatus[]
  /** Days with an unsaved change. */
  changed: readonly boolean[]
  /** What each day adds to the sum of its column. */
  hours: readonly number[]
  total: HrsAndDays
}

export interface Roster {
  readonly grid: FolderGrid
  readonly timezone: string
  readonly periodField: FieldDef
  currentView: RosterView
  readonly month: RosterMonth
  setMonth(month: number, year: number): void
  readonly calendar: RosterCalendar
  setCalendar(calendar: RosterCalendar): void
  basisLoaded: Promise<void> | undefined
  /** The server's answer, from which the calendar and the contracts were made. */
  basis?: object
  /** For those who plan under contracts that they may not open: who is wanted where, by the id of the contract. */
  contracts: ReadonlyMap<RecordId, RecordOf<'contracts'>>
  /** Whether the firm rests on the day. */
  readonly freeDays: readonly boolean[]
  /** A day of one row, to be pasted in that row. */
  copyCell: { key: string; cellData: unknown } | undefined
  /** Places of days in the month. The first one is where the selection began. */
  selectedCells: { key: string; days: number[] } | undefined
  /** Whether rows without a day in the month are shown, too. */
  showsAll: boolean
  /** Older rows that are used again. They stay on the screen. */
  readonly uncovered: Set<GridRow>
  readonly constraints: GuardConstraints
  readonly attendance: AttendanceBook
  readonly sums: MonthSums
  contractOf(row: GridRow): RecordOf<'contracts'> | undefined
  monthOf(row: GridRow): RowMonth
  hasDaysInMonth(row: GridRow): boolean
}

/** Begins with the month and the view of the roster `before`, unless its own are known. */
export function createRoster(grid: FolderGrid, before?: Roster): Roster {
  const { vyxShell } = grid.folder.services
  const { timezone = '', businessId } = vyxShell.getEnv() as { timezone?: string; businessId?: number }
  const view = shallowRef<RosterView>((ofPeriod().view ?? before?.currentView) === 'attendance' ? 'attendance' : 'allocation')
  const calendar = shallowRef<RosterCalendar>({
    holidays: {},
    businessRow: { id: businessId, attributes: { customFields: vyxShell.getProfileData(businessId) } },
  })
  /** Every cell asks for its month. */
  const chosen = computed(() => {
    const value = ofPeriod()
    const [month, year] = [Number(value.month), Number(value.year)]
    return month >= 1 && month <= 12 && year > 0 ? { month, year } : undefined
  })
  const months = new WeakMap<GridRow, { madeFrom: unknown[]; month: RowMonth }>()
  let shown = before?.month
  let free: { month: RosterMonth; calendar: RosterCalendar; days: boolean[] } | undefined

  const roster: Roster = {
    grid,
    timezone,
    periodField: (grid.folder.ask<FieldDef[]>('fields') ?? []).find(({ id }) => id === 'allocationPeriod')!,
    get currentView() {
      return view.value
    },
    set currentView(value) {
      view.value = value
      keepInPeriod({ view: value })
      grid.view.keepValues()
      nameView()
    },
    get month() {
      const { month, year } = chosenMonth()
      if (shown?.month !== month || shown.year !== year) shown = monthWithDays(month, year, timezone)
      return shown
    },
    setMonth(month, year) {
      chooseMonth(month, year)
      grid.view.keepValues()
    },
    get calendar() {
      return calendar.value
    },
    setCalendar: (given) => (calendar.value = given),
    basisLoaded: undefined,
    contracts: new Map(),
    get freeDays() {
      const { month } = roster
      if (free?.month !== month || free.calendar !== calendar.value)
        free = { month, calendar: calendar.value, days: month.days.map((day) => kindOfDay(day, calendar.value) !== undefined) }
      return free.days
    },
    copyCell: undefined,
    selectedCells: undefined,
    showsAll: false,
    uncovered: new Set(),
    constraints: createConstraints(grid),
    get attendance() {
      return attendance
    },
    get sums() {
      return sums
    },
    contractOf(row) {
      const picked = firstPicked(valuesOf(recordOf(row)).contractId)
      return valuesOf(picked).contractItems ? picked : ((picked && roster.contracts.get(picked.id)) ?? picked)
    },
    monthOf,
    hasDaysInMonth: (row) => hasDaysWithin(periodOf(row), roster.month, lastDayOf(recordOf(row))),
  }
  const attendance = createAttendance(roster)
  const sums = createMonthSums(roster)
  nameView()
  return roster

  /** The page says what it shows. */
  function nameView() {
    const heading = view.value === 'attendance' ? 'Attendance' : undefined
    if (grid.view.heading !== heading) grid.view.heading = heading
  }

  /** Month and view stand among the filter values, which somebody may have cleared. */
  function ofPeriod(): { month?: unknown; year?: unknown; view?: unknown } {
    return vyxUtility.getObjectValueByKey<object>(grid.view.values, periodPath) ?? {}
  }

  function keepInPeriod(values: object) {
    vyxUtility.setObjectValueByKey(grid.view.values, periodPath, { ...ofPeriod(), ...values })
  }

  function chosenMonth(): { month: number; year: number } {
    if (chosen.value) return chosen.value
    if (shown) return chooseMonth(shown.month, shown.year)
    const today = vyxUtility.translateDateToBusinessTimezone(new Date(), timezone)
    return chooseMonth(today.getMonth() + 1, today.getFullYear())
  }

  function chooseMonth(month: number, year: number) {
    keepInPeriod({ month, year })
    return { month, year }
  }

  /** Computed once for each state of a row. */
  function monthOf(row: GridRow): RowMonth {
    const { allocationPeriod, locationCode, employeeId, contractId } = valuesOf(recordOf(row))
    const before = row.before(periodPath)
    const madeFrom = [roster.month, calendar.value, allocationPeriod, locationCode, employeeId, contractId, before]
    const known = months.get(row)
    if (known?.madeFrom.every((part, at) => part === madeFrom[at])) return known.month
    const month = computeMonth(row, before as AllocationPeriodRecord[] | undefined)
    months.set(row, { madeFrom, month })
    return month
  }

  function computeMonth(row: GridRow, before: AllocationPeriodRecord[] | undefined): RowMonth {
    const { days } = roster.month
    const period = periodOf(row)
    const parts = isNew(row) || before === period ? [] : changedDays(before, period)
    const isIn = (day: Date) => parts.some(({ first, last }) => first <= day && (!last || day <= last))
    const changed = days.map((day) => parts.length > 0 && isIn(day))
    if (!roster.hasDaysInMonth(row) && lastDayOf(recordOf(row)) === Number.POSITIVE_INFINITY)
      return { statuses: freeMonth, changed, hours: [], total: noHours() }
    const statuses = allocationStatuses(days, recordOf(row), calendar.value)
    const hours = statuses.map(({ status, allocationHrs = 0 }) => (status === 'allocated' ? allocationHrs : 0))
    return { statuses, changed, hours, total: getTotalAllocationHrsAndDays(statuses) }
  }
}

const freeMonth: AllocationStatus[] = Array.from({ length: 31 }, () => ({ status: 'unallocated' }))

function monthWithDays(month: number, year: number, timezone: string): RosterMonth {
  const first = vyxUtility.getFirstDateOfMonth(month, year, timezone).getTime()
  const count = vyxUtility.getDaysInMonth(month, year)
  return { month, year, days: Array.from({ length: count }, (_, at) => new Date(first + at * oneDayInMS)) }
}

function hasDaysWithin(period: AllocationPeriodRecord[], { days }: RosterMonth, lastDay: number): boolean {
  const [first, last] = [days[0]!.getTime(), Math.min(days.at(-1)!.getTime(), lastDay)]
  if (last < first) return false
  return period.some(
    (run) => run?.min && timeOf(run.min) <= last && (!run.max || (timeOf(run.max) >= first && timeOf(run.max) >= timeOf(run.min))),
  )
}
