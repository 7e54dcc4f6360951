/** The entries of a list field. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { overridesOf, overridesWithoutLine } from './document-overrides'
import { typeOf } from './field-list'
import type { RecordForm, Row } from './record-form'
import { overridesPath } from './sent-values'

/** A list inside an entry that has no columns of its own holds entries of the same kind. */
export function lineColumns({ recordDef, pathField }: FieldDef): FieldDef[] {
  const columns = recordDef ?? []
  return columns.map((column) =>
    typeOf(column) === 'recordset' && !column.recordDef?.length ? { ...column, recordDef: columns, pathField } : column,
  )
}

/** Whether a value of an entry says anything. A rule may leave a choice of which nothing is chosen. */
export function isFilled(value: unknown): boolean {
  if (isPlainObject(value)) return Object.values(value).some(Boolean)
  return Array.isArray(value) ? value.length > 0 : Boolean(value)
}

/** What differed for the documents picked in the entry goes with it, and that of later entries moves up. */
export function removeLine(form: RecordForm, listPath: string, index: number): void {
  const lines = vyxUtility.getObjectValueByKey<Row[]>(form.record, listPath) ?? []
  const before = overridesOf(form.record)
  const after = overridesWithoutLine(before, listPath, index)
  if (!vyxUtility.isEqual(before, after)) form.write(overridesPath, after)
  form.write(
    listPath,
    lines.filter((_line, at) => at !== index),
  )
}

/** Names each entry of a tree by the way that leads to it: "A~$~B". */
export function nameTreePaths(nodes: unknown, pathField: string, parent?: string): void {
  if (!Array.isArray(nodes)) return
  for (const node of nodes as Row[]) {
    node.path = parent === undefined ? node[pathField] : `${parent}~$~${node[pathField]}`
    nameTreePaths(node.kids, pathField, String(node.path))
  }
}
