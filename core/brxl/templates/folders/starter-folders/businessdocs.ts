/** Particulars and documents of the business itself, with three lists to fill in. */
import { businessHeading, dateValue, heading, type LineColumn, linesTable, pairs, printPage, rule, together, value } from './print-layout'
import {
  bareTxn,
  createTxn,
  date,
  deleteTxn,
  editTxn,
  picker,
  recordset,
  type SeedRecord,
  starterFolder,
  text,
  unlabelled,
  viewTxn,
} from './starter-folder'

const list = (caption: string, path: string, columns: LineColumn[]) => together(heading(caption), rule, linesTable(path, columns))

const printLayout = () =>
  printPage(
    businessHeading,
    rule,
    pairs([['Name:', value('row.name')]], [['Date:', `<b>${dateValue('row.txn_date')}</b>`]]),
    rule,
    list('Particulars List:', 'fields.particularsList', [
      ['Particular Name:', value('item.particularName')],
      ['Particular Detail:', value('item.particularDetail')],
    ]),
    rule,
    list('Documents List:', 'fields.documentsList', [
      ['Document Name:', value('item.documentName')],
      ['Document Id/Detail:', value('item.documentId')],
      ['Document Valid From:', dateValue('item.documentValidFrom')],
      ['Document Valid Up To:', dateValue('item.documentValidUpto')],
    ]),
    rule,
  )

function toFillIn(name: string, particulars: string[], documents?: string[]): SeedRecord {
  const particularsList = particulars.map((particularName) => ({ particularName }))
  const documentsList = documents?.map((documentName) => ({ documentName }))
  return { name, attributes: { customFields: { particularsList, ...(documentsList && { documentsList }) } } }
}

export const businessdocs = starterFolder(() => ({
  row: {
    id: 'businessdocs',
    label: 'Business Documents',
    canDisable: false,
    canShare: true,
    copyFrom: true,
    allowOfflineOperation: false,
    enableOfflineOperation: false,
    printPreviewTemplate: printLayout(),
  },

  fields: [
    recordset('particularsList', 'Particulars List', [
      text('particularName', 'Particular Name'),
      text('particularDetail', 'Particular Detail'),
    ]),
    recordset('documentsList', 'Documents List', [
      text('documentName', 'Document Name'),
      text('documentId', 'Document Id/Detail'),
      date('documentValidFrom', 'Document Valid From'),
      date('documentValidUpto', 'Document Valid Upto'),
      picker('documentAttachment', 'Document Attachment', 'mediaName', {
        doctypeId: 'media',
        source: { service: 'vyxMediaService', rowTemplateUrl: 'partials/media-row.html', filters: '' },
        allowMultipleSelection: false,
        allowSelectAll: false,
        primaryFilterId: 'name',
        textFields: { name: true },
        valueField: 'id',
      }),
    ]),
  ],

  txns: [unlabelled(createTxn()), editTxn(), deleteTxn(), viewTxn(), bareTxn('list', { label: 'List', actions: null, conditions: null })],

  records: [
    toFillIn(
      "Business Owner's Details",
      ['Address', 'Email Id', 'Contact (Mobile)', 'Contact (Telephone)', 'Date Of Birth', 'Govt. Employee Id'],
      ['PAN Card', 'Aadhar Card', 'Voter Card', "Driver's License"],
    ),
    toFillIn('Bank Account Details', ['Bank Name', 'Account No.', 'Bank Branch & Address', 'RTGS No.', 'NEFT No.']),
    toFillIn(
      'Commercial Details',
      ['Registered Address', 'Establishment Date', 'Authorised Signatory (Billing) Details', 'Authorised Signatory (PF/ESI) Details'],
      [
        'DGR Certificate',
        'Rent Agreement',
        'Shop and Act.',
        'PSARA Registration Certificate',
        'ESIC Certificate',
        'EPF Certificate',
        'Service Tax Registration Certificate',
        'Labour Registration Certificate',
        'Training Certificate',
        'Company Agreement',
        'RTGS Mandate Form',
        'GST Certificate',
        'Electricity Bill',
        'Solvancy Certificate',
        'Digital Signature',
      ],
    ),
  ],
}))
