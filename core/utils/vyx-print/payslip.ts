import { linesOf } from 'core/utils/vyx-utility/record-values'
import type { FieldDef } from 'core/utils/vyx-utility/records'
import type { PrintChoices } from './printed-record'
import { numberOf, type Values } from './values'

/** The payslip of one contract: amounts, customer and site of its line. What the line does not carry is 0. */
export function payslipOfContract(fields: FieldDef[], values: Values, { contractSalaryItemIdx }: PrintChoices): Values {
  const line = linesOf(values.contractSalaryItems)[contractSalaryItemIdx ?? -1]
  if (!line) return values
  const figures = fields.filter(({ type }) => type === 'number').map(({ id = '' }) => [id, numberOf(line[id])])
  const { customerId, contractId, locationCode, designation = values.designation } = line
  return { ...values, ...Object.fromEntries(figures), customerId, contractId, locationCode, designation }
}
