/**
 * The rows that compiled columns read, as SQL: the record's own columns, and one for each picked record or line that the texts
 * use, named by its path.
 */
import type { AliasTable } from 'core/brxl/components/reports/report-aliases'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { fieldPath } from 'core/utils/vyx-utility/records'
import type { Folder } from 'server/records/folder'
import { fieldId, folderPlan } from 'server/records/folder-plan'
import { chosenOption, knownOptionIds } from 'server/records/select-options'
import { isoText } from 'server/records/tables'
import { pickedFolder } from 'server/records/values'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { leadingPaths, type Read } from './columns'

export interface RowQuery {
  system: System
  folder: Folder
  aliases: AliasTable
  /** Conditions over the folder's table, beside a jsonb value `env`. */
  where: string
  /** The list whose lines are the rows, if the report shows one. */
  list?: string
}

export type Param = (value: unknown) => string

/** Each row has an "id" and, of a line, its position "at". */
export function rowSource(query: RowQuery, reads: Read[], param: Param, more = 'true'): string {
  const { folder, aliases, where, list } = query
  const used = usedPaths(aliases, [...reads.flatMap(({ alias }) => alias ?? []), ...(list ? [list] : [])])
  const tableOf = new Map(used.map((path, at) => [path, `a${at}`]))
  const readAt = (path?: string) => reads.filter(({ alias }) => alias === path)
  const joins = used.map((path) => joinOf(path))
  const columns = {
    id: 'own.id',
    name: 'own.name',
    txnDate: 'own.txn_date',
    createdBy: 'own.created_by',
    attributes: withOptions('own.attributes', readAt()),
    env: 'own.env',
    at: list ? `${tableOf.get(list)}.at` : '0',
    ...Object.fromEntries(used.map((path) => [path, documentOf(path)])),
  }
  // The database unpacks a long record anew for each value that it reads there.
  const [attributes, once] = readAt().length > 1 ? ["attributes || '{}' as attributes", 'offset 0'] : ['attributes', '']
  const isPlain = !used.length && readAt().every(({ option }) => !option)
  return `select ${Object.entries(columns)
    .map(([name, sql]) => `${sql} as "${name.replaceAll('"', '""')}"`)
    .join(', ')}
    from (
      select id, name, txn_date, created_by, ${attributes}, env from ${folder.table.name}, (select $1::jsonb as env) as caller
      where ${where} and ${more} ${once}
    ) as own ${joins.join(' ')}
    ${isPlain ? '' : 'offset 0'}` // Without it the database would make each document anew for every column.

  function joinOf(path: string): string {
    const { aliasType, doctypeId, tokens, alias } = aliases[path]
    const name = tableOf.get(path)
    const stored = storedAt(alias ?? undefined, tokens)
    if (aliasType === 'recordset') {
      return `cross join lateral jsonb_array_elements(case jsonb_typeof(${stored}) when 'array' then ${stored} end) with ordinality as ${name}(line, at)`
    }
    const table = folderPlan(query.system.doctypes, folder.args, doctypeId)?.table
    if (!table) throw new Refusal(422, `"${path}" leads to no records.`)
    const id = `coalesce(${stored} ->> 0, ${stored} #>> '{}')`
    const ofFolder = table.ofContacts ? '' : `and ${name}.type = ${param(doctypeId)}`
    return `left join ${table.name} as ${name} on ${name}.owner_business_id = ${param(folder.ownerBusinessId)} ${ofFolder}
      and ${name}.id = ${table.named ? id : `vyx_number(${id})::bigint`}`
  }

  function storedAt(path: string | undefined, tokens: string[]): string {
    if (path === undefined) return `(own.attributes #> ${param(tokens.slice(1))}::text[])`
    const name = tableOf.get(path)
    return aliases[path].aliasType === 'recordset'
      ? `(${name}.line #> ${param(tokens)}::text[])`
      : `(${name}.attributes #> ${param(tokens.slice(1))}::text[])`
  }

  /** A picked record holds what the texts read of it, and nothing more: it is made for each row. */
  function documentOf(path: string): string {
    const name = tableOf.get(path)
    const read = readAt(path)
    if (aliases[path].aliasType === 'recordset') return withOptions(`${name}.line`, read)
    const own: Record<string, string> = {
      id: `${name}.id`,
      name: `${name}.name`,
      txnDate: isoText(`${name}.txn_date`),
      createdBy: `${name}.created_by`,
    }
    const parts = [...new Set(read.map(({ id }) => (Object.hasOwn(own, id) ? id : 'attributes')))]
    const values = parts.map((part) => `'${part}', ${own[part] ?? withOptions(`${name}.attributes`, read)}`)
    return `jsonb_build_object(${values.join(', ')})`
  }

  /** Columns read members of the chosen option, where records hold its id. */
  function withOptions(document: string, read: Read[]): string {
    const members = new Map<FieldDef, Set<string>>()
    for (const { option } of read) {
      if (option) members.set(option.field, (members.get(option.field) ?? new Set()).add(option.member))
    }
    return [...members].reduce((inner, [field, names]) => {
      const path = param(optionPath(field))
      const values = [...names].map((member) => `${param(member)}::text, ${chosenText(field, member, `(${document} #> ${path}::text[])`)}`)
      return `jsonb_set(${inner}, ${path}::text[], jsonb_build_object(${values.join(', ')}))`
    }, document)
  }

  /** Of several chosen options all count. */
  function chosenText(field: FieldDef, member: string, stored: string): string {
    const read = memberReader(field, member)
    return `case jsonb_typeof(${stored}) when 'array'
      then (select string_agg(${read('chosen.id')}, ', ' order by chosen.at) from jsonb_array_elements_text(${stored}) with ordinality as chosen(id, at))
      else ${read(`(${stored} #>> '{}')`)} end`
  }

  function memberReader(field: FieldDef, member: string): (id: string) => string {
    const picked = pickedFolder(field) && folderPlan(query.system.doctypes, folder.args, pickedFolder(field))?.table
    if (member === 'id') return (id) => id
    if (picked) {
      const owner = param(folder.ownerBusinessId)
      return (id) =>
        `coalesce((select picked.name from ${picked.name} as picked where picked.owner_business_id = ${owner}
          and picked.id = ${picked.named ? id : `vyx_number(${id})::bigint`}), ${id})`
    }
    const texts = param(JSON.stringify(Object.fromEntries(knownOptionIds(field).map((id) => [id, memberOf(field, id, member)]))))
    return (id) => `coalesce(${texts}::jsonb ->> ${id}, ${id})`
  }
}

function memberOf(field: FieldDef, id: string, member: string): unknown {
  const option = chosenOption(field, id)
  if (member !== 'label') return option[member]
  return option.label ?? option.text ?? option[field.textField ?? ''] ?? option.name
}

/** Below `attributes`, or in a line. */
function optionPath(field: FieldDef): string[] {
  const path = vyxUtility.getPathTokens(fieldPath(field))
  return path[0] === 'attributes' ? path.slice(1) : [fieldId(field)]
}

/** With what leads to them, that first. The database cuts long names, so those that begin alike would become one. */
function usedPaths(aliases: AliasTable, paths: string[]): string[] {
  const used = [...new Set(paths.flatMap((path) => leadingPaths(aliases, path.split('.'))))].sort((a, b) => a.length - b.length)
  const names = new Set(used.map((path) => Buffer.from(path).subarray(0, 63).toString('latin1')))
  if (names.size < used.length) throw new Refusal(422, 'Two fields of this report have names that are too long to tell them apart.')
  return used
}
