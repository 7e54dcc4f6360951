/**
 * The GSTR-1 return, the monthly statement of outward supplies under the goods and services tax: the invoice values that feed it,
 * and for each section its columns, its summary and what selects its rows. The server fills it from the invoices of a month.
 */
type Flag = 'visible' | 'iscomputed' | 'computed' | 'includeInTotal'
type Entry = { label: string } & Partial<Record<Flag, true>>

const shown = (label: string): Entry => ({ label, visible: true })
const totalled = (label: string): Entry => ({ label, visible: true, includeInTotal: true })
const computed = (label: string): Entry => ({ label, iscomputed: true })

/** Values by the ids of the invoice's fields, of its customer's and of its lines'. */
const projections = () => ({
  id: shown('Invoice ID'),
  type: shown('Type'),
  month: shown('Original  Month'),
  cgstIn: shown('Receiver GSTIN'),
  noteNo: shown('Note number'),
  preGst: shown('preGst'),
  srNoTo: computed('SR No. To'),
  urType: shown('UR Type'),
  txnDate: shown('Invoice Date'),
  noteDate: shown('Note Date'),
  origDate: shown('Original Invoice Date'),
  portCode: shown('Port Code'),
  srNoFrom: computed('SR No. From'),
  cancelled: computed('Cancelled'),
  invoiceNo: shown('Invoice No'),
  noteValue: shown('Note Value'),
  customerId: {
    name: shown('Receiver Name'),
    state: shown('Place of Supply'),
    eGstIn: computed('E-Commerce GSTIN'),
    origState: computed('Original Place of Supply'),
    reverseCharge: computed('Reverse Charge'),
  },
  exportType: shown('Export Type'),
  supplyType: shown('Supply Type'),
  refundValue: shown('Refund Value'),
  revisedDate: shown('Revised Invoice Date'),
  totalNumber: computed('Total Number'),
  voucherDate: shown('Voucher Date'),
  documentType: shown('Document Type'),
  invoiceItems: {
    gst: totalled('Rate'),
    qty: shown('Quantity'),
    uqc: shown('UQC'),
    cgstAmt: totalled('CGST'),
    hsnCode: shown('HSN Code'),
    igstAmt: totalled('IGST'),
    nilRate: shown('Nil Rated Supplier'),
    sacCode: shown('SAC Code'),
    sgstAmt: totalled('SGST'),
    exempted: shown('Exempted'),
    totalValue: shown('Total Value'),
    description: shown('Description'),
    natureOfDoc: totalled('Nature of Document'),
    otherTaxAmt: totalled('Cess Amount'),
    notGstSupply: shown('Not Gst Supply'),
    totalPayable: totalled('Invoice Value'),
    taxableAmount: { label: 'Taxable Amount', visible: true, computed: true, includeInTotal: true },
  },
  financialYear: { label: 'FinancialYear', visible: true, iscomputed: true },
  noteNoRevised: shown('Revised Note Number'),
  origInvoiceNo: shown('Original Invoice No'),
  reasonForIssue: shown('Reason For Issue'),
  shippingBillNo: shown('Shipping Bill Number'),
  invoiceCategory: shown('Invoice Type'),
  noteDateRevised: shown('Revised Note Date'),
  origVoucherDate: shown('Orig Voucher Date'),
  grossAdvAdjusted: shown('Gross Advance Adjusted'),
  grossAdvReceived: shown('Gross Advance Received'),
  revisedInvoiceNo: shown('Revised Invoice No'),
  shippingBillDate: shown('Shipping Bill Date'),
  origVoucherNumber: shown('Orig Voucher Number'),
})

/** A heading and a table that shows the answered rows as they are. */
const summary = (id: string) => `<div><b>Summary for ${id.toUpperCase()}</b></div>
<table class="gstr1-table" style="width: 100%;">
<tr><% _.forEach(gstr1.${id}.header, function (column) { %><th><% _.forEach(column, function (title) { %>\${title}<% }) %></th><% }) %></tr>
<% _.forEach(gstr1.${id}.rows, function (row) { %><tr><% _.forEach(row, function (value) { %><td>\${value}</td><% }) %></tr>
<% }) %></table>`

/** The entries of one section. Its columns are titles by the last step of the entry's path in the projections. */
const section = (id: string, columns: Record<string, string>, condition = '') => ({
  [id]: {
    header: Object.entries(columns).map(([column, title]) => ({ [column]: title })),
    [`${id}Lodash`]: summary(id),
    [`${id}Brixel`]: condition,
  },
})

