import { readSettings } from 'core/brxl/components/settings'
import type { DoctypeArgs, FieldDef, FolderRow, ReferencePath, VyxDoctypes } from '../types'

export interface FolderReferences {
  referencePaths: ReferencePath[]
  referencedBy: ReferencePath[]
}

/**
 * Where the records of each folder hold picked records, and where those of others hold this folder's. After a change only the
 * fields of the `changed` folders are read; the rows of all others tell what was found before.
 */
export function folderReferences(doctypes: VyxDoctypes, args: DoctypeArgs, changed?: string[]): Record<string, FolderReferences> {
  const rows = readSettings<FolderRow>(args, 'folders', 'folder')
  const query = doctypes.queryDoctype(args)
  const found = new Map(
    Object.entries(rows).map(([id, { customField, referencePaths: known }]) => {
      const read = () =>
        (query<FieldDef[]>(id, [{ customFields: 1 }]) ?? []).flatMap((field) => referencesOf(field, customField?.[field.id ?? '']))
      const referencePaths = known && changed && !changed.includes(id) ? known : read()
      return [id, { referencePaths, referencedBy: [] as ReferencePath[] }]
    }),
  )
  for (const [id, { referencePaths }] of found) {
    for (const path of referencePaths) found.get(path.doctypeId ?? '')?.referencedBy.push({ ...path, doctypeId: id })
  }
  return Object.fromEntries(found)
}

function referencesOf(field: FieldDef, stored?: FieldDef | null): ReferencePath[] {
  const { type, path = '' } = field
  if (type !== 'recordset') return toFolder(field, stored, { type: 'docpicker', path })
  return (field.recordDef ?? []).flatMap((column) => {
    const definition = stored?.recordDef?.find((each) => each?.id === column.id)
    return toFolder(column, definition, { type: 'recordset', rsPath: path, path: `${path}[{rowIndex}].${column.id}` })
  })
}

/** The folder that a picker names itself counts before that of its data source. */
function toFolder(field: FieldDef, stored: FieldDef | null | undefined, reference: ReferencePath): ReferencePath[] {
  const doctypeId = stored?.doctypeId || field.doctypeId
  return field.type === 'docpicker' && doctypeId ? [{ ...reference, doctypeId }] : []
}
