/** What an edit of an invoice with 200 lines costs: every amount, option list and rule of the form is worked out again. */
import { newBusinessArgs } from 'core/brxl/testing/new-business'
import { formOf, picked } from 'core/brxl/testing/open-form'
import { bench, describe } from 'vitest'

interface Line {
  monthlyRate: number
  workingHrs: number
  attendanceDays: number
  overtimeHrs: number
  overtimeRate: number
  [computed: string]: unknown
}

const workingDays = 26
const serviceChargeRate = 5
const gst = 18
const sites = Array.from({ length: 50 }, (_, at) => ({ locationCode: `site ${at}` }))
const guard = picked({ taxable: true, gst: { id: gst }, totalTaxes: 0, sacCode: '998525' })

const linesOf = (count: number): Line[] =>
  Array.from({ length: count }, (_, at) => ({
    designation: guard,
    locationCode: { id: `site ${at % 50}` },
    monthlyRate: 13000 + at,
    workingHrs: 8,
    attendanceDays: at % 27,
    overtimeHrs: at % 9,
    overtimeRate: 60,
  }))

const invoice = (invoiceItems: Line[]) => ({
  month: { id: '07' },
  year: { id: '2017' },
  workingDays,
  serviceChargeRate,
  customerId: picked({ locationItems: sites }),
  cBillingState: { id: 'Goa' },
  invoiceItems,
})

/** The amounts of the lines and their sum. */
function byHand(lines: Line[]): number {
  let total = 0
  for (const line of lines) {
    const dailyRate = line.monthlyRate / workingDays
    const attendanceAmount = line.attendanceDays * dailyRate
    const overtimeAmount = line.overtimeHrs * line.overtimeRate
    const amount = attendanceAmount + overtimeAmount
    const serviceCharge = (amount * serviceChargeRate) / 100
    const gstAmt = ((amount + serviceCharge) * gst) / 100
    const totalPayable = amount + serviceCharge + gstAmt
    const totalDays = line.attendanceDays + line.overtimeHrs / line.workingHrs
    Object.assign(line, { dailyRate, totalDays, attendanceAmount, overtimeAmount, amount, serviceCharge, gst, gstAmt, totalPayable })
    total += totalPayable
  }
  return total
}

describe('one edit of an invoice with 200 lines', () => {
  const args = newBusinessArgs()
  const form = formOf('invoices', args)
  const values = invoice(linesOf(200))
  const lines = linesOf(200)
  bench('with a line open', () => form.compute(values, { editIdx: 7 }))
  bench('with no line open', () => form.compute(values))
  bench('the amounts by hand', () => void byHand(lines))
})
