/** The options of a select with their labels, in groups. */
import { cells } from 'core/brxl/components/resources/field-previews'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { expandFieldTemplate, renderMarkupText } from 'core/utils/vyx-template'
import { optionText } from 'core/utils/vyx-template/display-text'
import { isListOption, type Option, optionKey } from 'core/utils/vyx-template/options'
import { vyxUtility } from 'core/utils/vyx-utility'
import { grouped } from 'core/utils/vyx-utility/grouped'

interface ShownOption {
  /** Identifies it among the others. */
  key: string
  label: string
  /** What a choice stores. */
  value: unknown
}

interface OptionGroup {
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

/** A cell template of the field's own makes an option read as its value would in a grid. */
function labelMaker(field: FieldDef): (row: Option) => string {
  const shown = isListOption(field) ? { ...field, textField: splitTextField(field)[1] } : field
  const plain = (row: Option) => optionText(shown, row)
  const { cellTemplate, dataExpr, primaryFilterId, source } = field
  const keepsText = primaryFilterId && Array.isArray(source?.data)
  if (!cellTemplate || cellTemplate === cells.select || keepsText || dataExpr) return plain
  const id = field.id ?? ''
  const markup = expandFieldTemplate(cellTemplate, { ...shown, path: id, textField: shown.textField || 'text' })
  return (row) => {
    try {
      // In a filter the id is the path of a column.
      const record = {}
      vyxUtility.setObjectValueByKey(record, id, row)
      return renderMarkupText(markup, { row: record })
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
