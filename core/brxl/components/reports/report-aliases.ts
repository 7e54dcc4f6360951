/** Whose fields a report can show beside those of its folder: picked records, and the lines of lists. */
import { askFolder } from 'core/brxl/components/ask-folder'
import type { DoctypeArgs, FieldDef, ReferencePath, VyxDoctypes } from 'core/lib/vyx-doctypes'
import type { AliasDef } from 'expressions/compile/sql'
import { keptPerSettings } from '../settings'

/** What stands at a path such as "employeeId.beltNoPicker". */
interface ReportAlias extends AliasDef {
  /** Where the record or the list is stored, counted from what `alias` leads to. */
  tokens: string[]
  /** The path of the record or line that holds it. None for the report's own record. */
  alias?: string | null
}

export type AliasTable = Record<string, ReportAlias>

const deepest = 2
const kept = keptPerSettings<AliasTable>()

/** The folder, what its records pick, and what those pick. The table is shared: copy it before a compiler marks its entries. */
export function reportAliases(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string): AliasTable {
  return kept(args, folderId, () => walk(doctypes, args, { folderId, depth: 0, table: {} }))
}

interface Place {
  folderId: string
  depth: number
  /** The path that leads here. */
  prefix?: string
  table: AliasTable
}

function walk(doctypes: VyxDoctypes, args: DoctypeArgs, { folderId, depth, prefix, table }: Place): AliasTable {
  const add = (path: string, alias: ReportAlias) => {
    if (!Object.hasOwn(table, path)) table[path] = alias
  }
  const fields = askFolder<FieldDef[]>(doctypes, args, folderId, 'fields', { selTxn: 'filter' }) ?? []
  for (const { id = '', path, type } of fields) {
    if (type !== 'recordset') continue
    const tokens = path ? path.split('.') : [id]
    add(joined(prefix, id), { doctypeId: folderId, aliasType: 'recordset', recId: id, tokens, alias: prefix })
  }
  for (const reference of doctypes.getReferencePaths(args)(folderId) ?? []) {
    if (!reference.doctypeId) continue
    const { listId, pickerId, tokens } = placeOf(reference)
    const path = joined(prefix, listId, pickerId)
    const alias = path.includes('.') ? path.slice(0, path.lastIndexOf('.')) : null
    add(path, { doctypeId: reference.doctypeId, aliasType: 'docpicker', tokens, alias })
    if (depth < deepest) walk(doctypes, args, { folderId: reference.doctypeId, depth: depth + 1, prefix: path, table })
  }
  return table
}

function placeOf({ type, path }: ReferencePath): { listId?: string; pickerId: string; tokens: string[] } {
  const whole = path.replace(/\[\s*\{rowIndex\}\s*\]/g, '')
  const steps = whole.replaceAll('attributes.customFields.', '').split('.')
  if (type !== 'recordset') return { pickerId: steps[0], tokens: whole.split('.') }
  const [listId, pickerId] = steps
  return { listId, pickerId, tokens: [pickerId] }
}

const joined = (...steps: (string | undefined)[]) => steps.filter(Boolean).join('.')
