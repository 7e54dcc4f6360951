import { expect, it } from 'vitest'
import { cellText, findChoice, readCell, refuseError } from './cells'

it.each([
  ['08', '08'],
  ['8', '08'],
  ['aug', '08'],
  ['August', '08'],
  ['Augu', undefined],
])('a month is understood as %s', (text, id) => {
  const choices = [
    { id: '04', label: 'Apr' },
    { id: '08', label: 'Aug' },
  ]
  expect(findChoice(choices, text)).toBe(id)
})

it('a time alone has no day', () => {
  expect(cellText(new Date('1899-12-30T21:59:59.999Z'))).toBe('22:00')
  expect(['2026-08-05', '0206-04-01'].map((day) => cellText(new Date(day)))).toEqual(['05-08-2026', '01-04-0206'])
})

it.each([
  ['05-04-26', '2026-04-05'],
  ['5 Apr 88', '1988-04-05'],
  ['05-04-2026 00:00:00', '2026-04-05'],
])('"%s" is a date', (text, day) => {
  expect(readCell(text, { id: 'joined', type: 'date' })).toBe(day)
})

it('the first day of Excel is one that records can hold', () => {
  const joined = { id: 'joined', label: 'Joined', type: 'date' } as const
  expect(readCell(new Date('1899-12-31'), joined)).toBe('1900-01-01')
  expect(() => readCell('31-12-1899', joined)).toThrow('Joined: "31-12-1899" is not a date such as 31-12-2026.')
})

it('a period without blanks keeps its end', () => {
  const period = { id: 'period', label: 'Period', type: 'range', rangeType: 'date' } as const
  expect(readCell('01/04/2026-31/03/2027', period)).toEqual({ min: '2026-04-01', max: '2027-03-31' })
  expect(readCell('2026-04-01 to 2027-03-31', period)).toEqual({ min: '2026-04-01', max: '2027-03-31' })
  expect(() => readCell('01/04/26-31/03/27', period)).toThrow('"01/04/26-31/03/27" is not a date such as 31-12-2026, or a period such as')
})

it('a number that lost its end in a .csv file is refused', () => {
  const aadhaar = { id: 'aadharNo', label: 'Aadhar No' }
  expect(() => readCell(234568000000, aadhaar)).toThrow('Aadhar No: 234568000000 has lost its last digits.')
  expect([234567890120, 9822000000].map((number) => readCell(number, aadhaar))).toEqual(['234567890120', '9822000000'])
})

it('what Excel shows in place of a value is refused, and a sign that somebody has typed is not', () => {
  const flat = { id: 'address1', label: 'Address1' }
  expect(() => refuseError('########', flat)).toThrow('Address1: the cell shows ########')
  expect(() => refuseError('#', flat)).not.toThrow()
})

it('an amount with a decimal comma is refused', () => {
  const salary = { id: 'basicSalary', label: 'Basic Salary', type: 'number' } as const
  const read = (text: string) => readCell(text, salary)
  expect(['12,500.50', '1,25,000', '-500', '.5', '12500.00', '18 %'].map(read)).toEqual([12_500.5, 125_000, -500, 0.5, 12_500, 18])
  for (const text of ['12500,50', '12500,500', '0,125', '15,00', '%', ','])
    expect(() => read(text)).toThrow(`Basic Salary: "${text}" is not a number such as 12500.50.`)
})
