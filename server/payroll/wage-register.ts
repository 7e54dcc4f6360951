/** The statutory register of wages: what everybody was paid in a month, one establishment after the other. */
import type { RecordOf, ValuesOf } from 'core/brxl/records'
import { createTabularReportHelper, type RegisterCell, type TabularColumn } from 'core/utils/vyx-tabular-report-helper'
import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { Cell, CellValue, Sheet } from 'server/documents'
import { Refusal } from 'server/refusal'
import { type Firm, rule } from 'server/txns/firm'
import { roundMoney, sumOf } from './money'
import { monthTitle } from './pay-month'
import type { PayrollQuestion } from './question'
import { wageLines } from './wage-lines'

const lines = 'contractSalaryItems'
const values = ['attributes', 'preview', 'attributes', 'customFields']

const ofLine = (label: string, id: string, type = 'number'): TabularColumn => ({ label, type, path: [...values, lines, 0, id] })
const ofEmployee = (label: string, ...path: string[]): TabularColumn => ({
  label,
  type: 'text',
  path: [...values, 'employeeId', 0, ...path],
})

const columns = [
  ofEmployee('Name', 'attributes', 'customFields', 'employeeName'),
  ofEmployee("Father's Name", 'attributes', 'customFields', 'fatherName'),
  ofLine('Designation', 'designation', 'text'),
  ofLine('Days', 'attendanceDays'),
  ofLine('Overtime Hrs', 'overtimeHrs'),
  ofLine('Basic', 'basicSalary'),
  ofLine('HRA', 'hra'),
  ofLine('Conveyance', 'conveyance'),
  ofLine('DA', 'da'),
  ofLine('Uniform', 'uniform'),
  ofLine('Washing', 'washing'),
  ofLine('Tea', 'tea'),
  ofLine('Food', 'food'),
  ofLine('Shoe', 'shoe'),
  ofLine('Bonus', 'bonus'),
  ofLine('Overtime', 'overtime'),
  ofLine('Other Income', 'otherIncome'),
  ofLine('Total Earnings', 'totalEarnings'),
  ofLine('PF', 'pf'),
  ofLine('ESI', 'esi'),
  ofLine('Professional Tax', 'professionalTax'),
  ofLine('LWF', 'lwfDeduction'),
  ofLine('Loan', 'advance'),
  ofLine('Other Deductions', 'otherDeductions'),
  ofLine('Income Tax', 'incomeTax'),
  ofLine('Total Deductions', 'totalDeductions'),
  ofLine('Net Pay', 'netSalary'),
  ofLine('Signature', 'signature', 'text'),
]

export async function wageRegister(firm: Firm, { month, choice: { employeeIds, contractIds } }: PayrollQuestion): Promise<Sheet> {
  const chosen = employeeIds ? ` and ${rule`employeeId containedIn ${employeeIds}`}` : ''
  const payslips = await firm.find('payslips', rule`month == ${month.month} and year == ${month.year}` + chosen)
  const filters = {
    recordset: lines,
    attributes: { customFields: { ...month, [lines]: contractIds ? { contractId: contractIds } : {} } },
  }
  const env = { timezone: firm.timezone, businessRow: { ...addressOf(firm.businessRow), name: firm.businessRow.name } }
  const reportRows = payslips.map((payslip) => reportRow(payslip, firm))
  const rows = createTabularReportHelper(firm.timezone).getGlobalSalReg(reportRows, columns, filters, env)
  if (!rows.length) throw new Refusal(422, `There are no payslips for ${monthTitle(month)}.`)
  return {
    name: monthTitle(month),
    columns: [{ width: 8 }, ...columns.map(({ type }) => ({ width: type === 'text' ? 22 : 12 }))],
    rows: [...rows, totalOf(rows)].map((row) => row.flatMap(cellsOf)),
  }
}

/** Of the lines that people sign. They begin with their number. */
function totalOf(rows: RegisterCell[][]): RegisterCell[] {
  const signed = rows.filter(([number]) => typeof number.value === 'number')
  const sums = columns.map(({ type }, index): RegisterCell => {
    const value = type === 'number' ? roundMoney(sumOf(signed, (row) => Number(row[index + 1].value) || 0)) : null
    return { value, align: 'right', isBold: true }
  })
  return [{ value: 'TOTAL', align: 'left', isBold: true }, ...sums]
}

/** As reports get it, with the customers' addresses where the register looks for them. Who works for none works for the firm. */
function reportRow(payslip: RecordOf<'payslips'>, { businessRow }: Firm) {
  const items = wageLines(valuesOf(payslip)).map((line) => {
    const customer = firstPicked(line.customerId)
    const { id, name } = customer ?? { id: 'own', name: businessRow.name }
    return { ...line, customerId: [{ ...addressOf(customer ?? businessRow, line.locationCode), id, name }] }
  })
  return { attributes: { preview: { attributes: { customFields: { ...valuesOf(payslip), [lines]: items } } } } }
}

/** The given site, else the head office, else the first. */
function addressOf(record: { attributes?: { customFields: object } }, code?: string) {
  const { locationItems = [] } = valuesOf(record) as ValuesOf<'partners'>
  const site = locationItems.find(({ locationCode }) => code && locationCode === code) ?? locationItems.find(({ headOffice }) => headOffice)
  const { address1, city, state } = site ?? locationItems[0] ?? {}
  return { address1, city, state: typeof state === 'object' ? state.id : state }
}

function cellsOf({ value, align, isBold, total, colspan = 1 }: RegisterCell): Cell[] {
  const cell: Cell = {
    value: (value ?? null) as CellValue,
    align,
    bold: isBold || total,
    columnSpan: colspan > 1 ? colspan : undefined,
    format: typeof value === 'number' && !Number.isInteger(value) ? '0.00' : undefined,
  }
  return [cell, ...Array.from({ length: colspan - 1 }, () => null)]
}
