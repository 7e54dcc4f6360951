/** The options of a select with their labels, in groups. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { expandFieldTemplate, renderMarkupText } from 'core/utils/vyx-template'
import { vyxUtility } from 'core/utils/vyx-utility'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { isListOption, type Option, optionKey } from './options'

export interface ShownOption {
  /** Identifies it among the others. */
  key: string
  label: string
  /** What a choice stores. */
  value: unknown
}

export interface OptionGroup {
  label?: string
  options: ShownOption[]
}

export function shownOptions(field: FieldDef, rows: readonly Option[]): OptionGroup[] {
  const labelOf = labelMaker(field)
  const shown = (row: Option): ShownOption => {
    const key = String(isListOption(field) ? row.id : optionKey(field, row))
    return { key, label: labelOf(row), value: isListOption(field) ? row.id : row }
  }
  const groups = grouped(offered(field, rows), ({ groupby }) => groupby as string | undefined)
  return [...groups].map(([label, options]) => ({ label, options: options.map(shown) }))
}

/** With a text field such as "locations.city" the lines of a list in the first row are offered, by their position. */
function offered(field: FieldDef, rows: readonly Option[]): readonly Option[] {
  if (!isListOption(field)) return rows
  const [list] = splitTextField(field)
  const { path } = field.source ?? {}
  const [first] = rows
  const lines = path
    ? vyxUtility.getObjectValueByKey(first, `${path}.${list}`)
    : (first?.[list] ?? vyxUtility.getObjectValueByKey(first, `attributes.customFields.${list}`))
  return Array.isArray(lines) ? lines.map((line, id) => ({ ...line, id })) : []
}

/** A cell template makes an option read as its value would in a list. */
function labelMaker(field: FieldDef): (row: Option) => string {
  const textField = isListOption(field) ? splitTextField(field)[1] : field.textField || 'text'
  const plain = (row: Option) =>
    String(vyxUtility.getObjectValueByKey(row, textField) ?? row.label ?? row.name ?? row.text ?? optionKey(field, row) ?? '')
  const keepsText = field.primaryFilterId && Array.isArray(field.source?.data)
  if (!field.cellTemplate || keepsText || field.dataExpr) return plain
  const id = field.id ?? ''
  const markup = expandFieldTemplate(field.cellTemplate, { ...field, path: id, textField })
  return (row) => {
    try {
      return renderMarkupText(markup, { row: { [id]: row } })
    } catch {
      // The stored text cannot be read; the option still can.
      return plain(row)
    }
  }
}

const splitTextField = ({ textField = '' }: FieldDef) => {
  const dot = textField!.indexOf('.')
  return [textField!.slice(0, dot), textField!.slice(dot + 1)] as const
}
