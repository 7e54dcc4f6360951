/** The form in which a report gets its visible columns, their order and totals, and its layout. */
import { askFolder } from 'core/brxl/components/ask-folder'
import type { DoctypeArgs, FieldDef, QueryFn, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { checkbox, number, radio, section, select, text, toggle } from './field-builders'

const groupedTypes = /text|date|number|select/i
const pickedTypes = /text|number|select|tel|switch|date/i

/** Reads `fields`, the fields that the report can show. */
export function getProjectionFields(vyxDoctypes: VyxDoctypes): QueryFn<FieldDef[]> {
  return (args) => (inputs) => {
    const fields = (inputs.fields ?? []) as FieldDef[]
    return [
      section(
        'projections',
        'Visible Fields',
        fields.map((field) => columnsOf(vyxDoctypes, args, field)),
        { displayOrder: -1000 },
      ),
      select(
        'template',
        'Display Format',
        [
          { text: 'Preview', value: 'list' },
          { text: 'Tabular', value: 'grid' },
        ],
        { displayOrder: -999 },
      ),
      displayProperties(),
    ]
  }
}

function columnsOf(vyxDoctypes: VyxDoctypes, args: DoctypeArgs, field: FieldDef): FieldDef {
  const { id = '', label = '', type } = field
  if (type === 'recordset') {
    return section(
      id,
      label,
      (field.recordDef ?? []).map((column) => columnEditor(column)),
    )
  }
  if (type !== 'docpicker') return columnEditor(field, totalsAndGroups(field))
  return section(
    id,
    label,
    pickedFields(vyxDoctypes, args, field).map((picked) => columnEditor(picked, totalsAndGroups(picked))),
  )
}

/** The fields of a picked document, addressed from the record that picks it. */
function pickedFields(vyxDoctypes: VyxDoctypes, args: DoctypeArgs, picker: FieldDef): FieldDef[] {
  if (!picker.doctypeId) return []
  const fields = askFolder<FieldDef[]>(vyxDoctypes, args, picker.doctypeId, 'fields') ?? []
  return fields
    .filter(({ id, type = '' }) => id === 'id' || pickedTypes.test(type))
    .map((field) => ({ ...field, path: `${fieldPath(picker)}.${fieldPath(field)}` }))
}

function columnEditor({ id = '', label = '' }: FieldDef, extras: FieldDef[] = []): FieldDef {
  return section(id, label, [
    toggle('visible', 'Visible'),
    text('label', 'Label', { defaults: label }),
    number('order', 'Order'),
    ...extras,
  ])
}

function totalsAndGroups(field: FieldDef): FieldDef[] {
  const { type = '' } = field
  return [
    ...(type === 'number' ? [toggle('includeInSubTotal', 'Include In Sub Total'), toggle('includeInTotal', 'Include In Total')] : []),
    ...(groupedTypes.test(type)
      ? [checkbox('groupBy', 'Group By', { path: 'groupBy', data: { trueValue: fieldPath(field), falseValue: null } })]
      : []),
  ]
}

const displayProperties = () =>
  section(
    'displayProperties',
    'Display Properties',
    [
      text('headerTemplate', 'Header Template'),
      text('bodyTemplate', 'Body Template'),
      toggle('hideRows', 'Hide Sub Rows'),
      number('pageSize', 'Page size'),
      section('exportOptions', 'Export Options', [csvOptions(), section('xls', 'XLS', hiddenParts())], {
        path: 'exportOptions',
        displayOrder: 1000,
      }),
    ],
    { displayOrder: 1000 },
  )

const csvOptions = () =>
  section('csv', 'CSV', [
    text('delimeter', 'CSV Delimeter'),
    text('separator', 'CSV Separator'),
    ...hiddenParts(),
    radio('chooseOS', 'Choose O.S.', [
      { text: 'CSV for Windows', value: 'csvWindows' },
      { text: 'CSV for Linux', value: 'csvLinux' },
      { text: 'CSV for Mac', value: 'csvMac' },
    ]),
  ])

const hiddenParts = () => [
  toggle('hideIndex', 'Hide Index'),
  toggle('hideHeaders', 'hideHeaders'),
  toggle('hideColumnNames', 'hideColumnNames'),
]
