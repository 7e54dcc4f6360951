/** Two small folders, `orders` and `employees`, that stand in for the doctype library in tests of the language. */
import type { DoctypeArgs, FieldDef } from 'core/utils/vyx-utility/records'
import type { DoctypeLibrary } from 'expressions/run/doctype-library'

const custom = (id: string, type: string, more: Partial<FieldDef> = {}): FieldDef => ({
  id,
  type,
  path: `attributes.customFields.${id}`,
  displayOrder: 1,
  ...more,
})

const picker = (id: string, doctypeId: string): FieldDef => custom(id, 'docpicker', { source: { doctypeId } })

/** Fields of every record's own row. */
const rowFields: FieldDef[] = [
  { id: 'id', type: 'number', displayOrder: -4 },
  { id: 'txnDate', type: 'date', displayOrder: -3 },
  { id: 'name', type: 'text', displayOrder: -2 },
  { id: 'createdBy', type: 'docpicker', displayOrder: -1, source: { doctypeId: 'employees' } },
]

export const sampleFolders: Record<string, FieldDef[]> = {
  orders: [
    ...rowFields,
    custom('amount', 'number'),
    custom('remarks', 'textarea'),
    custom('dueDate', 'date'),
    custom('urgent', 'switch'),
    custom('status', 'select', { source: { data: [{ id: 'open', label: 'Open' }] } }),
    custom('period', 'range', { rangeType: 'date' }),
    picker('employeeId', 'employees'),
    custom('lines', 'recordset', {
      recordDef: [
        { id: 'item', type: 'text' },
        { id: 'qty', type: 'number' },
        { id: 'rate', type: 'number' },
        { id: 'checkedBy', type: 'docpicker', source: { doctypeId: 'employees' } },
      ],
    }),
  ],
  employees: [
    ...rowFields,
    custom('city', 'text'),
    custom('salary', 'number'),
    custom('joinDate', 'date'),
    picker('managerId', 'employees'),
  ],
}

export const sampleLibrary: DoctypeLibrary = {
  getBsettings:
    ({ bsettings, businessId }: DoctypeArgs) =>
    (application, type, id = businessId) =>
      (bsettings?.[application]?.[type]?.[String(id)] ?? {}) as Record<string, unknown>,
  getDocTemplateId: () => () => 'tracking',
  queryDoctype: () => (doctypeId, query) => {
    if ('serverConfig' in query[0]) return { schema: 'applications', table: 'docs' }
    return 'fields' in query[0] ? (sampleFolders[doctypeId] ?? null) : null
  },
}
