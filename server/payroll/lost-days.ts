/** Days on which people are allocated under a contract that does not run. Nobody is paid or billed for them, so runs name them. */
import { type AttendanceDay, type AttendanceSheet, vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { formatBusinessDate } from 'core/utils/vyx-template/business-date'
import { vyxUtility } from 'core/utils/vyx-utility'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import type { DeployedContract, Deployment } from './deployment'
import { type Duty, isAllocated, isAtSameTime } from './duty'

export interface LostDays {
  employeeId: number
  contractId: number
  /** The mistake in two halves, between which stands who it is about: "Contract 12 ended on 30-06-2026" and "still allocated". */
  reason: [string, string]
  days: Date[]
}

/** `duties` are those of the same people: what counts under another contract at the same time is not lost. */
export function lostDaysOf(deployment: Deployment, duties: Duty[]): LostDays[] {
  const counted = new Map<unknown, Duty>(duties.map((duty) => [duty.employee.id, duty]))
  return deployment.contracts.flatMap((contract) => {
    const reasonFor = reasonsOf(contract, deployment)
    if (!reasonFor) return []
    return sheetsOfMonth(contract, deployment).flatMap(({ employeeId, days }) => {
      const { allocations = [] } = counted.get(employeeId) ?? {}
      const isCounted = (day: AttendanceDay) => allocations.some(({ sheet }) => isAtSameTime(sheet.days[day.dtString], day))
      const lost = Object.values(days).filter((day) => isAllocated(day) && reasonFor(day) && !isCounted(day))
      return [...grouped(lost, reasonFor)].map(([reason, own]) => ({
        employeeId: Number(employeeId),
        contractId: contract.contractRow.id,
        reason: reason!,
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
  const reasons: Record<'none' | 'before' | 'after', LostDays['reason']> = {
    none: [`${name} has no "Contract Period"`, 'allocated'],
    before: [`${name} begins on ${written(contractPeriod?.min)}`, 'allocated before'],
    after: [`${name} ended on ${written(contractPeriod?.max)}`, 'still allocated'],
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

/** "Contract 12 ended on 30-06-2026, and he is still allocated." */
export const whyLost = ({ reason: [why, allocated] }: LostDays, who: string) => `${why}, and ${who} ${allocated}.`

/** "16-08-2026 to 31-08-2026" */
export function writtenDays(days: Date[], timezone: string): string {
  const written = (date: unknown) => formatBusinessDate(date as Date, 'dd-MM-yyyy', timezone)
  const dates = [...new Set(days.map((day) => day.toISOString()))].map((dt) => ({ dt }))
  const runs = vyxPayrollEngine
    .datesToAllocationPeriod(dates)
    .map(({ min, max }) => [...new Set([written(min), written(max)])].join(' to '))
  return runs.join(', ')
}
