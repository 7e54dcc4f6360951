/** The printed invoice. It refuses an invoice without a customer, and a line that says neither what nor whom it bills. */
import { bold, dateValue, numberValue, printPage, rule, together, value } from '../print-layout'

/** The month decides: service tax until June 2017, GST from July on. */
const names = `<% var profile = (businessRow.attributes || {}).customFields || {} %>
<% var customer = fields.customerId[0] %>
<% var customerName = customer.name %>
<% var contract = (fields.contractId || [])[0] || {} %>
<% var workOrderNo = ((contract.attributes || {}).customFields || {}).workOrderNo %>
<% var isGst = fields.year > 2017 || (fields.month > 6 && fields.year == 2017) %>
<% var isServiceTax = fields.year < 2017 || (fields.month < 7 && fields.year == 2017) %>
<% var isSplit = _.some(fields.invoiceItems, function (item) { return item.cgst > 0 || item.sgst > 0 }) %>
<% var hasOtherTaxes = _.some(fields.invoiceItems, function (item) { return item.otherTaxes > 0 }) %>`

const when = (condition: string, content: string, otherwise?: string) =>
  `<% if (${condition}) { %>${content}${otherwise === undefined ? '' : `<% } else { %>${otherwise}`}<% } %>`

const table = (rows: string, style = '') =>
  `<table style="width: 100%; border-collapse: collapse; line-height: 1.3;${style}">\n${rows}\n</table>`

const centred = (content: string) => `<div style="text-align: center;">${content}</div>`

const logo = '{{ env.webServerBaseUrl }}{{ profile.logo[0].id }}'

const businessHeader = [
  `<img alt="" style="display: block; width: 72px; max-height: 72px; margin: 0 auto; object-fit: contain;" src="${when('!_.isEmpty(profile.logo)', logo)}">`,
  `<div style="text-align: center; font-size: 20px;">${bold(value('env.businessName'))}</div>`,
  centred(`{{ businessRow.address1 }}${when('businessRow.address1 && businessRow.address2', ', {{ businessRow.address2 }}')}`),
  centred(`{{ businessRow.city }}${when('businessRow.zipcode', ' - {{ businessRow.zipcode }}')}`),
].join('\n')

const detail = 'box-sizing: border-box; padding: 1px 8px 1px 0; vertical-align: top; overflow-wrap: anywhere;'

/** A line of four columns. A text may span two of them. */
const details = (...cells: (string | { span: string })[]) =>
  `<tr>${cells
    .map((cell) =>
      typeof cell === 'string' ? `<td style="${detail}">${cell}</td>` : `<td colspan="2" style="${detail}">${cell.span}</td>`,
    )
    .join('')}</tr>`

const fixed = ' table-layout: fixed;'

/** Names take less room than what stands beside them. */
const detailsTable = (...rows: string[]) =>
  table(`<colgroup>${[13, 40, 17, 30].map((width) => `<col style="width: ${width}%;">`).join('')}</colgroup>\n${rows.join('\n')}`, fixed)

const businessDetails = detailsTable(
  details('Phone No.:', value('businessRow.phone'), 'Fax No.:', value('businessRow.fax')),
  details('Email:', bold(value('businessRow.emailId')), 'Website:', value('businessRow.websiteUrl')),
  details('CIN:', value('profile.cinNo'), 'Service Tax No.:', value('profile.serviceTaxRegistrationNo')),
  details(when('isGst', 'GSTIN'), when('isGst', value('profile.gstIn')), 'PAN No.:', value('profile.panNo')),
)

const month = when('row.attributes.name', value('row.attributes.name'), '{{ ext.toMonthStr(fields.month, "Month") }}-{{ fields.year }}')

const recipient = detailsTable(
  details({ span: bold(value('customerName')) }, bold('Invoice No.:'), bold(value('fields.invoiceNo'))),
  details(
    { span: `{{ customer.address1 }}${when('customer.address2', ', {{ customer.address2 }}')}` },
    'Invoice Date:',
    dateValue('row.txnDate', 'dd-MMM-yyyy'),
  ),
  details({ span: `{{ customer.city }}${when('customer.zipcode', ' - {{ customer.zipcode }}')}` }, 'Invoice Month:', month),
  when(
    'isGst',
    [
      details('GSTIN', value('customer.attributes.customFields.gstIn'), '', ''),
      details(
        'Services :',
        value('fields.serviceName'),
        when('fields.sacCode || !fields.hsnCode', 'SAC Code :', 'HSN Code :'),
        value('fields.sacCode || fields.hsnCode'),
      ),
    ].join('\n'),
  ),
  details({ span: when('workOrderNo', bold('Work Order No:  {{ workOrderNo }}')) }, 'EPF Code No:', value('profile.pfRegistrationNo')),
  details({ span: '' }, 'ESIC Code No:', value('profile.esiCompanyCode')),
)

const cell = 'padding: 2px 5px 2px 0; vertical-align: top;'
const line = 'border-bottom: 1px solid #ccc;'
const heading = (caption: string, align = 'right', width = '') =>
  `<th style="${cell} ${line} text-align: ${align};${width}">${caption}</th>`
const entry = (content: string, align = 'right') => `<td style="${cell} text-align: ${align};">${content}</td>`
/** Long words break, so that the amounts stay on the paper; short ones have room. */
const words = (content: string, width: number) =>
  entry(`<div style="min-width: ${width}px; overflow-wrap: anywhere;">${content}</div>`, 'left')
const percent = (path: string) => `${numberValue(path)}%`

/** Four cells that an invoice under the service tax leaves empty. */
const noTaxes = (tag: 'th' | 'td') => `<${tag} colspan="4"${tag === 'th' ? ` style="${line}"` : ''}></${tag}>`

const lineHeadings = [
  heading('S.NO.', 'left'),
  when('fields.itemizeByLocationCode', heading('Location Code', 'left')),
  heading('PARTICULARS', 'left', ' width: 30%;'),
  heading('QTY'),
  heading('UOM', 'left'),
  heading('ATTENDANCE'),
  heading('MONTH RATE(PH)'),
  heading('AMOUNT'),
  when(
    'isGst',
    heading('SAC/HSN Code') + when('isSplit', heading('CGST') + heading('SGST') + heading(''), heading('') + heading('') + heading('IGST')),
    noTaxes('th'),
  ),
  heading(when('hasOtherTaxes', 'OtherTaxes')),
  heading('TOTALPAYABLE'),
].join('')

const lineValues = [
  entry(value('index + 1'), 'left'),
  when('fields.itemizeByLocationCode', words(value('item.locationCode'), 80)),
  words(value('item.description || item.designation[0].name'), 96),
  entry(value('item.qty')),
  entry(value('item.uom'), 'left'),
  entry(numberValue('item.totalDays')),
  entry(numberValue('item.monthlyRate')),
  entry(numberValue('item.amount')),
  when(
    'isGst',
    entry(value('item.sacCode || item.hsnCode')) +
      when(
        'item.cgst > 0 && item.sgst > 0',
        entry(percent('item.cgst')) + entry(percent('item.sgst')) + entry(''),
        entry('') + entry('') + entry(percent('item.igst')),
      ),
    noTaxes('td'),
  ),
  entry(when('item.otherTaxes > 0', percent('item.otherTaxes'))),
  entry(numberValue('item.totalPayable')),
].join('')

const lines = table(
  `<thead><tr>${lineHeadings}</tr></thead>
<tbody><% _.forEach(fields.invoiceItems, function (item, index) { %><tr style="break-inside: avoid;">${lineValues}</tr>
<% }) %></tbody>`,
  ' font-size: 10px;',
)

const total = (label: string, path: string, border = '') => {
  const style = `padding: 1px 6px; ${border}`
  return `<tr><td style="${style}">${bold(label)}</td><td style="${style} text-align: right; white-space: nowrap;">${bold(numberValue(path))}</td></tr>`
}

const rate = when(
  'fields.serviceChargeRate || fields.serviceChargeRate === 0',
  `${numberValue('fields.serviceChargeRate')}% on Sub Total`,
  ' ',
)

const serviceTaxes = [
  total('Service Tax  @ 14% on Gross total:', 'fields.serviceTax'),
  total('S.B. Cess @ 0.5% on Gross Total :', 'fields.swachhBharatCess'),
  total('K.K. Cess @ 0.5% on Gross Total :', 'fields.kkCess'),
  total(
    when('fields.serviceTaxToBePaidByCustomer == "yes"', 'Total Service Tax 15% to be deposited by {{ customerName }}', 'TotalTaxes'),
    'fields.totalTaxesAmount',
  ),
].join('\n')

const goodsAndServicesTaxes = [
  total('Gst on Gross total:', 'fields.gstAmt'),
  when(
    'fields.cgstAmt > 0',
    total('CGST on Gross Total :', 'fields.cgstAmt') + total('SGST on Gross Total :', 'fields.sgstAmt'),
    total('IGST on Gross Total :', 'fields.igstAmt'),
  ),
].join('\n')

const totals = table(
  [
    total('Sub Total :', 'fields.totalProductsAmount'),
    total(`Service Charge @${rate} :`, 'fields.serviceCharge'),
    total('Gross Total:', 'fields.totalProductsAmountAfterServiceCharge'),
    when('isServiceTax', serviceTaxes, goodsAndServicesTaxes),
    total('Total Bill Amount', 'fields.netPayable', 'border: 3px solid #000;'),
    '<tr><td colspan="2" style="height: 4px;"></td></tr>',
    total('Total Payable Amount to the firm', 'fields.netPayable'),
  ].join('\n'),
)

const inWords = `<div>Amount In Words: ${when('fields.netPayable', bold('{{ ext.amountToWords(fields.netPayable) }}'))}</div>`

const boxed = (path: string) => `<span style="display: inline-block; border: 1px solid #000; padding: 2px 8px;">${numberValue(path)}</span>`

/** Only who is to pay the tax to the authority himself reads an amount here. */
const owed = (path: string) => boxed(`fields.serviceTaxToBePaidByCustomer == "yes" ? ${path} : 0`)

const reverseCharges = when(
  'isGst',
  `<div style="margin: 4px 0;">Amount of  Tax subject to  Reverse Charges : ${when(
    'fields.cBillingState == businessRow.state',
    `${owed('fields.cgstAmt')} ${owed('fields.sgstAmt')}`,
    owed('fields.igstAmt'),
  )}</div>`,
)

const account = (cells: string[], signatory = '') =>
  `<tr>${cells.map((content) => `<td style="${detail}">${content}</td>`).join('')}<td style="${detail} text-align: right;">${signatory}</td></tr>`

const spacer = '<tr><td colspan="4" style="height: 14px;"></td></tr>'

const bankAndSignature = table(
  [
    `<tr><td colspan="2" style="${detail}">${bold('OUR BANK A/C DETAILS')}</td><td colspan="2" style="${detail} text-align: right;">${bold('For {{ env.businessName }}')}</td></tr>`,
    spacer,
    spacer,
    account(['Bank Name', 'Account Number', 'IFSC CODE'], 'Authorized Signatory'),
    '<% _.forEach(profile.bankDetails, function (bank) { %>',
    account([value('bank.bankName'), bold(value('bank.bankAcNo')), value('bank.bankIfscCode')]),
    '<% }) %>',
  ].join('\n'),
  fixed,
)

export const invoiceTempl = () =>
  printPage(
    `${names}\n${businessHeader}`,
    businessDetails,
    `${rule}${centred(bold('INVOICE'))}${rule}`,
    recipient,
    `${rule}${lines}`,
    together(rule, totals, rule, inWords, reverseCharges, '<div class="pageEnd"></div>', rule, bankAndSignature, rule),
  )
