import { type Firm, rule } from 'server/txns/firm'
import { allocatedIn, readDeployment } from './deployment'
import { type AllocationDuty, dutiesOf } from './duty'
import type { PayMonth } from './pay-month'

/** Who was allocated under a contract in a month. */
export const peopleUnder = (firm: Firm, month: PayMonth, contractId: number): Promise<number[]> =>
  firm.findIds('allocation', `${allocatedIn(month)} and ${rule`contractId containedIn ${[contractId]}`}`, 'employeeId')

/** What some of them did there. Their days are counted by person, so what they did elsewhere is read as well. */
export async function dutiesUnder(firm: Firm, month: PayMonth, contractId: number, employeeIds: number[]): Promise<AllocationDuty[]> {
  const duties = dutiesOf(await readDeployment(firm, { ...month, employeeIds }))
  return duties.flatMap(({ allocations }) => allocations).filter(({ contract }) => contract?.contractRow.id === contractId)
}
