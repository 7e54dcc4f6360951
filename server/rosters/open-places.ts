/** What the contracts of a month still lack, and who could fill it. */
import type { RecordOf } from 'core/brxl/records'
import { customerOf, getShiftItem } from 'core/utils/vyx-payroll-engine/customer-shifts'
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { approvedIn, datedIn, daysOf, type PayMonth, runningIn } from 'server/payroll'
import { inTurns } from 'server/records/rule-budget'
import { Refusal } from 'server/refusal'
import { type Firm, rule } from 'server/txns/firm'
import { placeKey } from './attendance-days'
import { guardsOf, timesOf } from './guards'
import type { Guard, MonthToPlan, Place } from './month-board'
import { calendarOf, type MonthCalendar } from './month-calendar'
import { pinsOf, rankOf, stayOf } from './suitability'

type Contract = RecordOf<'contracts'>
type Allocation = RecordOf<'allocation'>

/** Where, as what and when somebody works under a contract. */
interface Post {
  contract: Contract
  locationCode: string
  designation: RecordOf<'products'>
  shiftCode: string
  /** How many people the contract wants there. */
  qty: number
  /** The allocations to this contract, site and designation, by their guards. */
  rows: Map<number | undefined, Allocation[]>
  /** Those before the contract was renewed as well. */
  known: Map<number | undefined, Allocation[]>
}

export interface OpenPlace extends Post, Place {
  /** Whether the contract wants anybody there in the month. */
  isWanted: boolean
  /** How many people nobody has planned for each day that is over. Nobody is sent there any more. */
  missed: number[]
}

export interface OpenMonth extends MonthToPlan {
  places: OpenPlace[]
  /** When each day begins. */
  days: Date[]
}

export async function readOpenPlaces(firm: Firm, month: PayMonth, contractIds: number[]): Promise<OpenMonth> {
  const contracts = await firm.find('contracts', rule`id containedIn ${contractIds}`)
  if (contracts.length < contractIds.length) throw new Refusal(422, 'This contract does not exist.')
  const running = await firm.find('contracts', runningIn(month))
  const allocations = await firm.find('allocation', `${rule`contractId containedIn ${contractIds}`} or ${workedAround(month)}`)
  const leaves = await firm.find('leaves', approvedIn(month))
  const daysAway = await firm.find('attendance', `${datedIn(month)} and ${rule`attendanceType containedIn ${['A', 'PL', 'CL', 'SL']}`}`)
  const employees = await firm.find('employees')

  const calendar = calendarOf(month, firm.timezone)
  const isAbsence = (row: RecordOf<'attendance'>) => idOf(valuesOf(row).attendanceType) === 'A'
  const leaveDays = daysAway.filter((row) => !isAbsence(row))
  const absences = grouped(daysAway.filter(isAbsence), (row) => placeKey(valuesOf(row)))
  const guards = guardsOf(calendar, { employees, allocations, leaves, leaveDays })
  const rowsOf = grouped(allocations, (row) => idOf(valuesOf(row).contractId))
  const earlierRows = rowsBeforeRenewals([...rowsOf.values()], calendar)
  const posts = contracts.flatMap((contract) => postsOf(contract, rowsOf.get(contract.id) ?? [], earlierRows(contract)))
  const begins = calendar.days[0]
  const goingOn = new Set(running.flatMap((contract) => [...(rowsOf.get(contract.id) ?? []), ...earlierRows(contract)]))
  const lastPlaces = [...goingOn].map((row) => ({ row, ...stayOf([row], begins) })).filter(({ ago }) => ago === 0)
  const before = { begins, pins: pinsOf(running), lastPlaces: grouped(lastPlaces, ({ row }) => employeeOf(row)) }
  const employed = guardsOf(calendar, { employees, allocations: [], leaves: [], leaveDays: [] })
  const places: OpenPlace[] = []
  for await (const [, post] of inTurns(posts)) {
    const { contract, locationCode, shiftCode, known } = post
    const daysThere = (guard: number) => stayOf(known.get(guards[guard].id) ?? [], begins, shiftCode).days
    const wanted = wantedAt(post, calendar)
    const missing = missingAt(post, wanted, { ...calendar, guards, absences })
    const today = firstOpenDay(rowsOf.get(post.contract.id) ?? [], calendar)
    missing.fill(0, 0, today)
    // Who was sick on a day that is over was planned there all the same.
    const missed = today ? missingAt(post, wanted, { ...calendar, guards: employed, absences: new Map() }).slice(0, today) : []
    // Of thousands of people nobody is looked at for a place that is filled.
    const ranks = missing.some(Boolean) ? employees.map((employee) => rankOf(employee, { ...post, rows: known }, before)) : []
    places.push({
      ...post,
      isWanted: wanted.some(Boolean),
      missing,
      missed,
      times: timesOf(getShiftItem(firstPicked(valuesOf(contract).customerId), locationCode, shiftCode)),
      candidates: ranks.flatMap((rank, guard) => (rank ? [{ guard, rank, days: daysThere(guard) }] : [])),
    })
  }
  return { days: calendar.days, guards, places }
}

