/**
 * For reports whose rows stand in the order of a value of records that they picked, such as the names of guards. These groups tell
 * where a page lies, so that the database need not sort all rows for it.
 */
import { grouped } from 'core/utils/vyx-utility/grouped'
import type { Db } from 'server/db'
import { folderPlan } from 'server/records/folder-plan'
import { attributePlace } from 'server/records/places'
import { isOfFolder } from 'server/records/tables'
import { pickedId } from 'server/records/values'
import { aggregate, type Cell, groupKey, sentValue, sortKey } from './cell-sql'
import { leadingPaths } from './columns'
import { type Param, type RowQuery, rowSource } from './row-source'

interface PickedGroups {
  /** A condition for the rows of the groups on a page, and how many rows stand before them. */
  near(db: Db, page: Page): Promise<{ condition(param: Param): string; before: number }>
  /** For each cell that adds up these groups its totals by their names: those up to the page that was read last, else all. */
  totals(db: Db): Promise<[Cell, Map<string, unknown>][]>
}

interface Page {
  offset: number
  limit: number
}

/** The rows whose picked records have the same value, such as the name of a guard. */
interface PickedGroup {
  name: string
  sortKey: unknown
  picks: (string | null)[]
  count: number
  totals: unknown[]
}

/** Nothing where the rows stand in another order. `values` are those that the conditions of the query name. */
export function createPickedGroups(
  query: RowQuery,
  values: unknown[],
  cells: Cell[],
  { column, value }: Partial<Cell>,
  order: 'asc' | 'desc',
): PickedGroups | undefined {
  const { system, folder, aliases, list } = query
  const alias = value?.reads[0]?.alias
  const picker = alias && aliases[leadingPaths(aliases, alias.split('.'))[0]]
  if (!column || !value || !picker || picker.aliasType !== 'docpicker' || list || !/^[\w.]+$/.test(column.expr ?? '')) return undefined
  const { doctypeId } = picker
  const table = folderPlan(system.doctypes, folder.args, doctypeId)?.table
  if (!table) return undefined
  /** Where the ids lie below `attributes`. */
  const path = picker.tokens.slice(1)
  const isInOrderOfNames = column.expr === `${alias}.name` && aliases[alias] === picker
  const summed = cells.filter(
    ({ column: { op, groupBy }, counted }) => counted && op === 'sum' && groupBy?.length === 1 && groupBy[0] === column.expr,
  )
  let known: PickedGroup[] | undefined

  return {
    async near(db, page) {
      known = await readUpTo(db, page)
      const { picks, before } = groupsOn(known, page)
      return { before, condition: (param) => isOneOf(param, picks) }
    },
    async totals(db) {
      if (!summed.length) return []
      const groups = known ?? (await read(db))
      return summed.map((cell, at) => [cell, new Map(groups.map(({ name, totals }) => [name, sentValue(cell.counted!, totals[at])]))])
    },
  }

  /** The groups of a page and all before them. The first pages of many names need not look at all rows. */
  async function readUpTo(db: Db, { offset, limit }: Page): Promise<PickedGroup[]> {
    const firstPicks = isInOrderOfNames ? await readFirstNames(db) : []
    const first = firstPicks.length ? await read(db, firstPicks) : []
    const isEnough = first.reduce((sum, { count }) => sum + count, 0) >= offset + limit
    return isEnough ? first : read(db)
  }

  /** One of a hundred of the records that can be picked. Whose names differ in capitals only come together. */
  async function readFirstNames(db: Db): Promise<string[]> {
    const ofFolder = `${table!.name} where owner_business_id = $1 and ${isOfFolder(table!, '$2')}`
    const found = await db.rows<{ id: string }>(
      `select id::text as id from ${ofFolder} and name is not null order by lower(name) ${order}
       fetch first (select count(*) / 100 from ${ofFolder}) rows with ties`,
      [folder.ownerBusinessId, doctypeId],
    )
    return found.map(({ id }) => id)
  }

  /** Added up by the stored ids first: some thousand of these are joined with their records, and not all rows. */
  async function read(db: Db, picks?: string[]): Promise<PickedGroup[]> {
    const given = [...values]
    const param = (each: unknown) => `$${given.push(each)}`
    const sums = summed.map(({ counted }, at) => `, ${aggregate('sum', counted!)} as s${at}`).join('')
    const reads = summed.flatMap(({ counted }) => counted!.reads)
    return db.rows<PickedGroup>(
      `with ids as materialized (
         select ${pickedText(param(path))} as pick, min("id") as first, count(*) as rows${sums}
         from (${rowSource(query, reads, param, picks && isOneOf(param, picks))}) as report group by 1
       )
       select ${groupKey([value!])} as name, ${sortKey(value!)} as "sortKey", jsonb_agg(pick) as picks, sum(rows) as count,
         jsonb_build_array(${summed.map((_cell, at) => `sum(s${at})`).join(', ')}) as totals
       from ids join (${rowSource(query, value!.reads, param, 'id in (select first from ids)')}) as report on "id" = first
       group by 1, 2 order by 2 ${order} nulls last`,
      given,
    )
  }

  /** Rows without a pick stand for ''. An index finds the others. */
  function isOneOf(param: Param, picks: string[]): string {
    const isOne = `coalesce(${pickedText(param(path))}, '') = any(${param(picks)}::text[])`
    const ids = picks.map((pick) => (pick ? pickedId(pick, Boolean(table!.named)) : undefined))
    if (ids.includes(undefined)) return isOne
    return `${attributePlace(param, path).has(ids.flatMap((id) => [[id], id]))} and ${isOne}`
  }
}

const pickedText = (path: string) => `coalesce((attributes #> ${path}::text[]) ->> 0, (attributes #> ${path}::text[]) #>> '{}')`

/** The groups that a page shows something of, and how many rows stand before them. */
function groupsOn(groups: PickedGroup[], { offset, limit }: Page) {
  const picks: string[] = []
  let [before, end] = [0, 0]
  // Rows of names that differ in capitals only stand mixed.
  for (const same of grouped(groups, ({ sortKey: key }) => JSON.stringify(key)).values()) {
    const begin = end
    end += same.reduce((sum, { count }) => sum + count, 0)
    if (end <= offset) before = end
    else if (begin < offset + limit) picks.push(...same.flatMap((group) => group.picks.map((pick) => pick ?? '')))
  }
  return { picks, before }
}
