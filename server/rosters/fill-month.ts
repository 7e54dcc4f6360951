/**
 * Fills the open places of a month with the guards who can take them. The plan is made outside of a database transaction, and
 * made again when somebody has changed the roster meanwhile. All of it is stored, or nothing.
 */
import type { FieldsOf, RecordOf } from 'core/brxl/records'
import { setDays } from 'core/utils/vyx-payroll-engine/allocation-period'
import { vyxUtility } from 'core/utils/vyx-utility'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import { runsOf } from 'core/utils/vyx-utility/runs-of'
import type { Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import { monthTitle, type PayMonth, payMonth } from 'server/payroll'
import type { Folder } from 'server/records/folder'
import { listRecords } from 'server/records/list'
import { inTurns } from 'server/records/rule-budget'
import type { StoredRecord } from 'server/records/stored-record'
import { Refusal } from 'server/refusal'
import type { Turn } from 'server/runs'
import type { System } from 'server/system'
import { inThread } from 'server/threads'
import type { Firm } from 'server/txns/firm'
import type { Assignment, MonthToPlan } from './month-board'
import { type OpenMonth, type OpenPlace, readOpenPlaces } from './open-places'

interface FillingRun {
  system: System
  session: Session
  /** The owner's allocation folder. The right to fill it was tested. */
  folder: Folder
  /** Names the request whose progress is reported. */
  reqId: string
}

interface FillingRequest {
  contractIds: number[]
  month: unknown
  year: unknown
}

interface FilledMonth {
  status: 'optimal'
  /** The allocations that were made or changed. */
  rows: StoredRecord[]
  /** What stays open. */
  message: string
}

const mostPlans = 5

export function fillMonth(run: FillingRun, { contractIds, ...asked }: FillingRequest): Promise<FilledMonth> {
  const month = payMonth(asked.month, asked.year)
  if (!contractIds.length) throw new Refusal(422, 'Please choose a contract.')
  const { system, session, folder } = run
  return system.runs.inTurn(folder.ownerBusinessId, 'schedule', async (turn) => {
    for (let plans = 1; plans <= mostPlans; plans++) {
      const filled = await fillOnce(run, turn, month, contractIds)
      if (!filled) continue
      const { ids, message } = filled
      const { result: rows } = ids.length ? await listRecords(system, session, folder, { filters: { id: ids } }) : { result: [] }
      return { status: 'optimal', rows, message }
    }
    throw new Refusal(422, 'Others are changing the roster. Please try again in a moment.')
  })
}

/** Nothing when the roster was changed while the plan was made. */
async function fillOnce({ system, session, folder, reqId }: FillingRun, turn: Turn, month: PayMonth, contractIds: number[]) {
  const businessId = folder.ownerBusinessId
  const inFirm = <Result>(db: Db, work: (firm: Firm) => Promise<Result>) =>
    system.inFirm(businessId, work, { createdBy: session.userId, db })
  const report = (percent: number) => reqId && system.progress.report(session, reqId, percent)

  report(5)
  const { state, open } = await turn.transaction(async (db) => ({
    state: await stateOf(db, businessId),
    open: await inFirm(db, (firm) => readOpenPlaces(firm, month, contractIds)),
  }))
  if (!open.places.some(({ isWanted }) => isWanted)) return { ids: [], message: nobodyWanted(month) }
  if (!open.places.some(({ missing }) => missing.some(Boolean))) {
    return { ids: [], message: stillOpen(open, [], month) || 'Every place is filled already.' }
  }
  report(20)
  const assignments = await inThread<Assignment[]>('planMonth', plainMonth(open))
  report(40)
  const duties = dutiesIn(open, assignments)
  const ids = await turn.transaction(async (db) => {
    const known = duties.flatMap(({ row }) => row?.id ?? [])
    await db.rows('select id from applications.docs where id = any($1::bigint[]) order by id for update', [known])
    if ((await stateOf(db, businessId)) !== state) return undefined
    return inFirm(db, (firm) => storeDuties(firm, duties, (part) => report(40 + 60 * part)))
  })
  return ids && { ids, message: stillOpen(open, assignments, month) }
}

/** Changes with each record on which a plan depends. */
async function stateOf(db: Db, businessId: number): Promise<string> {
  const [{ state }] = await db.rows<{ state: string }>(
    `select concat(count(*), '/', sum(extract(epoch from last_modified))) as state from applications.docs
     where owner_business_id = $1 and type in ('allocation', 'contracts', 'leaves', 'employees', 'partners') and deleted_at is null`,
    [businessId],
  )
  return state
}

/** What the planning needs, without the records. */
const plainMonth = ({ places, guards }: OpenMonth): MonthToPlan => ({
  guards,
  places: places.map(({ missing, times, candidates }) => ({ missing, times, candidates })),
})

/** The new days of one guard at one site in one designation, which stand in one record. */
interface Duty {
  place: OpenPlace
  guard: number
  row?: RecordOf<'allocation'>
  runs: { first: Date; last: Date; shiftCode: string }[]
}

function dutiesIn({ places, guards, days }: OpenMonth, assignments: Assignment[]): Duty[] {
  const recordOf = ({ place, guard }: Assignment) => {
    const { contract, locationCode, designation } = places[place]
    return JSON.stringify([contract.id, locationCode, designation.id, guards[guard].id])
  }
  const duties = [...grouped(assignments, recordOf).values()].map((own): Duty => {
    const place = places[own[0].place]
    const guard = guards[own[0].guard].id
    const shifts = new Map(own.map((each) => [each.day, places[each.place].shiftCode]))
    const runs = runsOf(days.map((_, day) => shifts.get(day)))
    const dated = runs.map(({ first, last, value }) => ({ first: days[first], last: days[last], shiftCode: value }))
    return { place, guard, row: place.rows.get(guard)?.at(-1), runs: dated }
  })
  return duties.sort((a, b) => a.place.contract.id - b.place.contract.id)
}

/** The way of a record that somebody enters. Answers their ids. */
async function storeDuties(firm: Firm, duties: Duty[], report: (part: number) => void): Promise<number[]> {
  const ids: number[] = []
  for await (const [index, { place, guard, row, runs }] of inTurns(duties)) {
    const { contract, locationCode, designation } = place
    let period = valuesOf(row).allocationPeriod ?? []
    for (const { first, last, shiftCode } of runs) {
      period = setDays(period, first, last, { shiftCode, shiftType: 'regular' }) as typeof period
    }
    const allocationPeriod = period as FieldsOf<'allocation'>['allocationPeriod']
    if (row) {
      await firm.edit('allocation', [row], { allocationPeriod })
      ids.push(row.id)
    } else {
      const customerId = valuesOf(contract).customerId?.map(({ id }) => id)
      const values = { contractId: [contract.id], customerId, locationCode, designation: [designation.id], employeeId: [guard] }
      ids.push((await firm.create('allocation', { ...values, allocationPeriod })).id)
    }
    if (duties[index + 1]?.place.contract !== contract) report((index + 1) / duties.length)
  }
  return ids
}

const nobodyWanted = (month: PayMonth) =>
  `The contract asks for nobody in ${monthTitle(month)}. Look at its "Contract Period" and its "Contract Items": a line needs location, designation, shift and quantity.`

const customerOf = ({ contract }: OpenPlace) => firstPicked(valuesOf(contract).customerId)

/** "Dock 4, Guard, N: 1 missing from 19 to 31 August", a place a line, and what to do where nobody could go. */
function stillOpen({ places }: OpenMonth, assignments: Assignment[], month: PayMonth): string {
  const filled = grouped(assignments, ({ place }) => place)
  /** Two customers may have a "Gate". */
  const siteOf = (place: OpenPlace) => {
    const customer = customerOf(place)
    const isShared = places.some((other) => other.locationCode === place.locationCode && customerOf(other)?.id !== customer?.id)
    return isShared && customer ? `${customer.name}, ${place.locationCode}` : place.locationCode
  }
  const lines = places.flatMap((place, index) => {
    const { missing, missed, designation, shiftCode } = place
    const left = [...missed, ...missing.slice(missed.length)]
    for (const { day } of filled.get(index) ?? []) left[day]--
    const gaps = runsOf(left.map((count) => count || undefined)).map(({ first, last, value }) => {
      const days = first === last ? `on ${first + 1}` : `from ${first + 1} to ${last + 1}`
      return `${value} missing ${days} ${vyxUtility.getMonthName(month.month)}`
    })
    return gaps.length ? [`${siteOf(place)}, ${designation.name}, ${shiftCode}: ${gaps.join(', ')}`] : []
  })
  const isNobodys = places.some(({ missing, candidates }) => missing.some(Boolean) && candidates.length === 0)
  if (isNobodys) lines.push('To be planned, employees need the group "Guards" and the designation.')
  return lines.join('\n')
}
