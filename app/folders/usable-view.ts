import type { FilterValues } from 'app/data/filter-values'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { deleteObjectByPath, getObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { idOf } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { parse } from 'expressions/parse'

/** Takes out what no list can be asked for. A saved view that holds such values would close the folder. */
export function dropUnusable(fields: FieldDef[], values: FilterValues) {
  const numbers = fields.filter(({ type }) => type === 'number').map(fieldPath)
  for (const path of numbers) if (!isNumeric(getObjectValueByKey(values, path))) deleteObjectByPath(values, path)
  if (!isReadable(values.brixel)) delete values.brixel
  // The field may have been deleted since the view was saved.
  const order = (values.orderBy as { value?: unknown } | undefined)?.value ?? values.orderBy
  if (order && !fields.some((field) => [field.id, fieldPath(field)].includes(order as string))) delete values.orderBy
}

/** One number or several, also as picked records. */
const isNumeric = (value: unknown) => [value].flat().every((each) => Number.isFinite(Number(idOf(each) ?? 0)))

function isReadable(condition: unknown): boolean {
  try {
    return Boolean(parse(String(condition ?? '')))
  } catch {
    return false
  }
}
