/** Values as people read them: in rows, forms and reports, in tables of lines, chips and one-line summaries. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { valueOfField, valuesOf } from 'core/utils/vyx-utility/record-values'
import { type FieldDef, type StoredFieldType, typeOf } from 'core/utils/vyx-utility/records'
import { formatBusinessDate } from './business-date'
import { getCheckboxValues } from './checkbox-values'
import { displayFilters } from './filters'
import { findOption, knownOptions, type Option, optionKey } from './options'

type Members = Record<string, unknown>
type TextOf = (field: FieldDef, value: any, timezone?: string) => unknown

/** One line of text for a value of any type; empty for none. */
export function displayText(field: FieldDef, value: unknown, timezone?: string): string {
  // Zero and false are values and go on; null, undefined and the empty string end here, so the
  // entries of `textOf` need not expect them.
  if ((value ?? '') === '') return ''
  // A type without an entry is read as plain text.
  return String((textOf[typeOf(field)] ?? plainText)(field, value, timezone) ?? '')
}

/** The same for a value whose field nobody knows: its form tells what it is. */
export const valueText = (value: unknown, timezone?: string) => displayText(likelyField(value), value, timezone)

/**
 * Asks for a time and a closing Z, so a bare calendar date such as 2027-01-04 stays text.
 */
const isMoment = (value: unknown) => typeof value === 'string' && /^\d{4}-\d\d-\d\dT[\d:.]+Z$/.test(value)

/**
 * Dates are tested first and lists are sent off as text, so that the members looked at below
 * belong to a plain record. An end that is null still makes a range; one that is undefined does
 * not.
 */
function likelyField(value: unknown): FieldDef {
  if (isMoment(value) || value instanceof Date) return { type: 'date' }
  if (!vyxUtility.isObject(value) || Array.isArray(value)) return { type: 'text' }
  const { min, max, latitude, features } = value as Members
  if (min !== undefined || max !== undefined) return { type: 'range' }
  return { type: latitude !== undefined ? 'location' : features !== undefined ? 'map-marker' : 'text' }
}

/** An option or a picked record goes by its label or name. */
export function nameOf(value: unknown): string {
  if (!vyxUtility.isObject(value)) return String(value ?? '')
  const { label, text, employeeName, name, id } = value as Members
  // The first member that is not null or undefined wins, so an empty label is taken as it is and
  // ends the search.
  return String(label ?? text ?? employeeName ?? valuesOf(value).employeeName ?? name ?? id ?? '')
}

/**
 * Booleans and objects are dealt with before the format, which applies to single values. A list
 * gives the names of its entries, without the empty ones.
 */
const plainText: TextOf = ({ format }, value) => {
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  if (vyxUtility.isObject(value)) return [value].flat().map(nameOf).filter(Boolean).join(', ')
  return displayFilters().vyxFormat!(value, format)
}

const dateText =
  (format: string): TextOf =>
  (_field, value, timezone) =>
    formatBusinessDate(value, format, timezone)

const rangeFormats: Record<string, string> = { date: 'yyyy-MM-dd', 'datetime-local': 'yyyy-MM-dd HH:mm', time: 'HH:mm' }

/** Types that forms have beside the stored ones. */
type FormFieldType =
  'datetime-local' | 'time' | 'month' | 'typedrange' | 'radio' | 'autocomplete' | 'checkboxgroup' | 'checkbox' | 'grid' | 'lexpr'

const nothing: TextOf = () => ''

/**
 * `satisfies` at the end makes the compiler ask for an entry for each stored and each form type,
 * so a new type cannot be forgotten here.
 */
