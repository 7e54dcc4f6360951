/** Days on which a contract does not run, or on which somebody is not employed. Nobody is paid or billed for them, so runs name them. */
import { type AttendanceDay, type AttendanceSheet, vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { formatBusinessDate } from 'core/utils/vyx-template/business-date'
import { vyxUtility } from 'core/utils/vyx-utility'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import type { DeployedContract, Deployment } from './deployment'
import { type Duty, isAllocated, isAtSameTime } from './duty'
import { daysUnemployed } from './unemployed-days'

export interface LostDays {
  employeeId: number
  contractId: number
  /** The mistake as a sentence. It takes who it is about: "he is", or "3 people are". */
  why(who: string): string
  days: Date[]
  /** He was on duty before he joined, as by his record does who has left and come back. */
  beforeJoining?: boolean
}

/** `duties` are those of the same people: what counts under another contract at the same time is not lost. */
export const lostDaysOf = (deployment: Deployment, duties: Duty[]): LostDays[] => [
  ...daysWithoutContract(deployment, duties),
  ...deployment.contracts.flatMap((contract) => daysUnemployed(contract, deployment)),
]

function daysWithoutContract(deployment: Deployment, duties: Duty[]): LostDays[] {
  const counted = new Map<unknown, Duty>(duties.map((duty) => [duty.employee.id, duty]))
  return deployment.contracts.flatMap((contract) => {
    const whyOn = reasonsOf(contract, deployment)
    if (!whyOn) return []
    return sheetsOfMonth(contract, deployment).flatMap(({ employeeId, days }) => {
      const { allocations = [] } = counted.get(employeeId) ?? {}
      const isCounted = (day: AttendanceDay) => allocations.some(({ sheet }) => isAtSameTime(sheet.days[day.dtString], day))
      const lost = Object.values(days).filter((day) => isAllocated(day) && whyOn(day) && !isCounted(day))
      return [...grouped(lost, whyOn)].map(([why, own]) => ({
        employeeId: Number(employeeId),
        contractId: contract.contractRow.id,
        why: why!,
        days: own.map(({ dt }) => dt),
      }))
    })
  })
}

/** Why the contract does not run on a day. Nothing where it runs the whole month. */
function reasonsOf({ contractRow }: DeployedContract, { timezone, ...month }: Deployment) {
  const { contractPeriod } = valuesOf(contractRow)
  const name = `Contract ${contractRow.id}`
  const written = (date: string | null | undefined) => formatBusinessDate(date, 'dd-MM-yyyy', timezone)
  const reasons: Record<'none' | 'before' | 'after', LostDays['why']> = {
    none: (who) => `${name} has no "Contract Period", and ${who} allocated.`,
    before: (who) => `${name} begins on ${written(contractPeriod?.min)}, and ${who} allocated before.`,
    after: (who) => `${name} ended on ${written(contractPeriod?.max)}, and ${who} still allocated.`,
  }
  if (!contractPeriod) return () => reasons.none
  const [{ daysList = [] } = {}] = vyxPayrollEngine.getMonthsListFromContractPeriod({ contractRow, timezone, ...month })
  if (daysList.length && daysList.every(({ isContractDay }) => isContractDay)) return undefined
  const running = new Set(daysList.filter(({ isContractDay }) => isContractDay).map(({ dtString }) => dtString))
  return ({ dt, dtString }: AttendanceDay) => {
    if (running.has(dtString)) return undefined
    return contractPeriod.min && dt < new Date(contractPeriod.min) ? reasons.before : reasons.after
  }
}

/** As if the contract ran the whole month. */
function sheetsOfMonth(contract: DeployedContract, deployment: Deployment): AttendanceSheet[] {
  const { month, year, timezone } = deployment
  const contractPeriod = {
    min: vyxUtility.getFirstDateOfMonth(month, year, timezone).toISOString(),
    max: vyxUtility.getLastDateOfMonth(month, year, timezone).toISOString(),
  }
  const contractRow = { ...contract.contractRow, attributes: { customFields: { ...valuesOf(contract.contractRow), contractPeriod } } }
  return vyxPayrollEngine.getAttendanceSheet({ ...deployment, ...contract, contractRow })
}

/** "16-08-2026 to 31-08-2026" */
export function writtenDays(days: Date[], timezone: string): string {
  const written = (date: unknown) => formatBusinessDate(date as Date, 'dd-MM-yyyy', timezone)
  const dates = [...new Set(days.map((day) => day.toISOString()))].map((dt) => ({ dt }))
  const runs = vyxPayrollEngine
    .datesToAllocationPeriod(dates)
    .map(({ min, max }) => [...new Set([written(min), written(max)])].join(' to '))
  return runs.join(', ')
}
