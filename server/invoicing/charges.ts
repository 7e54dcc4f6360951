/** What the work of a month costs, line by line. The folder computes amounts and taxes from it. */
import type { FieldsOf, RecordOf } from 'core/brxl/records'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { roundMoney, sumOf } from 'server/payroll'
import type { ContractItem, Work } from './work'

type InvoiceLine = NonNullable<FieldsOf<'invoices'>['invoiceItems']>[number]

type Rates = Pick<InvoiceLine, 'monthlyRate' | 'overtimeAmt' | 'dailyRate' | 'overtimeRate'>

type Charge = Rates & Pick<InvoiceLine, 'description'>

export interface Terms {
  contract: RecordOf<'contracts'>
  /** Bills only what new rates are above the old ones, but for contract items that were billed at the new rates already. */
  isArrear: boolean
  billedAnew: Set<unknown>
}

/** One line for each site, designation, hours and rate. */
export function linesOf(works: Work[], terms: Terms): InvoiceLine[] {
  const charged = works.flatMap((work) => chargesOf(work, terms).map((charge) => ({ work, charge })))
  const lines = grouped(charged, ({ work: { locationCode, designation, workingHrs }, charge }) =>
    JSON.stringify([locationCode, designation.id, workingHrs, charge]),
  )
  return [...lines.values()].map((entries) => {
    const [{ work, charge }] = entries
    const items = new Map(entries.map(({ work: { item, qty } }) => [item, qty]))
    return {
      ...charge,
      locationCode: work.locationCode,
      designation: work.designation.id,
      workingHrs: work.workingHrs,
      qty: sumOf([...items.values()], (qty) => qty ?? 0),
      uom: work.item?.uom?.id,
      attendanceDays: roundMoney(sumOf(entries, ({ work: { days } }) => days)),
      overtimeHrs: roundMoney(sumOf(entries, ({ work: { overtimeHrs } }) => overtimeHrs)),
    }
  })
}

/** What a rise adds to the old rate, in a line of its own for the same days. */
export const escalation = 'Escalation'

/** The old rates hold until the day from which the new ones apply. */
export const hasNewRates = ({ item, date }: Work) => !item?.from || date >= new Date(item.from)

function chargesOf(work: Work, { contract, isArrear, billedAnew }: Terms): Charge[] {
  const { item, workingHrs } = work
  if (!item || !hasRate(item, contract)) return []
  const { monthlyRateSwitch, showEscalation } = valuesOf(contract)
  const { now, before } = monthlyRateSwitch === false ? dailyRates(item, workingHrs) : monthlyRates(item)
  const isNew = hasNewRates(work)
  const rise = before && isNew ? riseOf(now, before) : undefined
  if (isArrear) return rise && !billedAnew.has(markOf(item)) ? [rise] : []
  if (before && !isNew) return [before]
  return before && rise && showEscalation ? [before, { description: escalation, ...rise }] : [now]
}

/** Tells contract items with their present rates apart, for whoever asks later what was billed. The rates stand last. */
export const markOf = ({ locationCode, designation, shiftCode, monthlyRate, dailyRate }: ContractItem) =>
  JSON.stringify([locationCode?.id, designation?.[0]?.id, shiftCode?.id, monthlyRate, dailyRate])

export const hasRate = ({ monthlyRate, dailyRate }: ContractItem, contract: RecordOf<'contracts'>) =>
  Boolean(valuesOf(contract).monthlyRateSwitch === false ? dailyRate : monthlyRate)

function monthlyRates({ monthlyRate = 0, overtimeRate, oldRate = 0, overtimeOldRate }: ContractItem) {
  const rates = (monthlyRate: number, overtimeAmt?: number): Rates => ({ monthlyRate, overtimeAmt: overtimeAmt || monthlyRate })
  return { now: rates(monthlyRate, overtimeRate), before: oldRate > 0 ? rates(oldRate, overtimeOldRate) : undefined }
}

function dailyRates({ dailyRate = 0, dailyOvertimeRate, dailyOldRate = 0, dOvertimeOldRate }: ContractItem, hours: number) {
  const rates = (dailyRate: number, overtimeRate?: number): Rates => ({
    dailyRate,
    overtimeRate: overtimeRate || (hours ? dailyRate / hours : 0),
  })
  return { now: rates(dailyRate, dailyOvertimeRate), before: dailyOldRate > 0 ? rates(dailyOldRate, dOvertimeOldRate) : undefined }
}

/** None where the rate fell. */
function riseOf(now: Rates, before: Rates): Rates | undefined {
  const rise: Rates = Object.fromEntries(
    (Object.keys(now) as (keyof Rates)[]).map((rate) => [rate, Math.max((now[rate] ?? 0) - (before[rate] ?? 0), 0)]),
  )
  return rise.monthlyRate || rise.dailyRate ? rise : undefined
}