const textOf: Record<string, TextOf> = {
  text: plainText,
  tel: plainText,
  textarea: plainText,
  number: plainText,
  switch: plainText,
  date: dateText('dd-MM-yyyy'),
  'datetime-local': dateText('dd-MM-yyyy HH:mm'),
  time: dateText('HH:mm'),
  month: dateText('MM-yyyy'),
  // The number of dots is fixed, so the length of the password does not show.
  password: () => '••••••',
  range(field, value: Members, timezone) {
    const format = rangeFormats[field.rangeType ?? '']
    // A known range type formats both ends. Without one, an end that looks like a moment is shown
    // as a day and anything else as it stands, so 0 and 5 give "0 - 5".
    const end = (each: unknown) => (format || isMoment(each) ? formatBusinessDate(each, format ?? rangeFormats.date, timezone) : each)
    return [value.min, value.max].filter(isFilled).map(end).join(' - ')
  },
  // Dates carry no unit. Otherwise the unit is the text of the matching type: with { value: 'kg',
  // text: 'Kilos' } the ends 2 and 5 give "2 - 5 Kilos".
  typedrange({ data }, { type, userMin, userMax }: Members, timezone) {
    const types = ((data as Members | undefined)?.type ?? []) as { value: unknown; text?: string }[]
    const isDate = type === 'date' || type === 'datetime-local'
    const ends = [userMin, userMax].filter(isFilled).map((end) => (isDate ? formatBusinessDate(end, 'dd-MM-yyyy', timezone) : end))
    const unit = isDate ? undefined : types.find(({ value }) => value === type)?.text
    return [ends.join(' - '), unit].filter(Boolean).join(' ')
  },
  select: (field, value) =>
    [value]
      .flat()
      .map((each) => optionText(field, each))
      .join(', '),
  // A value that matches no option is shown as stored.
  radio: ({ data }, value) => (data as Members[] | undefined)?.find((option) => option.value === value)?.text ?? value,
  docpicker: pickedNames,
  autocomplete: pickedNames,
  categories: (_field, value) => [value].flat().join(' › '),
  // Goes by the order of the definition, and a box counts as ticked only when exactly true is
  // stored for it.
  checkboxgroup: (field, value: Members) =>
    checkOptions(field)
      .filter((option) => value[option.value] === true)
      .map(({ text }) => text)
      .join(', '),
  // Compares with what the definition stores for a tick, which need not be true: where the data is
  // the text "A", a stored "A" reads Yes.
  checkbox: ({ data }, value) => (value === getCheckboxValues(data).value.trueValue ? 'Yes' : 'No'),
  // Lines and columns run into one flat list, so two lines read "Qty:2, Rate:5, Qty:3, Rate:4".
  // Columns that are lists themselves are left out.
  recordset: ({ recordDef }, lines: Members[], timezone) =>
    lines
      .flatMap((line) =>
        (recordDef ?? []).filter((column) => typeOf(column) !== 'recordset').map((column) => [column, line[column.id!]] as const),
      )
      .map(([column, value]) => `${column.label}:${displayText(column, value, timezone)}`)
      .join(', '),
  // The columns of a sheet, of which some are hidden.
  grid: (_field, columns: Members[]) =>
    columns
      .filter(({ visible }) => visible !== false)
      .map(nameOf)
      .join(', '),
  media: (_field, files) => filesText([files].flat()),
  location: (_field, { latitude, longitude }: Members) => [latitude, longitude].filter(isFilled).join(', '),
  'map-marker': (_field, { features }: { features?: { properties?: Members }[] }) => features?.[0]?.properties?.name ?? 'Marked on the map',
  lexpr: (_field, value) => (value as Members).data ?? value,
  mapRoute: nothing,
  link: nothing,
} satisfies Record<StoredFieldType | FormFieldType, TextOf>

/**
 * Zero and false count as filled, which keeps a latitude of 0 or a lower end of 0 in the text.
 */
const isFilled = (value: unknown) => (value ?? '') !== ''

/** A stored key is looked up among the options of the definition. */
export function optionText(field: FieldDef, option: unknown): string {
  // A key that is not found among the options stays as it is and is shown itself.
  const chosen = vyxUtility.isObject(option) ? option : (findOption(field, knownOptions(field), option) ?? option)
  if (!vyxUtility.isObject(chosen)) return String(chosen ?? '')
  const text = vyxUtility.getObjectValueByKey(chosen, field.textField || 'text')
  // An option without its text field goes by its name, and failing that by its key.
  return isFilled(text) ? String(text) : nameOf(chosen) || String(optionKey(field, chosen as Option) ?? '')
}

/**
 * Values become strings because `checkboxgroup` uses them as keys into the stored record.
 */
export function checkOptions({ data, textField, valueField }: FieldDef): { text: string; value: string }[] {
  if (!Array.isArray(data)) return []
  return data.map((option) => ({
    text: String(vyxUtility.getObjectValueByKey(option, textField || 'text') ?? ''),
    value: String(vyxUtility.getObjectValueByKey(option, valueField || 'value')),
  }))
}

/**
 * Names are listed only if every file has one. A mixed list is counted instead, so that no file
 * goes missing from the text.
 */
function filesText(files: unknown[]): string {
  const names = files.map((file) => (vyxUtility.isObject(file) ? (file as Members).name : undefined)).filter(isFilled)
  return names.length === files.length ? names.join(', ') : files.length === 1 ? '1 file' : `${files.length} files`
}

const shortLength = 20

/** The ids of the fields that a picker shows of each record. */
export function shownFieldIds({ textFields }: FieldDef): string[] {
  // Fields must be marked with exactly true; with none marked, the name is shown.
  const ids = Object.keys(textFields ?? {}).filter((id) => textFields![id] === true)
  return ids.length > 0 ? ids : ['name']
}

