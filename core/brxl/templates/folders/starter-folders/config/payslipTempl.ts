/** The wage slip: who, when and where, then earnings beside deductions. */
import { printPage, rule } from '../print-layout'

const left = 'padding: 2px 4px 2px 0; vertical-align: top; text-align: left; overflow-wrap: anywhere;'
const right = 'padding: 2px 0 2px 4px; vertical-align: top; text-align: right; overflow-wrap: anywhere;'
const table = 'width: 100%; border-collapse: collapse; table-layout: fixed; font-size: 12px;'

const employee = (id: string) => `{{ fields.employeeId[0].attributes.customFields.${id} }}`
const amount = (id: string) => `{{ ext.applyFormat("%.2f", fields.${id}) }}`

/** A slip for one customer names him and his site. A slip for the whole month names all in turn. */
const places = `<% var lines = fields.contractSalaryItems || [] %>
<% var customer = (fields.customerId || [])[0] %>
<% var ofLine = function (line) { return (line.customerId || [])[0] || {} } %>
<% var own = customer ? _.filter(lines, function (line) { return ofLine(line).id == customer.id }).slice(0, 1) : lines %>
<% var given = function (text) { return !_.isEmpty(text) } %>
<% var customers = _.filter(_.map(own, function (line) { return ofLine(line).name }), given) %>
<% var sites = customer ? [fields.locationCode] : _.filter(_.map(lines, "locationCode"), given) %>`

const particulars: [label: string, value: string, label: string, value: string][] = [
  ['Employee Name', '{{ fields.employeeId[0].name }}', 'Payable Days', '{{ fields.attendanceDays }}'],
  ['Fathers Name', employee('fatherName'), 'Overtime (hrs)', '{{ fields.overtimeHrs }}'],
  ['Department', employee('department.id'), 'PF No', employee('pfNo')],
  ['Designation', '{{ fields.designation[0].name }}', 'ESIC No', employee('esicNo')],
  ['Customer', '{{ _.join(customers, ", ") }}', 'PAN No', employee('panNo')],
  ['Location', '{{ _.join(sites, ", ") }}', 'Bank Account No:', employee('bankAcNo')],
]

const earnings = [
  ['Basic Salary', 'basicSalary'],
  ['HRA', 'hra'],
  ['Conveyance', 'conveyance'],
  ['Overtime', 'overtime'],
  ['DA', 'da'],
  ['Bonus', 'bonus'],
  ['Uniform', 'uniform'],
  ['Washing Allowance', 'washing'],
  ['Tea', 'tea'],
  ['Food', 'food'],
  ['Shoe', 'shoe'],
  ['Other Income', 'otherIncome'],
]

const deductions = [
  ['PF', 'pf'],
  ['ESIC', 'esi'],
  ['Loan/Advance', 'advance'],
  ['Professional Tax', 'professionalTax'],
  ['Income Tax', 'incomeTax'],
  ['Other Deductions', 'otherDeductions'],
  ['LWF Deduction', 'lwfDeduction'],
]

const columns = (...widths: number[]) => `<colgroup>${widths.map((width) => `<col style="width: ${width}%;">`).join('')}</colgroup>`

function payRow([earning, earned]: string[], [deduction, deducted]: string[] = [], style = ''): string {
  const pair = (label = '', id?: string) =>
    `<td style="${left}${style}">${label}</td><td style="${right}${style}">${id ? amount(id) : ''}</td>`
  return `<tr>${pair(earning, earned)}<td></td>${pair(deduction, deducted)}</tr>`
}

const line = `<tr><td colspan="5" style="padding: 0;">${rule}</td></tr>`
const bold = ' font-weight: bold;'

export const payslipTempl = () =>
  printPage(
    `${places}
<div style="text-align: center; font-size: 18px;"><b>{{ env.businessName }}</b></div>
<div style="text-align: center; font-size: 11px;">Wages slip for the month of {{ fields.month }} {{ fields.year }}<% if (fields.payslipType == "arrear") { %> ( Arrear Payment For {{ fields.arrearMonth }}-{{ fields.arrearYear }} )<% } %></div>`,
    rule,
    `<table style="${table}">
${columns(20, 30, 20, 30)}
${particulars.map((cells) => `<tr>${cells.map((cell) => `<td style="${left}">${cell}</td>`).join('')}</tr>`).join('\n')}
</table>`,
    `<table style="${table}">
${columns(25, 22, 6, 25, 22)}
${line}
${payRow(['Earnings'], ['Deductions'], bold)}
${line}
${earnings.map((earning, at) => payRow(earning, deductions[at])).join('\n')}
${line}
${payRow(['Total Earnings', 'totalEarnings'], ['Total Deductions', 'totalDeductions'], bold)}
${payRow([], ['Net Payable', 'netSalary'], bold)}
</table>`,
    rule,
  )
