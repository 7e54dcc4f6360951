/** The column filters of a sheet. A column is narrowed by the filter that the folder's filter page has for it. */
import type { FilterValues } from 'app/data/filter-values'
import { listName } from 'app/data/folder-ref'
import type { Folder } from 'app/data/folder-service'
import type { Row } from 'app/data/vyx-rowset'
import { typeOf } from 'app/forms/field-list'
import { pickedFolder } from 'app/forms/picked-folder'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { displayText, pickedList } from 'core/utils/vyx-template/display-text'
import { clone, isObject } from 'core/utils/vyx-utility/objects'
import { getObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { shallowReactive } from 'vue'
import { valueTexts } from './grid-columns'
import type { GridColumn, GridRow } from './types'

const filteredTypes = ['number', 'select', 'text', 'textarea', 'label', 'date', 'docpicker']
const pickers = ['docpicker', 'autocomplete']

/** The filters of a folder by the field that they narrow. */
export function columnFilters(folder: Folder): ReadonlyMap<string, FieldDef> {
  return new Map(folder.filters().map((filter) => [fieldPath(filter), filter]))
}

export function filterOf({ field, isLocalFilter }: GridColumn, filters: ReadonlyMap<string, FieldDef>): FieldDef | undefined {
  return field && !isLocalFilter && filteredTypes.includes(typeOf(field)) ? filters.get(fieldPath(field)) : undefined
}

/** What a head shows of its filter; nothing where none is set. */
export function filterText(folder: Folder, filter: FieldDef, values: FilterValues): string {
  const value = valueOfField(values, filter)
  return isObject(value) && Object.keys(value).length === 0 ? '' : valueTexts(folder, filter)(value)
}

/** In a list narrowed to one customer, every row has this customer. */
export const isFixedByFilter = (field: FieldDef, filters: ReadonlyMap<string, FieldDef>, values: FilterValues) =>
  pickers.includes(typeOf(field)) && filters.has(fieldPath(field)) && pickedList(valueOfField(values, field)).length > 0

/** New rows begin with what the list is narrowed to, as far as that can be a value: a month or a range cannot. */
export function valuesOfFilters(
  folder: Folder,
  columns: readonly GridColumn[],
  filters: ReadonlyMap<string, FieldDef>,
  values: FilterValues,
): [path: string, value: unknown][] {
  return columns.flatMap(({ field }) => {
    const filter = field && filters.get(fieldPath(field))
    const value = filter && valueOfField(values, filter)
    if (!filter || (value ?? '') === '' || typeOf(filter) !== typeOf(field) || fieldPath(field) === 'id') return []
    const own = pickers.includes(typeOf(field)) ? pickedRecord(folder, field, value) : plainValue(field, value)
    return own === undefined ? [] : [[fieldPath(field), own] as [string, unknown]]
  })
}

function plainValue(field: FieldDef, value: unknown): unknown {
  if (Array.isArray(value) && !field.allowMultiple) return value.length === 1 ? clone(value[0]) : undefined
  return isObject(value) && !Array.isArray(value) && typeOf(field) !== 'select' ? undefined : clone(value)
}

/** Links and saved views hold ids alone. */
function pickedRecord(folder: Folder, field: FieldDef, value: unknown): Row[] | undefined {
  const [first] = pickedList(value)
  if (first === undefined) return undefined
  if (typeof first === 'object') return [clone(first)]
  const { services } = folder
  const list = pickedFolder(services, field, { record: {}, folder })
  const known = list && services.vyxRowset.getRowByKey(listName(list.ref), 'id', first)
  return [known ?? { id: first, name: String(first) }]
}

/** What is typed over columns whose filter hides rows on the screen. */
export function createLocalFilters(columns: () => readonly GridColumn[]) {
  const typed = shallowReactive(new Map<string, string>())
  return {
    of: ({ id }: GridColumn) => typed.get(id) ?? '',
    set({ id }: GridColumn, text: string) {
      if (text) typed.set(id, text)
      else typed.delete(id)
    },
    pass({ record }: GridRow): boolean {
      for (const { id, field } of columns()) {
        const text = typed.get(id)
        if (text && field && !hasWords(field, record, text)) return false
      }
      return true
    },
  }
}

/** Whether a row has all typed words, in any order and case. Only the folder's own fields are looked at, of a picker the first record. */
function hasWords(field: FieldDef, record: Row, typed: string): boolean {
  const value = getObjectValueByKey(record, `attributes.customFields.${field.id}`)
  if ((value ?? null) === null) return false
  const text = pickers.includes(typeOf(field)) ? pickedWords(field, value) : isObject(value) ? displayText(field, value) : String(value)
  return (
    text !== undefined &&
    typed
      .toLowerCase()
      .split(' ')
      .every((word) => text.toLowerCase().includes(word))
  )
}

function pickedWords({ textFields }: FieldDef, value: unknown): string | undefined {
  const [row] = pickedList(value) as Row[]
  if (!row) return undefined
  const ids = Object.keys(textFields ?? {}).filter((id) => textFields![id] === true)
  return ids
    .flatMap((id) => [row[id], getObjectValueByKey(row, `attributes.customFields.${id}`)].filter((each) => (each ?? null) !== null))
    .join(' ')
}