const sections = () => ({
  // Tax on advances received.
  ...section('at', {
    state: 'Place Of Supply',
    gst: 'Rate',
    grossAdvReceived: 'Gross Advance Received',
    otherTaxAmt: 'Cess Amount',
  }),
  // Amendments of at.
  ...section('atA', {
    financialYear: 'Financial Year',
    month: 'Original Month',
    origState: 'Original Place Of Supply',
    gst: 'Rate',
    grossAdvReceived: 'Gross Advance Received',
    otherTaxAmt: 'Cess Amount',
  }),
  // Invoices to registered recipients.
  ...section(
    'b2b',
    {
      cgstIn: 'GSTIN/UIN of Recipient',
      name: 'Receiver Name',
      invoiceNo: 'Invoice Number',
      txnDate: 'Invoice Date',
      totalPayable: 'Invoice Value',
      state: 'Place Of Supply',
      reverseCharge: 'Reverse Charge',
      invoiceCategory: 'Invoice Type',
      eGstIn: 'E-Commerce GSTIN',
      gst: 'Rate',
      taxableAmount: 'Taxable Value',
      otherTaxAmt: 'Cess Amount',
    },
    'cgstIn.id != null',
  ),
  // Exports.
  ...section('exp', {
    exportType: 'Export Type',
    invoiceNo: 'Invoice Number',
    txnDate: 'Invoice date',
    totalPayable: 'Invoice Value',
    portCode: 'Port Code',
    shippingBillNo: 'Shipping Bill Number',
    shippingBillDate: 'Shipping Bill Date',
    gst: 'Rate',
    taxableAmount: 'Taxable Value',
  }),
  // Summary of supplies by HSN code.
  ...section('hsn', {
    hsnCode: 'HSN',
    description: 'Description',
    uqc: 'UQC',
    qty: 'Total Quantity',
    totalValue: 'Total Value',
    taxableAmount: 'Taxable Value',
    igstAmt: 'Integrated Tax Amount',
    cgstAmt: 'Central Tax Amount',
    sgstAmt: 'State/UT Tax Amount',
    otherTaxAmt: 'Cess Amount',
  }),
  // Amendments of b2b.
  ...section('b2bA', {
    cgstIn: 'GSTIN/UIN of Recipient',
    name: 'Receiver Name',
    origInvoiceNo: 'Original Invoice Number',
    origDate: 'Original Invoice date',
    revisedInvoiceNo: 'Revised Invoice Number',
    revisedDate: 'Revised Invoice date',
    totalPayable: 'Invoice Value',
    state: 'Place Of Supply',
    reverseCharge: 'Reverse Charge',
    invoiceCategory: 'Invoice Type',
    eGstIn: 'E-Commerce GSTIN',
    gst: 'Rate',
    taxableAmount: 'Taxable Value',
    otherTaxAmt: 'Cess Amount',
  }),
  // Large invoices to unregistered recipients in another state.
  ...section('b2cl', {
    invoiceNo: 'Invoice Number',
    txnDate: 'Invoice date',
    totalPayable: 'Invoice Value',
    state: 'Place Of Supply',
    gst: 'Rate',
    taxableAmount: 'Taxable Value',
    otherTaxAmt: 'Cess Amount',
    eGstIn: 'E-Commerce GSTIN',
  }),
  // Other supplies to unregistered recipients.
  ...section('b2cs', {
    type: 'Type',
    state: 'Place Of Supply',
    gst: 'Rate',
    taxableAmount: 'Taxable Value',
    otherTaxAmt: 'Cess Amount',
    eGstIn: 'E-Commerce GSTIN',
  }),
  // Credit and debit notes to registered recipients.
  ...section('cdnr', {
    cgstIn: 'GSTIN/UIN of Recipient',
    name: 'Receiver Name',
    invoiceNo: 'Invoice/Advance Receipt Number',
    txnDate: 'Invoice/Advance Receipt date',
    noteNo: 'Note/Refund Voucher Number',
    voucherDate: 'Note/Refund Voucher date',
    documentType: 'Document Type',
    reasonForIssue: 'Reason For Issuing document',
    state: 'Place Of Supply',
    noteValue: 'Note/Refund Voucher Value',
    gst: 'Rate',
    taxableAmount: 'Taxable Value',
    otherTaxAmt: 'Cess Amount',
    preGst: 'Pre GST',
  }),
  // Documents issued in the period.
  ...section('docs', {
    natureOfDoc: 'Nature of Document',
    srNoFrom: 'Sr. No. From',
    srNoTo: 'Sr. No. To',
    totalNumber: 'Total Number',
    cancelled: 'Cancelled',
  }),
  // Amendments of exp.
  ...section('expA', {
    exportType: 'Export Type',
    origInvoiceNo: 'Original Invoice Number',
    origDate: 'Original Invoice date',
    revisedInvoiceNo: 'Revised Invoice Number',
    revisedDate: 'Revised Invoice date',
    totalPayable: 'Invoice Value',
    portCode: 'Port Code',
    shippingBillNo: 'Shipping Bill Number',
    shippingBillDate: 'Shipping Bill Date',
    gst: 'Rate',
    taxableAmount: 'Taxable Value',
  }),
  // Adjustment of advances.
  ...section('atadj', {
    state: 'Place Of Supply',
    gst: 'Rate',
    grossAdvAdjusted: 'Gross Advance Adjusted',
    otherTaxAmt: 'Cess Amount',
  }),
  // Amendments of b2cl.
  ...section('b2clA', {
    origInvoiceNo: 'Original Invoice Number',
    origDate: 'Original Invoice date',
    origState: 'Original Place Of Supply',
    revisedInvoiceNo: 'Revised Invoice Number',
    revisedDate: 'Revised Invoice date',
    totalPayable: 'Invoice Value',
    gst: 'Rate',
    taxableAmount: 'Taxable Value',
    otherTaxAmt: 'Cess Amount',
    eGstIn: 'E-Commerce GSTIN',
  }),
  // Amendments of b2cs.
  ...section('b2csA', {
    financialYear: 'Financial Year',
    month: 'Original Month',
    origState: 'Original Place Of Supply',
    state: 'Revised Place Of Supply',
    type: 'Type',
    gst: 'Rate',
    taxableAmount: 'Taxable Value',
    otherTaxAmt: 'Cess Amount',
    eGstIn: 'E-Commerce GSTIN',
  }),
  // Amendments of cdnr.
  ...section('cdnrA', {
    cgstIn: 'GSTIN/UIN of Recipient',
    name: 'Receiver Name',
    origVoucherNumber: 'Original Note/Refund Voucher Number',
    origVoucherDate: 'Original Note/Refund Voucher date',
    origInvoiceNo: 'Original Invoice/Advance Receipt Number',
    origDate: 'Original Invoice/Advance Receipt date',
    revisedInvoiceNo: 'Revised Note/Refund Voucher Number',
    revisedDate: 'Revised Note/Refund Voucher date',
    documentType: 'Document Type',
    reasonForIssue: 'Reason For Issuing document',
    supplyType: 'Supply Type',
    refundValue: 'Note/Refund Voucher Value',
    gst: 'Rate',
    taxableAmount: 'Taxable Value',
    otherTaxAmt: 'Cess Amount',
    preGst: 'Pre GST',
  }),
  // Credit and debit notes to unregistered recipients.
  ...section('cdnur', {
    urType: 'UR Type',
    noteNo: 'Note/Refund Voucher Number',
    noteDate: 'Note/Refund Voucher date',
    documentType: 'Document Type',
    invoiceNo: 'Invoice/Advance Receipt Number',
    txnDate: 'Invoice/Advance Receipt date',
    reasonForIssue: 'Reason For Issuing document',
    state: 'Place Of Supply',
    refundValue: 'Note/Refund Voucher Value',
    gst: 'Rate',
    taxableAmount: 'Taxable Value',
    otherTaxAmt: 'Cess Amount',
    preGst: 'Pre GST',
  }),
  // Nil-rated, exempted and non-GST supplies.
  ...section('exemp', {
    description: 'Description',
    nilRate: 'Nil Rated Supplies',
    exempted: 'Exempted(other than nil rated/non GST supply)',
    notGstSupply: 'Non-GST Supplies',
  }),
  // Amendments of atadj.
  ...section('atadjA', {
    financialYear: 'Financial Year',
    month: 'Original Month',
    origState: 'Original Place Of Supply',
    gst: 'Rate',
    grossAdvAdjusted: 'Gross Advance Adjusted',
    otherTaxAmt: 'Cess Amount',
  }),
  // Amendments of cdnur.
  ...section('cdnurA', {
    urType: 'UR Type',
    origVoucherNumber: 'Original Note/Refund Voucher Number',
    origVoucherDate: 'Original Note/Refund Voucher date',
    origInvoiceNo: 'Original Invoice/Advance Receipt Number',
    origDate: 'Original Invoice/Advance Receipt date',
    noteNoRevised: 'Revised Note/Refund Voucher Number',
    noteDateRevised: 'Revised Note/Refund Voucher date',
    documentType: 'Document Type',
    reasonForIssue: 'Reason For Issuing document',
    supplyType: 'Supply Type',
    refundValue: 'Note/Refund Voucher Value',
    gst: 'Rate',
    taxableAmount: 'Taxable Value',
    otherTaxAmt: 'Cess Amount',
    preGst: 'Pre GST',
  }),
})

/** The sections in the order in which the authority lists them. */
export const gstr1Sections = [
  ...['b2b', 'b2bA', 'b2cl', 'b2clA', 'b2cs', 'b2csA', 'cdnr', 'cdnrA', 'cdnur', 'cdnurA'],
  ...['exp', 'expA', 'at', 'atA', 'atadj', 'atadjA', 'exemp', 'hsn', 'docs'],
]

export const gstr1 = () => ({
  reportType: 'gstr' as const,
  recordsetId: 'invoiceItems',
  projections: projections(),
  exprBag: sections(),
})
