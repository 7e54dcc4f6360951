import { customer, select } from 'core/utils/vyx-payroll-engine/testing'
import { Expression } from 'expressions/run/expression'
import { expect, it } from 'vitest'
import { extensions } from './extensions'

it('finds the shift and working hours of a contract item', () => {
  const item = { locationCode: select('gate'), shiftCode: select('N') }
  const record = { customerId: [customer], item, other: { locationCode: select('yard'), shiftCode: select('N') } }
  const shift = (name: string) => `payrollUtils.getShiftItem(customerId[0], ${name}.locationCode.id, ${name}.shiftCode.id)`
  const evaluate = (text: string, scope: Record<string, unknown>) => new Expression(text).compile()(scope, extensions)

  const found = evaluate(shift('item'), record)
  expect(evaluate('payrollUtils.getHrsFromTimeSlot(shift.inTime, shift.outTime)', { shift: found })).toBe(12)
  expect(evaluate(shift('other'), record)).toBeNull()
  expect(evaluate('payrollUtils.getHrsFromTimeSlot(shift.inTime, shift.outTime)', { shift: null })).toBe(0)
})
