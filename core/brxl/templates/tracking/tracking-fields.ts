/** The fields of a generic document folder: four of its own, then those that the business added. */
import type { DoctypeArgs, FieldDef, QueryFn, QueryInputs, ReferencePath, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { customFields } from '../../components/resources/custom-fields'
import { beforeCustomFields, date, field, inFiltersAndReports, select, text } from '../../components/resources/field-builders'
import { cells, previews } from '../../components/resources/field-previews'
import { getCustomFilterFields } from '../../components/resources/filter-fields'
import { filterTemplateEditFields } from '../../components/resources/list-template-fields'
import { folderRowOf } from '../../components/settings'

/** How the record's number is shown; elsewhere it is a label. */
const idControls: Record<string, string> = { create: 'hidden', filter: 'number', brixel: 'docpicker' }

const invoiceRunFields = [
  'month',
  'year',
  'contractId',
  'expectedAttendance',
  'generateArrear',
  'arrearYear',
  'arrearMonth',
  'printPreviewTemplate',
  'invContractItems',
  'useWorkingDays',
  'cgstIn',
]

interface TrackingFields {
  fields: QueryFn<FieldDef[]>
  customFields: QueryFn<FieldDef[]>
  filterFields: QueryFn<FieldDef[]>
  /** The filter form with the order of the list and the look of its rows. */
  filterEditorFields: QueryFn<FieldDef[]>
  /** What can be shown of a record. */
  previewFields: QueryFn<FieldDef[]>
  /** What is asked for when many invoices are made at once. */
  generateInvoiceFields: QueryFn<FieldDef[]>
  referencePaths: QueryFn<Omit<ReferencePath, 'doctypeId'>[]>
}

export function trackingFields(vyxDoctypes: VyxDoctypes): TrackingFields {
  const ownFields: QueryFn<FieldDef[]> = (args) => (inputs) => {
    const own = customFields(vyxDoctypes).getCustomFields(args)(inputs)
    return inputs.selTxn === 'create' ? own.filter(({ type, isAutoIncrement }) => type !== 'link' || !isAutoIncrement) : own
  }

  const fields: QueryFn<FieldDef[]> = (args) => (inputs) => {
    const all = [...baseFields(args, inputs, true), ...ownFields(args)(inputs)]
    if (inputs.overrideFields) vyxUtility.applyOverridesOnFields(all, inputs.overrideFields)
    return inputs.selTxn === 'editBusinessProfile' ? ofOwnProfile(all) : all
  }

  const filterFields: QueryFn<FieldDef[]> = (args) => (inputs) => [
    ...baseFields(args, inputs, false),
    ...getCustomFilterFields(vyxDoctypes)(args)(inputs),
  ]

  return {
    fields,
    customFields: ownFields,
    filterFields,
    filterEditorFields: (args) => (inputs) => {
      const filters = filterFields(args)(inputs)
      const editor = [...orderFields(filters), ...filterTemplateEditFields(vyxDoctypes)(args)(inputs)]
      const last = Math.max(0, ...filters.map(({ displayOrder }) => Math.trunc(displayOrder ?? 0) || 0))
      return [...filters, ...editor.map((each, index) => ({ ...each, displayOrder: last + index + 1 }))]
    },
    previewFields: (args) => (inputs) => fields(args)(inputs).filter(({ type }) => type !== 'link'),
    generateInvoiceFields: (args) => (inputs) => ownFields(args)(inputs).filter(({ id }) => invoiceRunFields.includes(id ?? '')),
    referencePaths: (args) => (inputs) => [
      { type: 'docpicker', path: 'createdBy' },
      ...(folderRowOf(args, inputs.doctypeId)?.referencePaths ?? []),
    ],
  }
}

/** A business edits its own profile as if it were one of its partners. There is no record, and the handle stays. */
function ofOwnProfile(fields: FieldDef[]): FieldDef[] {
  const name = { validExpr: 'name != null', validFailMsg: 'Enter the name of the business.' }
  return fields
    .filter(({ id = '' }) => !['id', 'txnDate', 'createdBy'].includes(id))
    .map((field) => ({ ...field, ...(field.id === 'name' && name), ...(field.id === 'bxhandle' && { readonlyExpr: 'true' }) }))
}

/** In filters the creator can be chosen, on a record it is fixed. */
function baseFields(args: DoctypeArgs, { doctypeId, selTxn = '' }: QueryInputs, createdByReadonly: boolean): FieldDef[] {
  const whenViewed = { readonlyExpr: String(selTxn === 'view') }
  return beforeCustomFields([
    field(idControls[selTxn] ?? 'label', 'id', 'Id', { ...whenViewed, ...inFiltersAndReports }),
    date('txnDate', 'Date', {
      ...whenViewed,
      ...inFiltersAndReports,
      visible: folderRowOf(args, doctypeId)?.disableTxnDateSelection !== true,
    }),
    text('name', doctypeId === 'employees' ? 'Login Name' : 'Name', {
      ...whenViewed,
      previewTemplate: previews.recordTitle,
      cellTemplate: previews.recordTitle,
      includeInFilters: true,
      includeInReports: false,
    }),
    field(selTxn === 'create' ? 'hidden' : 'docpicker', 'createdBy', 'Created By', {
      readonlyExpr: String(createdByReadonly),
      previewTemplate: previews.creator,
      cellTemplate: cells.creator,
      ...inFiltersAndReports,
      primaryFilterId: 'name',
      doctypeId: 'employees',
      source: {
        doctypeId: 'employees',
        service: 'vyxTrackingService',
        rowTemplateUrl: 'partials/tracking-row.html',
        url: 'txn/list',
      },
      textFields: { employeeName: true },
      valueField: 'id',
    }),
  ])
}

function orderFields(filters: FieldDef[]): FieldDef[] {
  const options = filters.map(({ id, label }) => ({ text: label, value: id }))
  const directions = [
    { text: 'Asc', value: 'asc' },
    { text: 'Desc', value: 'desc' },
  ]
  return [
    select('orderBy', 'Order By', { path: 'orderBy', source: { id: 'orderBy', data: options } }),
    select('orderDir', 'Direction', { path: 'orderDir', source: { id: 'orderDir', data: directions }, defaults: 'asc' }),
  ]
}
