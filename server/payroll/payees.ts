/** Who is paid for a month, and what the records say about his pay. */
import type { RecordOf } from 'core/brxl/records'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { type Firm, rule } from 'server/txns/firm'
import { arrearsWith, type DueArrears, monthsFollowed } from './arrears'
import { allocatedIn, readDeployment, readStaff } from './deployment'
import { type Duty, dutiesOf } from './duty'
import { monthsOfBonus } from './history'
import { employeeOf, findLeftOut, isEmployedIn, type LeftOut } from './left-out'
import { sumOf } from './money'
import { nameOf } from './names'
import { daysOf, earnedMonth, monthNumber, monthOfNumber, type PayMonth } from './pay-month'
import { arrearKey, type Payee, totalOf } from './payslip-parts'
import type { Choice } from './question'
import { latestStructure } from './salary'

/** Everybody with duty in the month, staff, whom something else is due, and who has a payslip already. */
export async function findPayees(firm: Firm, month: PayMonth, { employeeIds, contractIds }: Choice): Promise<number[]> {
  const inMonth = rule`month == ${month.month} and year == ${month.year}`
  const under = contractIds ? rule` and some(contractSalaryItems, [item], item.contractId containedIn ${contractIds})` : ''
  const found = contractIds
    ? [await firm.findIds('allocation', `${allocatedIn(month)} and ${rule`contractId containedIn ${contractIds}`}`, 'employeeId')]
    : [
        await firm.findIds('allocation', allocatedIn(month), 'employeeId'),
        await firm.findIds('employees', `employeeType == "regular" and ${employedIn(month)}`),
        await findSalaried(firm, month),
        await firm.findIds('reimbursements', inMonth, 'employeeId'),
      ]
  found.push(await firm.findIds('payslips', inMonth + under, 'employeeId'), await findLeavers(firm, month, under))
  const known = new Set(found.flat())
  const underContract = contractIds ? rule` and contractId containedIn ${contractIds}` : ''
  const withArrears = await firm.findIds('arrears', followedIn(month) + underContract, 'employeeId')
  const chosen = employeeIds && new Set(employeeIds)
  const isChosen = (id: number) => !chosen || chosen.has(id)
  const others = withArrears.filter((id) => !known.has(id) && isChosen(id))
  for (const [id, { due, doubts }] of await followArrears(firm, month, others)) if (due.length || doubts.length) known.add(id)
  return [...known].filter(isChosen).sort((a, b) => a - b)
}

/** Who was paid in earlier months whose bonus is due now, and is on duty nowhere any more. */
async function findLeavers(firm: Firm, month: PayMonth, under: string): Promise<number[]> {
  const now = monthNumber(month) + 1
  const first = now - monthsOfBonus(month) + 1
  if (first >= now) return []
  const paid = await firm.findIds('payslips', `${monthOfRecord} >= ${first} and ${monthOfRecord} < ${now}${under}`, 'employeeId')
  const onDuty = new Set(await firm.findIds('allocation', allocatedIn(month), 'employeeId'))
  return paid.filter((id) => !onDuty.has(id))
}

/** Who has a salary of his own and is no guard. Most belong to the office, and are daily wagers only because everybody begins as one. */
async function findSalaried(firm: Firm, month: PayMonth): Promise<number[]> {
  const guards = new Set(await firm.findIds('employees', 'groups contains "guards"'))
  const people = await firm.findIds('employees', `employeeType != "regular" and ${employedIn(month)}`)
  const others = people.filter((id) => !guards.has(id))
  if (!others.length) return []
  return firm.findIds(
    'salarystructure',
    `${rule`employeeId containedIn ${others}`} and ${monthOfRecord} <= ${monthNumber(month) + 1}`,
    'employeeId',
  )
}

function employedIn(month: PayMonth): string {
  const { firstDay, nextMonth } = daysOf(month)
  return rule`(dateOfJoining == null or dateOfJoining < date(${nextMonth})) and (dateOfLeaving == null or dateOfLeaving >= date(${firstDay}))`
}

/** Counts the months of records like `monthNumber`, from 1 on. */
const monthOfRecord = 'number(year.id) * 12 + number(month.id)'

/** Arrears that have begun and may still have to be paid, or to be told of. */
function followedIn(month: PayMonth): string {
  const now = monthNumber(month) + 1
  const first = now - monthsFollowed
  return `${monthOfRecord} <= ${now} and (${monthOfRecord} >= ${first} or ${monthOfRecord} + noOfInstallments > ${first})`
}

interface FollowedArrears extends ReturnType<typeof arrearsWith> {
  /** What was entered to make good this month in others. */
  madeGood: number
}

async function followArrears(firm: Firm, month: PayMonth, people: number[]): Promise<Map<number, FollowedArrears>> {
  if (!people.length) return new Map()
  const entered = byEmployee(await firm.find('arrears', rule`employeeId containedIn ${people}`))
  const paid = byEmployee(await firm.findPicking('payslips', 'employeeId', people, 'payslipType == "arrear"'))
  const isForMonth = (arrear: RecordOf<'arrears'>) => arrearKey(earnedMonth(valuesOf(arrear))) === arrearKey(month)
  return new Map(
    people.map((id) => {
      const arrears = entered.get(id) ?? []
      const madeGood = sumOf(arrears.filter(isForMonth), (arrear) => totalOf(valuesOf(arrear)))
      return [id, { ...arrearsWith(month, arrears, paid.get(id) ?? []), madeGood }]
    }),
  )
}

