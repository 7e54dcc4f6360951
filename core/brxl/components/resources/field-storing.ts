/** What is stored of a field: its label and the keys that its type keeps. */
import type { FieldDef, StoredFieldType } from 'core/utils/vyx-utility/records'

const commonKeys = [
  'id',
  'type',
  'includeInReports',
  'includeInFilters',
  'displayOrder',
  'readonlyExpr',
  'overrideExpr',
  'defaults',
  'visible',
  'visibleExpr',
  'validExpr',
  'validFailMsg',
  'partial',
]

const typeKeys: Record<StoredFieldType, string[]> = {
  tel: ['expr'],
  text: ['expr'],
  password: ['expr'],
  textarea: ['expr'],
  date: ['allowNullValue', 'expr'],
  number: ['expr', 'isAutoIncrement', 'format'],
  range: ['rangeType'],
  switch: [],
  'map-marker': [],
  mapRoute: [],
  location: [],
  select: [
    'expr',
    'valueField',
    'textField',
    'absolute',
    'datasource',
    'preload',
    'notnull',
    'targetBusinessId',
    'cellTemplate',
    'allowMultiple',
    'dataExpr',
  ],
  categories: ['categories'],
  media: ['disableAttachments'],
  docpicker: [
    'allowMultipleSelection',
    'allowSelectAll',
    'valueField',
    'primaryFilterId',
    'absolute',
    'readonly',
    'allowTextFieldEdit',
    'datasource',
    'preload',
    'targetBusinessId',
    'cellTemplate',
    'overrideFields',
    'textFields',
  ],
  recordset: ['expr', 'recordDef'],
  link: ['src', 'dest', 'txnId', 'inputs', 'filters', 'conditions'],
}

/** The keys that an editor of this type decides about. */
export function storedKeys(type: string | undefined): string[] {
  const known = type !== undefined && Object.hasOwn(typeKeys, type)
  return ['label', ...commonKeys, ...(known ? typeKeys[type as StoredFieldType] : [])]
}

/** By type: the definition to store for the values of the field editor. */
export const resourceInstances = Object.fromEntries(
  Object.keys(typeKeys).map((type) => [type, (values: FieldDef) => storedDefinition(type, values)]),
) as Record<StoredFieldType, (values: FieldDef) => FieldDef>

function storedDefinition(type: string, values: FieldDef): FieldDef {
  if (!values.label) throw new Error('control instance malformed, label not found')
  const typed: Record<string, unknown> = values.type === 'picker' ? { ...values, type: values.pickertype } : values
  const kept = storedKeys(type).map((key) => [key, typed[key]])
  return Object.fromEntries(kept.filter(([, value]) => value !== undefined && value !== null))
}
