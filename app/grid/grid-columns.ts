/** The columns of a folder's sheet, and what their cells show. */

import type { FilterValues } from 'app/data/filter-values'
import type { Folder } from 'app/data/folder-service'
import type { Row } from 'app/data/vyx-rowset'
import { isShown, typeOf } from 'app/forms/field-list'
import { withNames } from 'app/forms/field-texts'
import { pickedFolder, shownFields } from 'app/forms/picked-folder'
import { createRowFilters } from 'app/lists/row-filters'
import { defaultsOfType } from 'core/brxl/components/resources/resource-definitions'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { expandFieldTemplate, renderMarkupText } from 'core/utils/vyx-template'
import { displayText, nameOf, pickedList, pickedValue } from 'core/utils/vyx-template/display-text'
import { getObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import type { GridColumn } from './types'

/** One column of a saved view. */
interface ChosenColumn {
  id: string
  label?: string
  visible?: boolean
  cellFreeze?: boolean
}

const withoutColumn = ['link', 'password', 'hidden']
const widths: Record<string, number> = { date: 170, range: 200 }

/** Those that the view chose, in its order; else all fields of the folder. */
export function gridColumns(folder: Folder, { gridCols }: FilterValues): GridColumn[] {
  const fields = (folder.ask<FieldDef[]>('fields') ?? []).filter((field) => isShown(field) && !withoutColumn.includes(typeOf(field)))
  const chosen = chosenColumns(gridCols)
  if (chosen.length === 0) return fields.map((field) => columnOf(field, field.cellFreeze))
  const byId = new Map(fields.map((field) => [field.id, field]))
  return chosen.flatMap(({ id, visible, cellFreeze }) => {
    const field = visible === false ? undefined : byId.get(id)
    return field ? [columnOf(field, cellFreeze)] : []
  })
}

export const chosenColumns = (gridCols: unknown): ChosenColumn[] =>
  Array.isArray(gridCols) ? gridCols.filter((column) => typeof column?.id === 'string') : []

const columnOf = (field: FieldDef, isFrozen?: boolean): GridColumn => ({
  id: field.id!,
  label: field.label ?? field.id!,
  field,
  width: widths[typeOf(field)],
  frozen: isFrozen ? 'left' : undefined,
})

/** Makes the texts of a column. A template that is not that of the type was written for this field. */
export function cellTexts(folder: Folder, field: FieldDef): (record: Row) => string {
  const { timezone } = folder.services.vyxShell.getEnv()
  const textOf = valueTexts(folder, field)
  const plain = (record: Row) => textOf(valueOfField(record, field))
  const { cellTemplate } = field
  if (!cellTemplate || cellTemplate === defaultsOfType(field.type)?.cellTemplate) return plain
  const markup = expandFieldTemplate(cellTemplate, { ...field, path: field.id })
  const filters = createRowFilters(folder)
  return (record) => {
    try {
      return renderMarkupText(markup, { row: placeOf(field, record) }, { timezone, filters })
    } catch {
      // The stored text cannot be read; the value still can.
      return plain(record)
    }
  }
}

/** A cell has room for whole names, which are cut short elsewhere. */
export function valueTexts(folder: Folder, field: FieldDef): (value: unknown) => string {
  const { services } = folder
  const { timezone } = services.vyxShell.getEnv()
  if (!['docpicker', 'autocomplete'].includes(typeOf(field))) return (value) => displayText(field, value, timezone)
  const picked = pickedFolder(services, field, { record: {}, folder })
  const shown = shownFields(picked, field)
  const named = withNames(picked)
  const nameOfRow = (row: object) => named(shown.map((each) => pickedValue(row, each, timezone)).join('/') || nameOf(row), row)
  return (value) =>
    pickedList(value)
      .map((row) => (typeof row === 'object' ? nameOfRow(row) : String(row)))
      .join(', ')
}

/** The part of a record that holds the field: templates call it "row". */
function placeOf(field: FieldDef, record: Row): Row {
  const path = fieldPath(field)
  const end = path.lastIndexOf('.')
  return (end < 0 ? record : getObjectValueByKey<Row>(record, path.slice(0, end))) ?? {}
}

const byValue = ['number', 'date', 'datetime-local', 'time', 'month', 'week']

/** Numbers and dates by their value, everything else by the text that the cell shows; what is empty comes last either way. */
export function cellOrder(field: FieldDef, textOf: (record: Row) => string) {
  const isOrdered = byValue.includes(typeOf(field)) || field.id === 'id'
  const keyOf = (record: Row) => (isOrdered ? orderValue(valueOfField(record, field)) : textOf(record))
  return (one: Row, other: Row, isDescending = false): number => {
    const last = isDescending ? -1 : 1
    const [ours, theirs] = [keyOf(one), keyOf(other)]
    if (ours === theirs) return 0
    if (ours === '') return last
    if (theirs === '') return -last
    return typeof ours === 'string' && typeof theirs === 'string' ? collator.compare(ours, theirs) : ours < theirs ? -1 : 1
  }
}

const collator = new Intl.Collator(undefined, { numeric: true })

function orderValue(value: unknown): number | string {
  if ((value ?? '') === '') return ''
  const number = typeof value === 'number' ? value : Number(value)
  return Number.isNaN(number) ? new Date(value as string).getTime() || String(value) : number
}
