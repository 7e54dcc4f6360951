import { type Firm, rule } from 'server/txns/firm'
import { allocatedIn, readDeployment } from './deployment'
import { type AllocationDuty, dutiesOf } from './duty'
import { type LostDays, lostDaysOf } from './lost-days'
import type { PayMonth } from './pay-month'
import { type Presence, plannedBeforeJoining } from './unemployed-days'

/** Who was allocated under a contract in a month. */
export const peopleUnder = (firm: Firm, month: PayMonth, contractId: number): Promise<number[]> =>
  firm.findIds('allocation', `${allocatedIn(month)} and ${rule`contractId containedIn ${[contractId]}`}`, 'employeeId')

/** The contracts under which anybody was allocated, whether they run or not. */
export async function contractsWithPeople(firm: Firm, month: PayMonth): Promise<number[]> {
  const ids = await firm.findIds('allocation', allocatedIn(month), 'contractId')
  return ids.length ? firm.findIds('contracts', rule`id containedIn ${ids}`) : []
}

export interface ContractDuties {
  duties: AllocationDuty[]
  lost: LostDays[]
  /** Those who joined later may have been there before. */
  beforeJoining: Presence[]
}

/** What some of them did there. Their days are counted by person, so what they did elsewhere is read as well. */
export async function dutiesUnder(firm: Firm, month: PayMonth, contractId: number, employeeIds: number[]): Promise<ContractDuties> {
  const deployment = await readDeployment(firm, { ...month, employeeIds })
  const people = dutiesOf(deployment)
  const own = deployment.contracts.filter(({ contractRow }) => contractRow.id === contractId)
  return {
    duties: people.flatMap(({ allocations }) => allocations).filter(({ contract }) => contract?.contractRow.id === contractId),
    lost: lostDaysOf(deployment, people).filter((days) => days.contractId === contractId),
    beforeJoining: own.flatMap((contract) => plannedBeforeJoining(contract, deployment)),
  }
}
