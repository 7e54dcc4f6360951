import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { recordIn } from 'server/body'
import { pickedId } from 'server/records/values'
import { type PayMonth, payMonth } from './pay-month'

/** The month that somebody asks for, and perhaps people and contracts. Both choose whom to pay, never parts of his pay. */
export interface PayrollQuestion {
  month: PayMonth
  choice: Choice
}

export interface Choice {
  employeeIds?: number[]
  contractIds?: number[]
}

/** Pickers send ids, or a list of them. None chosen means all. */
export function payrollQuestion(input: Record<string, unknown>): PayrollQuestion {
  const values = recordIn(valuesOf(input))
  const idsOf = (value: unknown) => {
    const ids = [value ?? []].flat().map((each) => pickedId(each, false) as number)
    return ids.length ? ids.map((id) => id ?? 0) : undefined
  }
  return {
    month: payMonth(idOf(values.month), idOf(values.year)),
    choice: { employeeIds: idsOf(values.employeeId), contractIds: idsOf(values.contractId) },
  }
}
