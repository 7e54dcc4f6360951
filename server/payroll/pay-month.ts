import type { Options } from 'core/brxl/records'
import { vyxUtility } from 'core/utils/vyx-utility'
import { Refusal } from 'server/refusal'

/** The ids of the options, as records hold them. */
export interface PayMonth {
  month: Options['month']
  year: string
}

/** Reads what was posted. */
export function payMonth(month: unknown, year: unknown): PayMonth {
  const [number, inYear] = [Number(month), Number(year)]
  const isMonth = Number.isInteger(number) && number >= 1 && number <= 12 && Number.isInteger(inYear) && inYear >= 1900 && inYear < 10_000
  if (!isMonth) throw new Refusal(422, 'Choose a month and a year.')
  return monthOfNumber(inYear * 12 + number - 1)
}

/** "August 2026" */
export const monthTitle = ({ month, year }: PayMonth) => `${vyxUtility.getMonthName(Number(month))} ${year}`

/** Months counted through, to compare them and to count between them. */
export const monthNumber = ({ month, year }: { month: string; year: string }) => Number(year) * 12 + Number(month) - 1

/** The same of the month that a record names. One without any lies before all others. */
export const monthIn = ({ month, year }: { month?: { id: string }; year?: { id: string } }) =>
  monthNumber({ month: month?.id ?? '01', year: year?.id ?? '0' })

/** The earlier month that arrears, or a payslip of them, make good. */
export function earnedMonth({ arrearMonth, arrearYear }: { arrearMonth?: { id: PayMonth['month'] }; arrearYear?: { id: string } }) {
  return arrearMonth && arrearYear ? { month: arrearMonth.id, year: arrearYear.id } : undefined
}

export function monthOfNumber(number: number): PayMonth {
  return { month: String((number % 12) + 1).padStart(2, '0') as Options['month'], year: String(Math.floor(number / 12)) }
}

/** Its first day and that of the next month, as rules write them. */
export function daysOf(month: PayMonth) {
  const next = monthOfNumber(monthNumber(month) + 1)
  return {
    firstDay: `${month.year}-${month.month}-01`,
    nextMonth: `${next.year}-${next.month}-01`,
  }
}
