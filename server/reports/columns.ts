/** The texts of a report's columns as SQL, with the picked records, lines and options that they read. */
import { type AliasTable, reportAliases } from 'core/brxl/components/reports/report-aliases'
import type { FieldDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { reasonOf } from 'core/utils/vyx-reports-core'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { FieldRead } from 'expressions/compile/sql'
import { copyTree, type IdentifierNode, parse, processNodes, toExprString } from 'expressions/parse'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import { Refusal } from 'server/refusal'

/** A value that a text reads. */
export interface Read {
  /** The path of the picked record or line that holds it. None for the report's own record. */
  alias?: string
  /** The first step below that. */
  id: string
  /** Of a select: the field, and what is read of the chosen option. */
  option?: { field: FieldDef; member: string }
}

export interface CompiledText {
  /** Over a row of `rowSource`. */
  sql: string
  type?: string
  /** What the rows are joined for. */
  reads: Read[]
  /** All that it reads, for the rights of its reader. */
  fields: FieldRead[]
  /** The lists whose lines it reads. */
  lists: string[]
}

export interface NamedText {
  /** The column that people know it by. */
  header: string
  text: string
}

/** All texts of a report at once, because each compilation asks for the fields of its folders anew. */
export function compileTexts(doctypes: VyxDoctypes, folder: Folder, texts: NamedText[]): CompiledText[] {
  if (!texts.length) return []
  const aliases = reportAliases(doctypes, folder.args, folder.id)
  const prepared = texts.map((each) => naming(each, () => prepare(each.text)))
  const compile = (text: string) => {
    const copy = Object.fromEntries(Object.entries(aliases).map(([path, alias]) => [path, { ...alias }]))
    return doctypes.parseExprToSql(folder.args)(text, { doctypeId: folder.id, aliases: copy })
  }
  return compileAll().map(({ dbExpr, type, reads: fields }, at) => {
    const { reads } = prepared[at]
    return { sql: dbExpr, type, reads, fields, lists: listsOf(reads) }
  })

  function compileAll() {
    try {
      return compile(prepared.map(({ text }) => text).join('; '))
    } catch {
      // One by one they tell which column it is.
      return prepared.flatMap(({ text }, at) => naming(texts[at], () => compile(text)))
    }
  }

  function prepare(text: string): { text: string; reads: Read[] } {
    const tree = copyTree(parse(text))
    if (tree.length !== 1) throw new Error('It must be one expression.')
    const reads: Read[] = []
    processNodes(tree, (node, enclosing) => {
      if (node.type !== 'Identifier' || node.value === 'env' || node.value.startsWith('env.')) return
      // A loop reads the stored records.
      if (!enclosing.some(({ value }) => value === 'some' || value === 'every')) reads.push(readOf(node))
    })
    return { text: toExprString(tree), reads }
  }

  /** A select that stands alone gets the member that people read. */
  function readOf(node: IdentifierNode): Read {
    const steps = vyxUtility.getPathTokens(node.value)
    const alias = leadingPaths(aliases, steps).at(-1)
    const [id, member] = steps.slice(alias ? alias.split('.').length : 0)
    const field = fieldsAt(alias).find((each) => fieldId(each) === id)
    if (field?.type !== 'select') return { alias, id }
    if (member === undefined) node.value += '.label'
    return { alias, id, option: { field, member: member ?? 'label' } }
  }

  function listsOf(reads: Read[]): string[] {
    const paths = reads.flatMap(({ alias }) => (alias ? leadingPaths(aliases, alias.split('.')) : []))
    return paths.filter((path) => aliases[path].aliasType === 'recordset')
  }

  function fieldsAt(path: string | undefined): FieldDef[] {
    if (path === undefined) return folder.fields
    const { doctypeId, aliasType, recId } = aliases[path]
    const fields = doctypeId === folder.id ? folder.fields : folder.fieldsOf(doctypeId)
    return aliasType === 'recordset' ? (fields.find((each) => fieldId(each) === recId)?.recordDef ?? []) : fields
  }
}

/** The beginnings of a path that lead to picked records or lines, the shortest first. */
export function leadingPaths(aliases: AliasTable, steps: string[]): string[] {
  return steps.map((_step, at) => steps.slice(0, at + 1).join('.')).filter((path) => Object.hasOwn(aliases, path))
}

function naming<Result>({ header }: NamedText, work: () => Result): Result {
  try {
    return work()
  } catch (failure) {
    if (failure instanceof Refusal) throw failure
    throw new Refusal(422, `"${header}" cannot be read. ${reasonOf(failure as Error)}`)
  }
}