/**
 * The definitions of the shown fields are not at hand, so `valueText` judges each value by its
 * form. Empty values are dropped, and a record left with nothing goes by `nameOf`.
 */
function pickedNames(field: FieldDef, picked: unknown, timezone?: string): string {
  const nameIn = (row: object) => shownFieldIds(field).map((id) => valueText(memberOf(row, id), timezone))
  return pickedList(picked)
    .map((row) => (vyxUtility.isObject(row) ? nameIn(row).filter(Boolean).join('/') || nameOf(row) : row))
    .join(', ')
}

/** One text for each picked record, as short as several beside each other have to be. */
export function pickedTexts(field: FieldDef, picked: unknown, shownFields?: FieldDef[], timezone?: string): string[] {
  const rows = pickedList(picked)
  return rows.map((row) => {
    if (!vyxUtility.isObject(row)) return String(row)
    const shown = shownFields?.map((each) => pickedValue(row, each, timezone))
    // Definitions handed in by the caller take the place of the field's own `textFields`, and
    // their values are then shown by type.
    const texts = shown ?? shownFieldIds(field).map((id) => valueText(memberOf(row, id), timezone))
    // Counts the texts over all records: one record with one field stays whole, while two fields
    // or two records have each text cut by itself.
    return (rows.length * texts.length > 1 ? texts.map(shorten) : texts).join('/') || nameOf(row)
  })
}

/** The value of one shown field of a picked record, in full. */
export function pickedValue(row: object, shownField: FieldDef, timezone?: string): string {
  return displayText(shownField, valueOfField(row, shownField) ?? memberOf(row, shownField.id!), timezone)
}

/**
 * A member of the record itself comes before a custom field of the same id.
 */
const memberOf = (row: object, id: string) =>
  (row as Members)[id] ?? vyxUtility.getObjectValueByKey(row, ['attributes', 'customFields', id])

/** The picked records as a list, whatever was stored. */
export const pickedList = (value: unknown) =>
  (value ?? '') === '' ? [] : ([value].flat() as (Record<string, unknown> | string | number)[])

const shorten = (text: string) => (text.length > shortLength ? `${text.slice(0, shortLength)}...` : text)

/** What a sheet holds, on one line: "Name : Ravi | Active | Cities: Pune". */
export function summaryText(values: unknown, fields: FieldDef | FieldDef[] | null | undefined, path = ''): string {
  const parts = [fields ?? []].flat().flatMap((field) => {
    // A field's own path counts from the root and overrides the prefix: with the path "a" the
    // field "b" is read at "a.b", unless it names its own place.
    const place = field.path || (path ? `${path}.${field.id}` : field.id)
    const value = vyxUtility.getObjectValueByKey<any>(values, place)
    // Missing values and empty records are skipped. A Date is exempt from the test for empty
    // records.
    if ((value ?? null) === null || (vyxUtility.isObject(value) && !(value instanceof Date) && !vyxUtility.isObjectDirty(value))) return []
    return summaryPart(field, value) ?? []
  })
  return parts.join(' | ')
}

/**
 * Returning undefined leaves the field out of the line, without a stray separator.
 */
function summaryPart(field: FieldDef, value: any): string | undefined {
  const { label, data } = field
  const type = typeOf(field)
  if (type.includes('propertysheet')) return label
  if (type === 'checkboxgroup') {
    const ticked = Object.keys(value).filter((key) => value[key])
    return ticked.length > 0 ? `${label}: ${ticked.join(', ')}` : undefined
  }
  if (type === 'typedrange' && vyxUtility.isObject(value)) {
    // Each filled member is written with its name, as in "Load:- type: kg, min: 2".
    const ends = (['type', 'min', 'max'] as const).filter((name) => isFilled((value as Members)[name]))
    return ends.length > 0 ? `${label}:- ${ends.map((name) => `${name}: ${(value as Members)[name]}`).join(', ')}` : undefined
  }
  // A ticked box or switch is told by its label alone, and one that is not ticked leaves nothing.
  if (type === 'checkbox' || typeof value === 'boolean') return value === getCheckboxValues(data).value.trueValue ? label : undefined
  if (type === 'recordset') return undefined
  if (type === 'select')
    return `${label} : ${[value]
      .flat()
      .map((each) => (each as Members)?.value ?? optionText(field, each))
      .join(', ')}`
  // Strings are cut to ten characters to keep the line short; other values are shown by their
  // type.
  return `${label} : ${typeof value === 'string' ? displayFilters().vyxTruncate!(value, 10) : displayText(field, value)}`
}
