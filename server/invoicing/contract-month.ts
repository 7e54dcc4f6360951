import type { RecordOf } from 'core/brxl/records'
import { type ContractMonth, vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { monthTitle, peopleUnder } from 'server/payroll'
import type { StoredRecord } from 'server/records/stored-record'
import { Refusal } from 'server/refusal'
import { type Firm, rule } from 'server/txns/firm'
import type { InvoiceQuestion } from './question'

/** Everything that the records say about a contract in the month that is billed. */
export interface BilledMonth {
  contract: RecordOf<'contracts'>
  customer: RecordOf<'partners'>
  businessRow: StoredRecord
  timezone: string
  /** None where the contract does not run in the month. */
  month?: ContractMonth
  /** Whose work is billed. Nobody's where it was agreed what to bill. */
  employeeIds: number[]
  /** By which the month was billed already. */
  invoices: RecordOf<'invoices'>[]
  /** By which a rise was billed afterwards. */
  arrears: RecordOf<'invoices'>[]
}

export async function readMonth(firm: Firm, { workMonth, expected }: InvoiceQuestion, id: number): Promise<BilledMonth> {
  const [contract] = await firm.find('contracts', rule`id == ${id}`)
  if (!contract) throw new Refusal(422, 'This contract was deleted.')
  const { customerId: [customer] = [], contractPeriod } = valuesOf(contract)
  if (!customer) throw new Refusal(422, `Contract ${id} has no customer.`)
  if (!contractPeriod) throw new Refusal(422, `Contract ${id} has no "Contract Period".`)
  const [month] = vyxPayrollEngine.getMonthsListFromContractPeriod({ contractRow: contract, timezone: firm.timezone, ...workMonth })
  if (month && month.invoiceDays <= 0) throw new Refusal(422, `Contract ${id} has no working days in ${monthTitle(workMonth)}.`)

  const inMonth = rule`contractId containedIn ${[id]} and month == ${workMonth.month} and year == ${workMonth.year}`
  const forMonth = rule`contractId containedIn ${[id]} and arrearMonth == ${workMonth.month} and arrearYear == ${workMonth.year}`
  return {
    contract,
    customer,
    businessRow: firm.businessRow,
    timezone: firm.timezone,
    month,
    employeeIds: !expected ? await peopleUnder(firm, workMonth, id) : [],
    invoices: (await firm.find('invoices', inMonth)).filter((invoice) => !billsArrears(invoice)),
    arrears: (await firm.find('invoices', forMonth)).filter(billsArrears),
  }
}

const billsArrears = ({ attributes: { customFields } }: RecordOf<'invoices'>) =>
  customFields.invoiceCategory?.id === 'arrears' || customFields.generateArrear === true
