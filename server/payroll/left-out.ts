/** Who would get less than a month's pay in silence, because the records about him do not fit together. */
import type { RecordOf } from 'core/brxl/records'
import { vyxUtility } from 'core/utils/vyx-utility'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { type Firm, rule } from 'server/txns/firm'
import { allocatedIn, type Deployment, datedIn } from './deployment'
import { findDoublePlaces } from './double-places'
import type { Duty } from './duty'
import { lostDaysOf, writtenDays } from './lost-days'
import { nameOf } from './names'
import { monthTitle, type PayMonth } from './pay-month'
import { findUncounted } from './uncounted'

/** The reasons, by the ids of the people. */
export interface LeftOut {
  /** Who cannot be paid. */
  faults: Map<number, string>
  /** What the others are not paid for. */
  unpaid: Map<number, string>
  /** What somebody has probably entered by mistake. */
  toCheck: Map<number, string[]>
}

interface People {
  employees: Map<number, RecordOf<'employees'>>
  duties: Duty[]
  /** Who is paid by the month, but has no allocation in this one. */
  guards: RecordOf<'employees'>[]
  /** Daily wagers who have a salary of their own, but are no guards and have no allocation. */
  salaried: RecordOf<'employees'>[]
}

export async function findLeftOut(firm: Firm, deployment: Deployment, { employees, duties, guards, salaried }: People): Promise<LeftOut> {
  const left: LeftOut = {
    faults: new Map(faultyAllocations(deployment, employees)),
    unpaid: new Map([...(await withoutPosting(firm, deployment, guards)), ...salaried.map(withoutDuty)]),
    toCheck: new Map(),
  }
  for (const [id, reason] of [...findUncounted(deployment), ...findDoublePlaces(duties, firm.timezone)]) {
    left.toCheck.set(id, [...(left.toCheck.get(id) ?? []), reason])
  }
  const withDuty = new Set(duties.map(({ employee }) => employee.id))
  for (const [id, lost] of grouped(lostDaysOf(deployment, duties), ({ employeeId }) => employeeId)) {
    const reasons = lost.map(({ why }) => why('he is')).join(' ')
    const days = lost.flatMap((each) => each.days)
    if (withDuty.has(id)) left.unpaid.set(id, `${reasons} Not paid: ${writtenDays(days, firm.timezone)}.`)
    else left.faults.set(id, reasons)
  }
  return left
}

function withoutDuty(employee: RecordOf<'employees'>): [number, string] {
  return [employee.id, `${nameOf(employee)} has a salary, but no allocation. For office staff choose the Employee Type "Regular".`]
}

export const employeeOf = (row: RecordOf<'allocation'>) => idOf(valuesOf(row).employeeId) ?? 0

/** Allocations of which nobody can tell what they are worth. */
function faultyAllocations(deployment: Deployment, employees: People['employees']): [number, string][] {
  const rows = [...deployment.lostRows, ...deployment.contracts.flatMap(({ alcRows }) => alcRows)]
  return rows.flatMap((row) => {
    const fault = faultOf(row, deployment.lostRows.includes(row))
    return fault && isEmployedIn(deployment, employees.get(employeeOf(row))) ? [[employeeOf(row), fault]] : []
  })
}

function faultOf(row: RecordOf<'allocation'>, isLost: boolean): string | undefined {
  const { locationCode, designation } = valuesOf(row)
  const lacks = locationCode ? !idOf(designation) && 'has no designation' : 'has no location'
  const fault = isLost ? 'belongs to a contract that was deleted' : lacks
  return fault ? `Allocation ${row.id} ${fault}.` : undefined
}

export const stillAllocated = 'This employee was deleted, but is still allocated.'

interface DoubtfulWork {
  name: string
  reason: string
  /** Nobody can bill it. Who has no record any more may have worked all the same. */
  isLost: boolean
}

/** What is to be told about a month that is billed, as a whole or under some contracts. `billed` are those that have their invoice. */
export async function findDoubtfulWork(firm: Firm, month: PayMonth, billed: number[], contractIds?: number[]): Promise<DoubtfulWork[]> {
  const meant = contractIds ? `${allocatedIn(month)} and ${rule`contractId containedIn ${contractIds}`}` : allocatedIn(month)
  const deletedAmong = async (folder: 'contracts' | 'employees', picker: 'contractId' | 'employeeId') => {
    const ids = [...new Set(await firm.findIds('allocation', meant, picker))]
    const present = new Set(ids.length ? await firm.findIds(folder, rule`id containedIn ${ids}`) : [])
    return ids.filter((id) => !present.has(id))
  }
  const contracts = (await deletedAmong('contracts', 'contractId')).filter((id) => !billed.includes(id))
  const people = await deletedAmong('employees', 'employeeId')
  const isDoubtful = rule`(contractId containedIn ${contracts} or employeeId containedIn ${people} or locationCode == null or designation == null)`
  const rows = await firm.find('allocation', `${meant} and ${isDoubtful}`)
  const found = rows.flatMap((row): [string, DoubtfulWork][] => {
    const { contractId, employeeId } = valuesOf(row)
    const employee = firstPicked(employeeId)
    if (!employee || !isEmployedIn({ ...month, timezone: firm.timezone }, employee)) return []
    const fault = faultOf(row, contracts.includes(idOf(contractId) ?? 0))
    const reason = fault ?? stillAllocated
    return [[`${employee.id} ${reason}`, { name: nameOf(employee), reason, isLost: Boolean(fault) }]]
  })
  return [...new Map(found).values()]
}

export function isEmployedIn(
  { month, year, timezone }: PayMonth & Pick<Deployment, 'timezone'>,
  employee: RecordOf<'employees'> | undefined,
): boolean {
  const { dateOfJoining, dateOfLeaving } = valuesOf(employee)
  const [first, last] = [vyxUtility.getFirstDateOfMonth, vyxUtility.getLastDateOfMonth].map((dateOf) => dateOf(month, year, timezone))
  return (!dateOfJoining || new Date(dateOfJoining) <= last) && (!dateOfLeaving || new Date(dateOfLeaving) >= first)
}

/** Guards are paid for duty only. */
async function withoutPosting(firm: Firm, deployment: Deployment, guards: RecordOf<'employees'>[]): Promise<LeftOut['unpaid']> {
  const employed = guards.filter((guard) => isEmployedIn(deployment, guard))
  if (!employed.length) return new Map()
  const people = rule`employeeId containedIn ${employed.map(({ id }) => id)}`
  const present = new Set(await firm.findIds('attendance', `${people} and ${datedIn(deployment)}`, 'employeeId'))
  const lack = (id: number) => (present.has(id) ? 'attendance, but no allocation' : 'no duty')
  return new Map(employed.map((guard) => [guard.id, `${nameOf(guard)} has ${lack(guard.id)} in ${monthTitle(deployment)}.`]))
}
