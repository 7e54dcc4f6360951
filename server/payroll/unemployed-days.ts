/**
 * Days on which somebody was on duty, though by his record he is not employed: he came back, or began earlier. Plans begin before
 * people and outlast them, so a planned day alone tells nothing.
 */
import type { RecordOf, ValuesOf } from 'core/brxl/records'
import { formatBusinessDate } from 'core/utils/vyx-template/business-date'
import { vyxUtility } from 'core/utils/vyx-utility'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { DeployedContract, Deployment } from './deployment'
import type { LostDays } from './lost-days'
import { nameOf } from './names'

export interface Presence {
  employee?: RecordOf<'employees'>
  day: Date
}

export function daysUnemployed(contract: DeployedContract, deployment: Deployment): LostDays[] {
  const presences = [...attendedIn(contract), ...plannedDays(contract, deployment, wasThere(deployment))]
  return [...grouped(presences, ({ employee }) => employee?.id).values()].flatMap((own) => {
    const lost = grouped(own, (presence) => whyUnemployed(presence, deployment.timezone))
    lost.delete(undefined)
    return [...lost].map(([why, some]) => ({
      employeeId: some[0].employee!.id,
      contractId: contract.contractRow.id,
      why: () => why!,
      days: some.map(({ day }) => day),
      beforeJoining: isBeforeJoining(some[0]),
    }))
  })
}

const attendedIn = ({ attRows }: DeployedContract): Presence[] =>
  attRows
    .filter((row) => valuesOf(row).attendanceType?.id === 'P' && !isEnteredAhead(row))
    .map((row) => ({ employee: firstPicked(valuesOf(row).employeeId), day: new Date(row.txnDate!) }))

/** With the first record of a month the roster keeps its fifth Sunday as worked, long before anybody can have been there. */
export const isEnteredAhead = ({ txnDate, lastModified }: RecordOf<'attendance'>) =>
  Boolean(txnDate && lastModified) && new Date(lastModified!) < new Date(txnDate!)

/** Days in a plan for people who joined after the month. Only what was billed tells whether they had been there before. */
export function plannedBeforeJoining(contract: DeployedContract, deployment: Deployment): Presence[] {
  const [, last] = endsOf(deployment)
  const isKnown = wasThere(deployment)
  return plannedDays(contract, deployment, (run, row, employee) => isBeforeJoining({ employee, day: last }) && !isKnown(run, row, employee))
}

const endsOf = ({ month, year, timezone }: Deployment) =>
  [vyxUtility.getFirstDateOfMonth, vyxUtility.getLastDateOfMonth].map((dateOf) => dateOf(month, year, timezone))

type IsMeant = (run: Run, row: RecordOf<'allocation'>, employee?: RecordOf<'employees'>) => boolean

/** Whether a plan tells that somebody was there. Who was entered before the month and joined after it has left and come back. */
function wasThere(deployment: Deployment): IsMeant {
  const [first, last] = endsOf(deployment)
  const hasComeBack = (employee?: RecordOf<'employees'>) =>
    Boolean(employee?.creationDate) && new Date(employee!.creationDate!) < first && isBeforeJoining({ employee, day: last })
  return (run, row, employee) => isApart(run, row, employee) || hasComeBack(employee)
}

function plannedDays({ alcRows }: DeployedContract, deployment: Deployment, isMeant: IsMeant): Presence[] {
  const [first, last] = endsOf(deployment)
  return alcRows.flatMap((row) => {
    const employee = firstPicked(valuesOf(row).employeeId)
    const runs = valuesOf(row).allocationPeriod?.filter((run) => run.min && isMeant(run, row, employee)) ?? []
    return runs.flatMap(({ min, max }) => {
      const [from, to] = [Math.max(Date.parse(min!), first.getTime()), Math.min(max ? Date.parse(max) : Infinity, last.getTime())]
      return from <= to ? vyxUtility.getDatesFromDateRange(from, to).map(({ dt }) => ({ employee, day: dt })) : []
    })
  })
}

type Run = NonNullable<ValuesOf<'allocation'>['allocationPeriod']>[number]

/** Who is hired anew has worked by a plan that ended before he joined. Who has come back was planned when he had left already. */
function isApart({ min, max }: Run, { creationDate }: RecordOf<'allocation'>, employee?: RecordOf<'employees'>): boolean {
  const { dateOfJoining, dateOfLeaving } = valuesOf(employee)
  if (!min) return false
  if (dateOfJoining && max && max < dateOfJoining) return true
  return Boolean(dateOfLeaving && creationDate && min > dateOfLeaving && creationDate > dateOfLeaving)
}

export function isBeforeJoining({ employee, day }: Presence): boolean {
  const { dateOfJoining } = valuesOf(employee)
  return Boolean(dateOfJoining) && day < new Date(dateOfJoining!)
}

function whyUnemployed({ employee, day }: Presence, timezone: string): string | undefined {
  const { dateOfJoining, dateOfLeaving } = valuesOf(employee)
  const written = (date: string) => formatBusinessDate(date, 'dd-MM-yyyy', timezone)
  if (isBeforeJoining({ employee, day })) {
    return `${nameOf(employee!)} joined on ${written(dateOfJoining!)}, but is on duty before. Correct "Date of Joining".`
  }
  if (dateOfLeaving && day > new Date(dateOfLeaving)) {
    return `${nameOf(employee!)} left on ${written(dateOfLeaving)}, but is on duty later. Correct "Date of Leaving".`
  }
  return undefined
}
