/**
 * Reads one table of rows for its caller. `openPart` tests every right and compiles the columns; nothing of a definition reaches the
 * database past it. The keys of the rows are chosen first, their cells are computed afterwards, block by block.
 */
import { reportAliases } from 'core/brxl/components/reports/report-aliases'
import type { ReportRow } from 'core/utils/vyx-reports-core'
import type { FieldRead } from 'expressions/compile/sql'
import type { Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import { type Filters, filterConditions, listContext } from 'server/records/filters'
import { type Folder, openFolder } from 'server/records/folder'
import { allOf, callerRights, listedRows, ofCaller } from 'server/records/listed-rows'
import { nameQueries } from 'server/records/running-queries'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { aggregate, asJson, type Cell, groupKey, onFirstLine, sentValue, sortKey, storedValue } from './cell-sql'
import { type CompiledText, compileTexts, type NamedText } from './columns'
import { type ReportPart, totalKey } from './definition'
import { filterCondition } from './filter-condition'
import { createPickedGroups } from './picked-groups'
import { reportRights } from './report-rights'
import { type Param, type RowQuery, rowSource } from './row-source'

/** A record, and which line of its list. */
export interface RowKey {
  id: number | string
  at: number
}

export interface PartReader {
  /** The rows in their order. */
  keys(db: Db, page?: { offset: number; limit: number }): Promise<RowKey[]>
  /** Their cells. A record that is gone meanwhile is left out. */
  rows(db: Db, keys: RowKey[]): Promise<ReportRow[]>
  /** Of the whole report: `rowCount`, and the totals by their keys. */
  summary(db: Db): Promise<Record<string, unknown>>
  hasTotals: boolean
  /** Any other question about the rows. */
  ask<Row>(db: Db, question: RowQuestion): Promise<Row[]>
  /** The first column that the database cannot compute. */
  faultyColumn(db: Db, timezone: string): Promise<string | undefined>
}

export interface RowQuestion {
  /** What stands before and after the `from` of the select. The columns stand by their headers. */
  write(columns: Record<string, CompiledText>, param: Param): { before: string; after: string }
  /** One more condition, over the folder's table. */
  where(param: Param): string
}

type GroupTotals = Map<Cell, Map<string, unknown>>

export async function openPart(system: System, session: Session, part: ReportPart): Promise<PartReader> {
  if (!part.dataSource || part.dataSource.includes('__')) throw new Refusal(422, 'This folder does not exist.')
  return openPartOf(system, session, await openFolder(system, session, part.dataSource), part)
}

interface ListedBy {
  /** Filter values of the folder's list. */
  filters: Filters
  /** What is read elsewhere, and must be allowed all the same. */
  reads: FieldRead[]
  /** The list whose lines are the rows, if they are. */
  list?: string
}

/** The same over a folder that is open already, which may be shared by another business. */
export function openPartOf(system: System, session: Session, folder: Folder, part: ReportPart, listedBy?: ListedBy): PartReader {
  const { doctypes } = system
  const values: unknown[] = [callerRights(folder)]
  const param = (value: unknown) => `$${values.push(value)}`
  const listed = listedRows(doctypes, session, folder, param)
  if (!listed) throw new Refusal(403, `You may not see ${folder.label}.`)
  const rights = reportRights(doctypes, folder, listed.mayList)
  rights.check(listedBy?.reads ?? [])
  const conditions = [
    ...listed.conditions,
    ...filterCondition(doctypes, folder, rights, part.filters).map((condition) => ofCaller(listed, condition)),
    ...(listedBy ? filterConditions(listContext(system, folder, param, listed), listedBy.filters) : []),
  ]

  const aliases = reportAliases(doctypes, folder.args, folder.id)
  const { cells, distinctOn, list } = compilePart()
  const query: RowQuery = { system, folder, aliases, where: allOf(conditions), list }
  const byHeader = new Map(cells.map((cell) => [cell.column.header, cell]))
  const idType = folder.table.named ? 'text' : 'bigint'
  /** Of the whole report, so they are the same for each block of rows. */
  let groups: GroupTotals | undefined
  const [first] = part.orderBy
  const pickedGroups = first && createPickedGroups(query, values, cells, byHeader.get(first.header) ?? {}, first.order)

  return {
    hasTotals: cells.some(({ column, groupBy }) => column.agg && !groupBy),
    async keys(db, page) {
      const orders = part.orderBy.flatMap(({ header, order }) => {
        const cell = byHeader.get(header)
        if (!cell) throw new Refusal(422, `There is no column "${header}" to order by.`)
        return cell.value ? [{ value: cell.value, order }] : []
      })
      const sorted = [...orders.map(({ order }, at) => `k${at} ${order} nulls last`), 'id', 'at'].join(', ')
      const keys = orders.map(({ value }, at) => `, ${sortKey(value)} as k${at}`).join('')
      const near = page && !distinctOn.length ? await pickedGroups?.near(db, page) : undefined
      if (near) groups = undefined
      const [found, given] = select(
        `select "id" as id, "at" as at${keys}${distinctColumns()}`,
        [...orders.map(({ value }) => value), ...distinctOn],
        near?.condition,
      )
      const limits = page ? ` limit $${given.push(page.limit)} offset $${given.push(page.offset - (near?.before ?? 0))}` : ''
      return db.rows<RowKey>(`select id, at from (${onlyDistinct(found)}) as found order by ${sorted}${limits}`, given)
    },
    async rows(db, keys) {
      if (!keys.length) return []
      groups ??= await groupTotals(db)
      const known = groups
      const shown = cells.flatMap(({ counted, groupBy }) => groupBy ?? (counted ? [counted] : []))
      const columns = cells.map(({ counted, groupBy }, at) => {
        if (groupBy) return `, ${groupKey(groupBy)} as c${at}`
        return counted ? `, ${asJson(counted)} as c${at}` : ''
      })
      const ids = [...new Set(keys.map(({ id }) => id))]
      const [sql, given] = select(
        `select "id" as id, "at" as at${columns.join('')}`,
        shown,
        (param) => `id = any(${param(ids)}::${idType}[])`,
      )
      const found = await db.rows<RowKey & Record<string, unknown>>(sql, given)
      const byKey = new Map(found.map((row) => [nameOf(row), row]))
      return keys.flatMap((key) => {
        const row = byKey.get(nameOf(key))
        return row ? [Object.fromEntries(cells.map((cell, at) => [cell.column.header, cellOf(cell, row[`c${at}`], known)]))] : []
      })
    },
    async summary(db) {
      const totals = cells.filter(({ column, counted, groupBy }) => column.agg && counted && !groupBy)
      const sums = totals.map(({ column, counted }, at) => `, to_jsonb(${aggregate(column.op!, counted!)}) as t${at}`).join('')
      const [sql, given] = select(
        `select count(*) as "rowCount"${sums}`,
        totals.map(({ counted }) => counted!),
      )
      const [found] = await db.rows<Record<string, unknown>>(sql, given)
      const summary: Record<string, unknown> = { rowCount: found.rowCount }
      if (distinctOn.length) {
        const [rows, more] = select(`select "id" as id, "at" as at${distinctColumns()}`, distinctOn)
        summary.rowCount = (
          await db.rows<{ count: number }>(`select count(*) as count from (${onlyDistinct(rows)}) as found`, more)
        )[0].count
      }
      totals.forEach(({ column, counted }, at) => {
        summary[totalKey(column)] = sentValue(counted!, found[`t${at}`])
      })
      return summary
    },
    async ask<Row>(db: Db, { write, where }: RowQuestion) {
      const columns = Object.fromEntries(cells.flatMap(({ column, value }) => (value ? [[column.header, value]] : [])))
      const given = [...values]
      const param = (value: unknown) => `$${given.push(value)}`
      const { before, after } = write(columns, param)
      const reads = Object.values(columns).flatMap((column) => column.reads)
      return db.rows<Row>(`${before} from (${rowSource(query, reads, param, where(param))}) as report ${after}`, given)
    },
    async faultyColumn(db, timezone) {
      for (const { column, value } of cells) {
        if (!value) continue
        const [sql, given] = select(`select count(${asJson(value)}::text)`, [value])
        const tried = db.transaction(
          async (each) => {
            await nameQueries(each, undefined)
            await each.rows(sql, given)
          },
          { timezone },
        )
        const isFaulty = await tried.then(
          () => false,
          () => true,
        )
        if (isFaulty) return column.header
      }
      return undefined
    },
  }

  function compilePart() {
    const texts: NamedText[] = []
    const add = (header: string, text: string) => texts.push({ header, text }) - 1
    const places = part.cols.map((column) => {
      const { header, expr, virtual, isAttribute, path = [], groupBy = [] } = column
      if (isAttribute) rights.checkPath(path)
      const isComputed = expr && !virtual && !isAttribute
      const groups = column.agg && groupBy.length ? groupBy.filter((text) => text !== '*').map((text) => add(header, text)) : undefined
      return { column, value: isComputed ? add(header, expr) : undefined, groups }
    })
    const distinct = part.distinctOn.map((text) => add(text, text))
    const compiled = compileTexts(doctypes, folder, texts)
    for (const { fields } of compiled) rights.check(fields)
    const list = listOf([...compiled.flatMap(({ lists }) => lists), ...(listedBy?.list ? [listedBy.list] : [])])
    const cells = places.map(({ column, value: at, groups }): Cell => {
      const value = at !== undefined ? compiled[at] : column.isAttribute ? storedValue(column.path!) : undefined
      const isRepeated = list && column.agg && value?.lists.length === 0
      return { column, value, counted: isRepeated ? onFirstLine(value) : value, groupBy: groups?.map((each) => compiled[each]) }
    })
    return { cells, distinctOn: distinct.map((at) => compiled[at]), list }
  }

  /** A select over the report's rows, with what the named texts need, and its values. */
  function select(what: string, texts: CompiledText[], more?: (param: Param) => string): [string, unknown[]] {
    const given = [...values]
    const param = (value: unknown) => `$${given.push(value)}`
    const source = rowSource(
      query,
      texts.flatMap(({ reads }) => reads),
      param,
      more?.(param),
    )
    return [`${what} from (${source}) as report`, given]
  }

  function distinctColumns(): string {
    return distinctOn.map(({ sql }, at) => `, ${sql} as d${at}`).join('')
  }

  function onlyDistinct(rows: string): string {
    if (!distinctOn.length) return rows
    const names = distinctOn.map((_text, at) => `d${at}`).join(', ')
    return `select distinct on (${names}) * from (${rows}) as each_row order by ${names}, id, at`
  }

  /** For each grouped column the totals by the values of its group. */
  async function groupTotals(db: Db): Promise<GroupTotals> {
    const totals: GroupTotals = new Map(await pickedGroups?.totals(db))
    for (const cell of cells) {
      if (totals.has(cell)) continue
      const { column, counted, groupBy } = cell
      if (!groupBy || !counted) continue
      const [sql, given] = select(`select ${groupKey(groupBy)} as name, to_jsonb(${aggregate(column.op!, counted)}) as total`, [
        counted,
        ...groupBy,
      ])
      const found = await db.rows<{ name: string; total: unknown }>(`${sql} group by 1`, given)
      totals.set(cell, new Map(found.map(({ name, total }) => [name, sentValue(counted, total)])))
    }
    return totals
  }
}

const nameOf = ({ id, at }: RowKey) => `${id}/${at}`

function cellOf(cell: Cell, found: unknown, groups: GroupTotals): unknown {
  if (cell.groupBy) return groups.get(cell)?.get(String(found)) ?? null
  return cell.counted ? sentValue(cell.counted, found) : null
}

/** The lines of two lists have nothing to do with each other. */
function listOf(read: string[]): string | undefined {
  const lists = new Set(read)
  if (lists.size > 1) throw new Refusal(422, 'A report can show the lines of one list.')
  return [...lists][0]
}
