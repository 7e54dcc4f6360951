/** The work of a month that a customer pays for: what people did, or what was agreed. */
import type { LineOf, RecordOf } from 'core/brxl/records'
import { type ContractMonth, vyxPayrollEngine } from 'core/utils/vyx-payroll-engine'
import { getObjectValue } from 'core/utils/vyx-payroll-engine/stored-values'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { type AllocationDuty, itemsAt } from 'server/payroll'
import type { Expected } from './question'

export type ContractItem = LineOf<'contracts', 'contractItems'>

/** Work of one kind on one day. */
export interface Work {
  locationCode: string
  designation: { id: number; name?: string | null }
  /** The contract's line that it belongs to. None where nothing was agreed about such work. */
  item?: ContractItem
  qty?: number
  /** Of a whole day. */
  workingHrs: number
  date: Date
  days: number
  overtimeHrs: number
}

/** Leave, rest and holidays are the business's own matter. */
export function workDone(contract: RecordOf<'contracts'>, duties: AllocationDuty[]): Work[] {
  return duties.flatMap(({ sheet, alcRow, days }) => {
    const { locationCode = '' } = sheet
    const designation = valuesOf(alcRow).designation?.[0] ?? { id: Number(sheet.designation) }
    return days
      .filter(({ kind }) => kind === 'work')
      .map(({ dtString, shiftCode, days, overtimeHrs }) => {
        const [item] = itemsAt(contract, locationCode, designation.id, shiftCode)
        const workingHrs = hoursOf(contract, item) || sheet.days[dtString].contractHrs
        return { locationCode, designation, item, qty: item?.qty, workingHrs, date: new Date(dtString), days, overtimeHrs }
      })
  })
}

/** Spread evenly over the days of the contract, because its rates may change within the month. */
export function workExpected(
  contract: RecordOf<'contracts'>,
  month: ContractMonth,
  { items: entered, contractId, useWorkingDays }: Expected,
): Work[] {
  const dates = month.daysList.filter(({ isContractDay }) => isContractDay).map(({ dt }) => dt)
  const contractItems = valuesOf(contract).contractItems ?? []
  const agreed = contractItems.map((item) => ({
    ...item,
    locationCode: item.locationCode?.id,
    designation: item.designation?.map(({ id }) => id),
    workingHrs: undefined,
    expectedAttendanceDays: 0,
    expectedOvertimeHrs: 0,
  }))
  // All begin later than their contract where its start was corrected, or where all rates have risen.
  const firstDay = Math.min(...contractItems.map(beginOf))
  return (entered.length && contract.id === contractId ? entered : agreed).flatMap((expected) => {
    const { locationCode = '', designation: [designation = 0] = [], qty = 0 } = expected
    const items = itemsAt(contract, locationCode, designation, getObjectValue(expected.shiftCode))
    const sameRate = items.filter(({ monthlyRate, dailyRate }) => monthlyRate === expected.monthlyRate && dailyRate === expected.dailyRate)
    // More people may come to the same post later.
    const found = sameRate.find(({ from }) => from === expected.from) ?? sameRate[0] ?? items[0]
    // Two that were agreed alike are two all the same.
    const item = found && { ...found }
    const days = useWorkingDays ? 0 : expected.expectedAttendanceDays
    // Nobody is expected at a new post before it begins, unless somebody has entered how long.
    const begin = !days && item && beginOf(item) > firstDay ? beginOf(item) : 0
    return dates.map((date) => ({
      locationCode,
      designation: item?.designation?.[0] ?? { id: designation },
      item,
      qty,
      workingHrs: expected.workingHrs || hoursOf(contract, item),
      date,
      days: date.getTime() < begin ? 0 : (days || month.contractDays * qty) / dates.length,
      overtimeHrs: (expected.expectedOvertimeHrs ?? 0) / dates.length,
    }))
  })
}

/** A rise names the old rate: people are there already. */
export const beginOf = ({ from, oldRate, dailyOldRate }: ContractItem) => (from && !oldRate && !dailyOldRate ? new Date(from).getTime() : 0)

/** The hours of the shift as the customer has it now. */
function hoursOf(contract: RecordOf<'contracts'>, item?: ContractItem): number {
  const customer = valuesOf(contract).customerId?.[0]
  const shift = item?.shiftCode && vyxPayrollEngine.getShiftItem(customer, item.locationCode?.id ?? '', item.shiftCode.id)
  return shift ? vyxPayrollEngine.getHrsFromTimeSlot(getObjectValue(shift.inTime), getObjectValue(shift.outTime)) : 0
}
