/**
 * The forms in which an administrator sets the options of a custom field, one for each type of field. A form is asked for
 * again after every edit, so it follows the values.
 */
import { askFolder } from 'core/brxl/components/ask-folder'
import type { DoctypeArgs, FieldDef, QueryInputs, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { StoredFieldType } from 'core/utils/vyx-utility/records'
import { caption, field, recordset, section, select, text, textarea, toggle } from '../../components/resources/field-builders'
import { defaultsOfType } from '../../components/resources/resource-definitions'
import {
  type Choice,
  chosenValue,
  dataSourceChoices,
  fieldsOfFolder,
  folderChoices,
  isStatic,
  sourceFieldChoices,
  txnChoices,
  type Workplace,
} from './choices'

/** A definition that is being edited. */
interface Definition extends Workplace {
  inputs: QueryInputs
  values: FieldDef
  type: string
  /** The folder whose field is defined. */
  folder?: string
}

type Editor = (definition: Definition) => FieldDef

/** The type of the definition, or of the column at `path` in it. */
export function getTypeFromInputs({ values, path }: QueryInputs): string {
  return chosenValue(vyxUtility.getObjectValueByKey(values, path ? `${path}.type` : 'type')) || 'placeholder'
}

export function getEditor(vyxDoctypes: VyxDoctypes): (args: DoctypeArgs) => (inputs: QueryInputs) => FieldDef {
  return (args) => (inputs) => {
    const type = getTypeFromInputs(inputs)
    const editor = Object.hasOwn(editors, type) ? editors[type as StoredFieldType] : placeholderEditor
    const folder = inputs.containerDoctypeId as string | undefined
    return writingOwnKeys(editor({ vyxDoctypes, args, inputs, values: inputs.values ?? {}, type, folder }))
  }
}

/** Controls write keys of the definition itself, however deep they stand in sections. The sections have no place of their own. */
export function writingOwnKeys(control: FieldDef): FieldDef {
  if (!control.type?.startsWith('propertysheet')) return { path: control.id, ...control }
  return { ...control, data: (control.data as FieldDef[]).map(writingOwnKeys) }
}

const scalarEditor =
  (optionsOfType: (definition: Definition) => FieldDef[] = () => []): Editor =>
  (definition) =>
    section(`${definition.type}dataEditor`, 'Options', [...optionsOfType(definition), ...commonOptions(definition)])

const placeholderEditor: Editor = () => section('placeholder', 'Options', [], { readonly: true })

const expression = () => text('expr', 'Expression')

const textEditor = scalarEditor(() => [expression(), text('placeholder', 'Placeholder')])

const dateEditor = scalarEditor(() => [expression(), toggle('allowNullValue', 'Allow Null As Date')])

const numberEditor = scalarEditor(() => [text('format', 'Format'), expression(), toggle('isAutoIncrement', 'Auto Increment')])

const rangeEditor = scalarEditor(() => [
  select(
    'rangeType',
    'type',
    [
      { id: 'number', label: 'Number' },
      { id: 'date', label: 'Date' },
      { id: 'time', label: 'Time' },
      { id: 'datetime-local', label: 'Date Time' },
    ],
    { textField: 'label', valueField: 'id', defaults: 'number', notnull: true },
  ),
])

const selectEditor = scalarEditor((definition) => [
  expression(),
  pickerType({ text: 'Select', value: 'select' }),
  select('datasource', 'Data source', dataSourceChoices(definition.args)),
  textarea('cellTemplate', 'cell Template'),
  select('textField', 'Text field', sourceFields(definition, ['text', 'textarea', 'number', 'recordset'])),
  caption('valueField', 'Value field', { defaults: 'id' }),
  toggle('absolute', 'Absolute'),
  toggle('notnull', 'Not Null'),
  section('dataExprEditor', 'Data', [text('dataExpr', 'Data')]),
])

const categoriesEditor = scalarEditor(() => [
  pickerType({ text: 'Categories', value: 'categories' }),
  recordset('categories', 'Data', [text('value', 'Code'), text('text', 'Label'), recordset('kids', 'Subcategories', [])]),
])

const docpickerEditor = scalarEditor((definition) => [
  pickerType({ text: 'Docpicker', value: 'docpicker' }),
  select(
    'datasource',
    'Data source',
    dataSourceChoices(definition.args, (source) => !isStatic(source)),
    { notnull: true, defaults: 'addressbook' },
  ),
  toggle('allowMultipleSelection', 'Allow multiple selection'),
  toggle('allowSelectAll', 'Allow select-all'),
  caption('valueField', 'Value field', { defaults: 'id' }),
  section('textFieldsEditor', 'Display Fields', displayFields(definition)),
  textarea('cellTemplate', 'cell Template'),
  toggle('allowTextFieldEdit', 'Allow editing of Text field'),
  select('primaryFilterId', 'Primary filter', sourceFields(definition, ['text', 'tel', 'number', 'select', 'categories'])),
  toggle('preload', 'Preload'),
  toggle('absolute', 'Absolute'),
  text('targetBusinessId', 'Target Business Id', { readonly: true, defaults: definition.args.businessId }),
  section('overrideFieldsEditor', 'Overrides', overrides(definition)),
])

const mediaEditor = scalarEditor(({ args }) => [
  toggle('allowMultiple', 'Allow multiple'),
  toggle('disableAttachments', 'Disable Attachments'),
  select('datasource', 'Data source', dataSourceChoices(args), { notnull: true, defaults: 'media' }),
])

const linkEditor = scalarEditor((definition) => {
  const { values, folder } = definition
  const dest = chosenValue(values.dest)
  const options = { txnId: chosenValue(values.txnId), targetDoctypeId: dest, containerDoctypeId: folder }
  const byId = { textField: 'label', valueField: 'id' }
  return [
    section('inputsEditor', 'User Inputs', [textarea('inputs', 'Inputs', { domain: 'txnUserInputs', options })]),
    section('filtersEditor', 'Filters', [textarea('filters', 'Filters', { domain: 'txnUserInputFilters', options })]),
    select('txnId', 'Txn', txnChoices(definition, dest), byId),
    select('dest', 'Destination', folderChoices(definition), byId),
    caption('src', 'Source', { defaults: folder }),
  ]
})

/** The administrator opens one of three sections, whose "Picker Type" then makes the field's type. */
const pickerEditor: Editor = (definition) =>
  field('propertysheet-radio', 'pickerEditor', 'Picker type:', {
    path: 'pickerEditor',
    data: [
      section('select', 'Simple Dropdown (select from a simple list of text values)', [selectEditor(definition)]),
      section('categories', 'Categories (select from a hierarchical set of text values)', [categoriesEditor(definition)]),
      section('docpicker', 'Documents (select a document from the database)', [docpickerEditor(definition)]),
    ],
  })

/** Columns are defined in the form for fields itself, whose options are those of the last column. */
const recordsetEditor: Editor = (definition) => {
  const { vyxDoctypes, args, inputs, values } = definition
  // A last column that is a record list too would ask for this very form without end.
  if (inputs.path) return placeholderEditor(definition)
  const lastColumn = Math.max((values.recordDef ?? []).length - 1, 0)
  const columnInputs = { ...inputs, path: `recordDef[${lastColumn}]` }
  const columnForm = askFolder<FieldDef[]>(vyxDoctypes, args, inputs.doctypeId, 'fields', columnInputs) ?? []
  return section('recordsetDataEditor', 'Options', [
    recordset('recordsetEditor', 'Data', columnForm, { path: 'recordDef' }),
    expression(),
    section('visibleExprEditor', 'Visible', visibility(definition)),
    section('validExprEditor', 'Validation', validation(definition)),
  ])
}

const editors = {
  text: textEditor,
  tel: textEditor,
  textarea: textEditor,
  password: scalarEditor(),
  date: dateEditor,
  number: numberEditor,
  range: rangeEditor,
  switch: scalarEditor(),
  'map-marker': scalarEditor(),
  picker: pickerEditor,
  select: selectEditor,
  categories: categoriesEditor,
  docpicker: docpickerEditor,
  mapRoute: scalarEditor(),
  location: scalarEditor(),
  media: mediaEditor,
  recordset: recordsetEditor,
  link: linkEditor,
} satisfies Record<StoredFieldType | 'picker', Editor>

const inBoth = { reports: true, filters: true }
const inReports = { reports: true, filters: false }
const inFilters = { reports: false, filters: true }
const inNeither = { reports: false, filters: false }

/** Where a new field is offered at first. */
const offeredAtFirst: Record<StoredFieldType, typeof inBoth> = {
  text: inFilters,
  tel: inBoth,
  textarea: inBoth,
  password: inNeither,
  date: inFilters,
  number: inBoth,
  range: inReports,
  switch: inFilters,
  'map-marker': inReports,
  mapRoute: inBoth,
  select: inBoth,
  categories: inBoth,
  docpicker: inBoth,
  location: inNeither,
  media: inNeither,
  recordset: inBoth,
  link: inNeither,
}

function offeredIn(type: string, selTxn?: string): typeof inBoth {
  if (selTxn === 'edit') return inNeither
  return (selTxn === 'create' && offeredAtFirst[type as StoredFieldType]) || inBoth
}

function commonOptions(definition: Definition): FieldDef[] {
  const { type, inputs } = definition
  const { reports, filters } = offeredIn(type, inputs.selTxn)
  return [
    toggle(`${type}IncludeInReports`, 'Include in reports', { path: 'includeInReports', defaults: reports }),
    toggle(`${type}IncludeInFilters`, 'Include in filters', { path: 'includeInFilters', defaults: filters }),
    section(`${type}ReadonlyExprEditor`, 'Read Only', [text('readonlyExpr', 'Read Only')]),
    section(`${type}visibleExprEditor`, 'Visible', visibility(definition)),
    section(`${type}validExprEditor`, 'Validation', validation(definition)),
    defaultsEditor(definition),
  ]
}

const visibility = ({ folder }: Definition) => [text('visibleExpr', 'Visible', { domain: 'filter', doctypeId: folder })]

const validation = ({ folder }: Definition) => [
  text('validExpr', 'Validation', { domain: 'filter', doctypeId: folder }),
  text('validFailMsg', 'Fail Message'),
]

const withoutPlainDefault = ['picker', 'select', 'docpicker', 'categories', 'recordset']

/** A default is entered with the field's own control, whose texts were written for records and not for definitions. */
function defaultsEditor(definition: Definition): FieldDef {
  const { values, folder } = definition
  const type = chosenValue(values.type)
  const own = values.id && fieldsOfFolder(definition, folder).find(({ id }) => id === values.id)
  const plain = withoutPlainDefault.includes(type ?? '') ? undefined : defaultsOfType(type)
  return {
    ...(own || plain || { type: 'text' }),
    ...{ expr: null, dataExpr: null, readonlyExpr: null, visibleExpr: null, validExpr: null },
    ...{ id: 'defaults', label: 'Default', path: 'defaults', notnull: false, readonly: false },
  }
}

const pickerType = (kind: Choice) => select('pickertype', 'Picker Type', [kind], { readonly: true, defaults: kind.value })

const sourceFields = (definition: Definition, types: string[]) =>
  sourceFieldChoices(definition, chosenValue(definition.values.datasource), types)

/** What can be shown or overridden of a picked document. Its folder is known once the field is stored. */
function pickedFields(definition: Definition): FieldDef[] {
  return fieldsOfFolder(definition, definition.values.source?.doctypeId, 'edit').filter(({ readonly }) => !readonly)
}

function displayFields(definition: Definition): FieldDef[] {
  const fields = pickedFields(definition)
  return fields.length ? [fieldChecks('textFields', 'Fields', fields, { path: 'textFields', defaults: { id: true } })] : []
}

function overrides(definition: Definition): FieldDef[] {
  const fields = pickedFields(definition)
  if (!fields.length) return []
  return [
    fieldChecks('overrideFields', 'Fields', fields, { path: 'overrideFields', defaults: {} }),
    ...fields.filter(isRecordset).map(({ id = '', label = '', recordDef }) => {
      const columns = fieldChecks(`${id}PropFields`, `${label} Fields`, recordDef ?? [], { path: `overrideFields.${id}` })
      return section(id, label, [columns])
    }),
  ]
}

const isRecordset = ({ type }: FieldDef) => type === 'recordset'

function fieldChecks(id: string, label: string, fields: FieldDef[], keys: FieldDef): FieldDef {
  const choices = fields.filter((each) => !isRecordset(each)).map((each) => ({ text: each.label, value: each.id }))
  return field('checkboxgroup', id, label, { data: choices, ...keys })
}
