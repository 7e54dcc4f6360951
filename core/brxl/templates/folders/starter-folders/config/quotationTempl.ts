/** The letter in which a quotation goes to the customer. */
import {
  bold,
  businessHeading,
  dateValue,
  heading,
  linesTable,
  numberValue,
  type Pair,
  partnerAddress,
  printPage,
  rule,
  together,
  value,
} from '../print-layout'

const apart = (...parts: string[]) =>
  `<div style="display: flex; flex-wrap: wrap; justify-content: space-between; gap: 0 16px;">${parts
    .map((part) => `<span>${part}</span>`)
    .join('')}</div>`

const paragraph = (content: string) => `<p style="margin: 5px 0;">${content}</p>`

const toTheRight = (...lines: string[]) =>
  `<div style="text-align: right; margin-top: 16px;">${lines.map((line) => `<div>${line}</div>`).join('')}</div>`

const designation = '{{ ext.toUpperCase(((item.designation || [])[0] || {}).name) }}'

const label = 'padding: 1px 8px 1px 0; vertical-align: top;'
const amount = 'padding: 1px 0; vertical-align: top; text-align: right; white-space: nowrap;'
const gap = '<td></td>'

/** Two charges in a line, each with its amount to the right. */
const charges = (...lines: [Pair, Pair][]) => {
  const cells = ([caption, content]: Pair) => `<td style="${label}">${caption}</td><td style="${amount}">${content}</td>`
  const columns =
    '<colgroup><col style="width: 27%;"><col style="width: 19%;"><col style="width: 4%;"><col style="width: 30%;"><col style="width: 20%;"></colgroup>'
  const rows = lines.map((line) => `<tr>${line.map(cells).join(gap)}</tr>`)
  return `<table style="width: 100%; border-collapse: collapse; table-layout: fixed;">${columns}\n${rows.join('\n')}\n</table>`
}

const costOfHeads = `<% _.forEach(fields.quotationItemsWithSSG, function (item) { %>
<% var salary = item.salarystructure || {} %>
${together(
  rule,
  apart(bold(designation), `${bold('Shift Code:')} ${value('item.shiftCode')}`),
  rule,
  charges(
    [
      ['Basic Salary', numberValue('salary.basicSalary', '%d')],
      ['ESI Charges ({{ item.esiRate }}%)', numberValue('item.esiCharges')],
    ],
    [
      ['HRA', numberValue('salary.hra')],
      ['EPF Charges ({{ item.epfRate }}%)', numberValue('item.epfCharges')],
    ],
    [
      ['Uniform', numberValue('salary.uniform')],
      ['EDLI Charges ({{ item.edliRate }}%)', numberValue('item.edliCharges')],
    ],
    [
      ['Washing Allowance', numberValue('salary.washing')],
      ['Administrative Charges ({{ item.pfAdminRate }}%)', numberValue('item.pfAdminCharges')],
    ],
    [
      ['Bonus', numberValue('salary.bonus')],
      ['Amount', numberValue('item.amount')],
    ],
    [
      ['Conveyance', numberValue('salary.conveyance')],
      ['Relieving Charges', numberValue('item.relievingCharges')],
    ],
    [
      ['Service Charge ({{ item.serviceChargeRate }}%)', numberValue('item.serviceCharge')],
      [
        bold('Total Cost ({{ item.qty }} {{ ((item.designation || [])[0] || {}).name }}(s)):'),
        bold(numberValue('item.totalProductsAmountAfterServiceCharge')),
      ],
    ],
  ),
)}
<% }) %>`

const ratesOfHeads = `${rule}
${linesTable('fields.quotationItemsWithoutSSG', [
  ['S.NO.', value('index + 1')],
  ['PARTICULARS', designation],
  ['Shift Code', value('item.shiftCode')],
  ['QTY', value('item.qty'), 'right'],
  ['MONTHLY RATE', value('item.monthlyRate'), 'right'],
  ['AMOUNT', numberValue('item.amount'), 'right'],
])}`

/** The service tax ended with June 2017. */
const taxes = `<% if (row.txn_date && ext.formatDate(row.txn_date, "yyyyMMdd") < "20170701") { %>
Service tax will be charged extra as per government rules.
<% } else { %>
Gst will be charged extra as per govt norms.
<% } %>`

export const quotationTempl = () =>
  printPage(
    apart(
      `${bold('Quotation No.: ')}${value('fields.quotationNo')}`,
      `${bold('Quotation Date.: ')}${dateValue('row.txn_date', 'dd-MMM-yyyy')}`,
    ),
    businessHeading,
    apart(
      `Phone No.: ${value('businessRow.phone')}`,
      `Fax No.: ${value('businessRow.fax')}`,
      `Website: ${value('businessRow.websiteUrl')}`,
      `Email: ${value('businessRow.emailId')}`,
    ),
    rule,
    `<div>To, </div>${partnerAddress('customerId')}`,
    paragraph(`Subject: ${bold('Quotation for Security Services')}`),
    paragraph('Dear Sir/Madam, '),
    paragraph('As per your enquiry regarding supply of security services on contract basis, we are submitting our rate as follows: '),
    `<% if (fields.quotationItemsWithSSG) { %>${costOfHeads}<% } else { %>${ratesOfHeads}<% } %>`,
    together(
      rule,
      heading('TERMS AND CONDITIONS'),
      taxes,
      toTheRight('Regards', bold(value('env.addressbookMemberName')), bold(value('env.businessName'))),
    ),
  )
