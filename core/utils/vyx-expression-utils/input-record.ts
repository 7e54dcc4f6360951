/** The inputs and filters of a link as a prefilled record: `site = customerId; status = "open"`. */
import { clone } from 'core/utils/vyx-utility/objects'
import { getObjectValueByKey, setObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { type AssignmentNode, parse } from 'expressions/parse'
import { columnsOf, constantText, customPath, type FieldLibrary, fieldsById } from './field-places'

export type RecordExporter = (
  inputs: unknown,
  sourceDoctypeId: string,
  destinationDoctypeId: string,
  source: unknown,
) => Record<string, unknown>

export function recordExporter(library: FieldLibrary): RecordExporter {
  return (inputs, sourceDoctypeId, destinationDoctypeId, source) => {
    const record: Record<string, unknown> = {}
    if (typeof inputs !== 'string' || inputs === '') return record
    const sourceColumns = columnsOf(library, sourceDoctypeId)
    const columns = columnsOf(library, destinationDoctypeId)
    const fields = fieldsById(library, destinationDoctypeId)

    const fill = ({ left, right }: AssignmentNode): void => {
      const field = left.value
      const picked = fields.get(field)?.type === 'docpicker'
      if (right.type === 'Operand') {
        const text = constantText(right.value)
        place(field, picked && !columns.has(field) ? [text] : text)
      } else if (right.type === 'Identifier') {
        const value = sourceValue(right.value, picked)
        place(field, columns.has(field) && Array.isArray(value) ? value[0] : value)
      }
    }
    // The new record shares nothing with its source, whose lists a form would otherwise change.
    const sourceValue = (name: string, picked: boolean): unknown => {
      if (!sourceColumns.has(name)) return clone(getObjectValueByKey(source, customPath(name)))
      const value = clone(getObjectValueByKey(source, name))
      return picked && value !== null && value !== undefined ? [value] : value
    }
    const place = (field: string, value: unknown): void => {
      setObjectValueByKey(record, columns.has(field) ? field : customPath(field), value)
    }

    for (const statement of parse(inputs)) if (statement.type === 'AssignmentOperator') fill(statement)
    return record
  }
}