export interface PayeeGroup extends LeftOut {
  duties: Duty[]
  payees: Map<number, Payee>
  /** The names of those who are allocated, but have no record any more. */
  deleted: Map<number, string>
}

/** Reads some people at once: one query a folder. */
export async function readPayees(firm: Firm, month: PayMonth, ids: number[]): Promise<PayeeGroup> {
  const people = rule`employeeId containedIn ${ids}`
  const inMonth = `${people} and ${rule`month == ${month.month} and year == ${month.year}`}`
  const employees = new Map((await firm.find('employees', rule`id containedIn ${ids}`)).map((employee) => [employee.id, employee]))
  const deployment = await readDeployment(firm, { ...month, employeeIds: ids })
  const allocated = dutiesOf(deployment)
  const allocations = [...deployment.contracts.flatMap(({ alcRows }) => alcRows), ...deployment.lostRows]
  const posted = new Set(allocations.map(employeeOf))
  const free = [...employees.values()].filter(({ id }) => !posted.has(id))
  const [regular, others] = [true, false].map((isMeant) =>
    free.filter((employee) => (valuesOf(employee).employeeType?.id === 'regular') === isMeant),
  )
  const [guards, staff] = [true, false].map((isMeant) => regular.filter((employee) => isGuard(employee) === isMeant))
  const duties = new Map(
    [...allocated, ...dutiesOf({ ...deployment, contracts: [] }, await readStaff(firm, month, staff))].map((duty) => [
      duty.employee.id,
      duty,
    ]),
  )

  const structures = byEmployee(await firm.find('salarystructure', people))
  const salaried = others.filter(
    (employee) => !isGuard(employee) && isEmployedIn(deployment, employee) && latestStructure(structures.get(employee.id) ?? [], month),
  )
  const loans = byEmployee(await firm.find('advance', people))
  const arrears = await followArrears(firm, month, ids)
  const due = new Map([...arrears].flatMap(([id, followed]) => (followed.due.length ? [[id, followed.due]] : [])))
  await addContracts(firm, [...due.values()].flat())
  const deductions = byEmployee(await firm.find('deductions', inMonth))
  const reimbursements = byEmployee(await firm.find('reimbursements', inMonth))
  const history = byEmployee(await readHistory(firm, month, ids, loans, due))
  const leftOut = await findLeftOut(firm, deployment, { employees, duties: allocated, guards, salaried })
  for (const [id, { doubts }] of arrears) leftOut.toCheck.set(id, [...(leftOut.toCheck.get(id) ?? []), ...doubts])

  return {
    duties: [...duties.values()],
    payees: new Map(
      [...employees].map(([id, employee]) => [
        id,
        {
          employee,
          isLeaving: !isEmployedIn({ ...monthOfNumber(monthNumber(month) + 1), timezone: firm.timezone }, employee),
          duty: duties.get(id),
          structures: structures.get(id) ?? [],
          loans: loans.get(id) ?? [],
          arrears: due.get(id) ?? [],
          madeGood: arrears.get(id)?.madeGood ?? 0,
          deductions: deductions.get(id) ?? [],
          reimbursements: reimbursements.get(id) ?? [],
          history: history.get(id) ?? [],
        },
      ]),
    ),
    ...leftOut,
    deleted: new Map(
      allocations
        .flatMap((row) => firstPicked(valuesOf(row).employeeId) ?? [])
        .filter((employee) => !employees.has(employee.id) && isEmployedIn(deployment, employee))
        .map((employee) => [employee.id, nameOf(employee)]),
    ),
  }
}

const isGuard = (employee: RecordOf<'employees'>) => valuesOf(employee).groups?.includes('guards') ?? false

async function addContracts(firm: Firm, due: DueArrears[]): Promise<void> {
  const parts = due.flatMap((each) => each.parts)
  const contractOf = ({ arrear }: DueArrears['parts'][number]) => firstPicked(valuesOf(arrear).contractId)
  const ids = parts.flatMap((part) => contractOf(part)?.id ?? [])
  const contracts = ids.length ? await firm.find('contracts', rule`id containedIn ${ids}`) : []
  for (const part of parts) part.contract = contracts.find(({ id }) => id === contractOf(part)?.id) ?? contractOf(part)
}

type ByEmployee<Row> = Map<number, Row[]>

/** Payslips of those who repay a loan, get arrears or a bonus for several months. What was repaid after the month counts as well. */
async function readHistory(
  firm: Firm,
  month: PayMonth,
  ids: number[],
  loans: ByEmployee<RecordOf<'advance'>>,
  arrears: ByEmployee<DueArrears>,
): Promise<RecordOf<'payslips'>[]> {
  const people = monthsOfBonus(month) ? ids : [...new Set([...loans.keys(), ...arrears.keys()])]
  if (!people.length) return []
  const begun = [...loans.values()].flat().map((loan) => Number(valuesOf(loan).year?.id))
  const madeGood = [...arrears.values()].flat().map((due) => Number(due.month.year))
  const first = Math.min(Number(month.year) - 1, ...[...begun, ...madeGood].filter(Boolean))
  const last = Number(month.year) + 1
  const years = Array.from({ length: last - first + 1 }, (_, index) => String(first + index))
  return firm.findPicking('payslips', 'employeeId', people, rule`employeeId containedIn ${people} and year containedIn ${years}`)
}

function byEmployee<Row extends { attributes: { customFields: { employeeId?: RecordOf<'employees'>[] } } }>(rows: Row[]): ByEmployee<Row> {
  return grouped(rows, (row) => idOf(valuesOf(row).employeeId) as number)
}