const employeeOf = (row: Allocation) => idOf(valuesOf(row).employeeId)

/** Finds the allocations under contracts of the same customer that ended before a contract began. */
function rowsBeforeRenewals(rowsOfContracts: Allocation[][], { spanOf }: MonthCalendar) {
  const ended = rowsOfContracts.map((rows) => {
    const values = valuesOf(rows[0])
    const [, last] = spanOf(valuesOf(firstPicked(values.contractId)).contractPeriod)
    return { rows, customer: customerOf(values)?.id, last }
  })
  return (contract: Contract) => {
    const { customerId, contractPeriod } = valuesOf(contract)
    const [first] = spanOf(contractPeriod)
    return ended.filter(({ customer, last }) => customer === idOf(customerId) && last < first).flatMap(({ rows }) => rows)
  }
}

/** Lines that do not say where, as what and when somebody works ask for nobody. */
function postsOf(contract: Contract, allocations: Allocation[], earlier: Allocation[]): Post[] {
  const posts = (valuesOf(contract).contractItems ?? []).flatMap((line) => {
    const [locationCode, shiftCode, designation] = [idOf(line.locationCode), idOf(line.shiftCode), firstPicked(line.designation)]
    return locationCode && shiftCode && designation ? [{ locationCode, shiftCode, designation, qty: line.qty ?? 0 }] : []
  })
  const same = grouped(posts, ({ locationCode, shiftCode, designation }) => JSON.stringify([locationCode, shiftCode, designation.id]))
  return [...same.values()].map((lines) => {
    const [{ locationCode, designation }] = lines
    const isHere = (row: Allocation) => {
      const values = valuesOf(row)
      return values.locationCode === locationCode && idOf(values.designation) === designation.id
    }
    const rows = grouped(allocations.filter(isHere), employeeOf)
    const known = grouped([...earlier, ...allocations].filter(isHere), employeeOf)
    return { ...lines[0], contract, rows, known, qty: lines.reduce((sum, { qty }) => sum + qty, 0) }
  })
}

/** How many people the contract wants there on each day. */
function wantedAt({ contract, qty }: Post, { days, spanOf }: MonthCalendar): number[] {
  const [first, last] = spanOf(valuesOf(contract).contractPeriod)
  return days.map((_, day) => (day >= first && day <= last ? Math.floor(qty) : 0))
}

interface Presence extends MonthCalendar {
  guards: Guard[]
  /** Days without leave, by the place where somebody did not turn up. At another one he may be all the same. */
  absences: Map<string, RecordOf<'attendance'>[]>
}

/** Who is allocated but away leaves his place open. */
function missingAt({ shiftCode, rows, ...place }: Post, wanted: number[], { days, spanOf, guards, absences }: Presence): number[] {
  const missing = [...wanted]
  for (const { id, away } of guards) {
    const own = rows.get(id)
    if (!own) continue
    const runs = own.flatMap((row) => valuesOf(row).allocationPeriod ?? [])
    const spans = runs.filter((run) => run.min && run.shiftCode === shiftCode).map(spanOf)
    const here = placeKey({ ...place, employeeId: id, contractId: place.contract.id })
    const absent = (absences.get(here) ?? []).map(({ txnDate }) => spanOf({ min: txnDate })[0])
    const isThere = (day: number) => !away[day] && !absent.includes(day) && spans.some(([from, to]) => day >= from && day <= to)
    for (const day of days.keys()) if (isThere(day)) missing[day]--
  }
  return missing.map((count) => Math.max(count, 0))
}

/**
 * Nobody can be sent to a day that is over, and who was planned there would be paid for it. Only a month of which nothing was
 * planned until today is filled from its first day, as one that is over is.
 */
function firstOpenDay(allocations: Allocation[], { days, spanOf }: MonthCalendar): number {
  const [today] = spanOf({ min: new Date() })
  if (today <= 0 || today >= days.length) return 0
  const runs = allocations.flatMap((row) => valuesOf(row).allocationPeriod ?? []).filter(({ min }) => min)
  return runs.map(spanOf).some(([first, last]) => first < today && last >= 0) ? today : 0
}

/** Shifts on the last days before the month, and on the first after it, ask for rest as well. */
function workedAround(month: PayMonth): string {
  const { firstDay, nextMonth } = daysOf(month)
  const moved = (date: string, days: number) => new Date(Date.parse(date) + days * oneDayInMS).toISOString().slice(0, 10)
  return rule`some(allocationPeriod, [run], run.min != null and run.min < date(${moved(nextMonth, 2)}) and (run.max == null or run.max >= date(${moved(firstDay, -2)})))`
}
