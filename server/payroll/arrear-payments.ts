/** What payslips have paid of each arrear. */
import type { RecordOf } from 'core/brxl/records'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { slipsOf } from './history'
import { earnedMonth, monthIn } from './pay-month'
import { arrearKey, keyOf } from './payslip-parts'
import { wageLines } from './wage-lines'

interface Payment {
  /** Of the arrear. */
  id: number
  at: number
  amounts: ReturnType<typeof wageLines>[number]
  slip: RecordOf<'payslips'>
}

/** An arrear payslip has a line for each arrear. */
export function paymentsOf(arrears: RecordOf<'arrears'>[], history: RecordOf<'payslips'>[]): Payment[] {
  return slipsOf(history).flatMap(({ slip, values, at }) => {
    if (values.payslipType?.id !== 'arrear') return []
    const ids = paidBy(slip, at, arrears)
    return ids.length ? wageLines(values).map((line, index) => ({ id: ids[Math.min(index, ids.length - 1)], at, amounts: line, slip })) : []
  })
}

/** Whoever has deleted arrears and entered them again has been paid a part of them. */
function paidBy(slip: RecordOf<'payslips'>, at: number, arrears: RecordOf<'arrears'>[]): number[] {
  const ofMonth = arrears.filter((arrear) => arrearKey(earnedMonth(valuesOf(arrear))) === keyOf(slip))
  const noted = slip.attributes.arrears as number[] | undefined
  if (!noted) return paidFormerly(ofMonth, at)
  const again = ofMonth.filter((arrear) => arrear.creationDate! > slip.creationDate! && monthIn(valuesOf(arrear)) <= at)
  return noted.map((id) => {
    if (arrears.some((arrear) => arrear.id === id)) return id
    return (again.length > 1 ? again.shift() : again[0])?.id ?? deletedId(slip)
  })
}

/** All deleted arrears of a month are followed as one. */
function deletedId(slip: RecordOf<'payslips'>): number {
  const { arrearMonth, arrearYear } = valuesOf(slip)
  return -monthIn({ month: arrearMonth, year: arrearYear })
}

/**
 * Payslips of former versions don't name the arrears. First come those of which an instalment fell into the month: the others have been
 * changed since.
 */
function paidFormerly(ofMonth: RecordOf<'arrears'>[], at: number): number[] {
  const isDue = (arrear: RecordOf<'arrears'>) => {
    const begins = monthIn(valuesOf(arrear))
    return begins <= at && at < begins + (valuesOf(arrear).noOfInstallments ?? 0)
  }
  return ofMonth.toSorted((one, other) => Number(isDue(other)) - Number(isDue(one))).map(({ id }) => id)
}

/**
 * Of which he has got something the month before, and that are entered for nobody any more, or for somebody else. Of older ones most were
 * paid to the end and then deleted to tidy up.
 */
export function deletedArrears(arrears: RecordOf<'arrears'>[], payments: Payment[], now: number): RecordOf<'arrears'>[] {
  const lost = payments.filter(({ id }) => !arrears.some((arrear) => arrear.id === id)).sort((a, b) => a.at - b.at)
  const recent = [...grouped(lost, ({ id }) => id)].filter(([, own]) => own.some(({ at }) => at === now - 1))
  return recent.map(([id, [{ slip }]]) => {
    const { arrearMonth, arrearYear, month, year } = valuesOf(slip)
    return { ...slip, id, attributes: { customFields: { arrearMonth, arrearYear, month, year } } }
  })
}
