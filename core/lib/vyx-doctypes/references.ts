/** Where records refer to records of other folders. */
import { askFolder } from 'core/brxl/components/ask-folder'
import { folderRowOf, readSettings } from 'core/brxl/components/settings'
import type { ExpressionService } from 'core/utils/vyx-expression'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { DataSourceDef, DoctypeArgs, FieldDef, ReferencePath, VyxDoctypes } from './types'

/** The picked records of `record`, by the record path at which they stand. */
export function referencesOf(
  expressions: ExpressionService,
  record: Record<string, unknown>,
  paths: ReferencePath[] = [],
): Record<string, unknown[]> {
  const found = paths.flatMap((reference) => placesOf(expressions, record, reference)).map((path) => [path, valueAt(record, path)] as const)
  return Object.fromEntries(found.filter((entry): entry is [string, unknown[]] => Boolean((entry[1] as unknown[] | null)?.[0])))
}

function placesOf(expressions: ExpressionService, record: Record<string, unknown>, { type, path, rsPath }: ReferencePath): string[] {
  if (type === 'docpicker') return [path]
  const lines = type === 'recordset' && valueAt(record, rsPath)
  return Array.isArray(lines) ? Array.from(lines.keys(), linePath(expressions, path)) : []
}

/** Compiles the braces of a path such as "lines[{rowIndex}].itemId" once for all lines. */
function linePath(expressions: ExpressionService, template: string): (rowIndex: number) => string {
  const parts = template.split(/\{(.*?)\}/).map((part, index) => {
    if (index % 2 === 0) return () => part
    const transpiledFn = expressions.transpile({}, {})({ expr: part })
    return (rowIndex: number) => String(expressions.evaluate({ row: { rowIndex } }, {})({ transpiledFn }))
  })
  return (rowIndex) => parts.map((part) => part(rowIndex)).join('')
}

function valueAt(record: Record<string, unknown>, path?: string): unknown {
  return path ? vyxUtility.getObjectValueByKey(record, path) : undefined
}

/** Whether a record path walks through real fields: a position follows each picker and list that it passes. */
export function isReferencePathValid(library: VyxDoctypes, args: DoctypeArgs, doctypeId: string, path: string): boolean {
  const sources = readSettings<DataSourceDef>(args, 'resources', 'datasource')
  const steps = vyxUtility.getPathTokens(path)
  let fields = folderFields(library, args, doctypeId)

  for (let at = 0; at < steps.length; at += 2) {
    const field = fields.find(({ id }) => id === steps[at])
    if (!field) return false
    if (at === steps.length - 1) return true
    if (!/\d|\{.*\}/.test(steps[at + 1])) return false
    const folder = field.type === 'docpicker' && (field.doctypeId || sources[String(field.datasource)]?.doctypeId)
    if (folder) fields = folderFields(library, args, folder)
    else if (field.type === 'recordset') fields = field.recordDef ?? []
    else return false
  }
  return true
}

/** Only folders with settings count; anything else has no fields here. */
function folderFields(library: VyxDoctypes, args: DoctypeArgs, doctypeId: string): FieldDef[] {
  if (!folderRowOf(args, doctypeId)) return []
  return askFolder<FieldDef[]>(library, args, doctypeId, 'fields', { selTxn: 'view' }) ?? []
}
