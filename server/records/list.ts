/** The pages of a folder's list. */
import type { Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { createAnswers } from './answers'
import { type Filters, filterConditions, listContext, listOrder, unusableFilter } from './filters'
import type { Folder } from './folder'
import { allOf, callerRights, listedRows } from './listed-rows'
import { createRecords } from './records'
import { rightOn } from './rights'
import { allowFor, inTurns } from './rule-budget'
import { nameQueries } from './running-queries'
import type { StoredRecord } from './stored-record'
import { type RecordRow, recordColumns } from './tables'
import { isEmpty } from './values'

export interface ListRequest {
  filters: Filters
  /** Without one all rows come. */
  page?: { offset: number; limit: number; rowCount?: number }
  /** Names the running query, so that it can be cancelled. */
  queryName?: string
}

export interface ListPage {
  result: StoredRecord[]
  rowCount: number
}

export const mostRows = 5000

/** What the caller may see of the folder, each record as far as he may see it. */
export async function listRecords(system: System, session: Session, folder: Folder, request: ListRequest): Promise<ListPage> {
  const { doctypes, db } = system
  const query = listQuery(system, session, folder, request.filters, [beforeItIsTooLate])
  if (!query) return { result: [], rowCount: 0 }
  const reading = db.transaction(
    async (transaction) => {
      await nameQueries(transaction, request.queryName)
      const records = createRecords(doctypes, folder.args, { db: transaction })
      const rows = await readPage(transaction, query, request.page?.offset ?? 0, request.page?.limit ?? mostRows)
      await records.follow(folder, rows)
      const counted = query.oneByOne ? undefined : await countRows(transaction, query, request, rows.length)
      return { records, rows, counted }
    },
    { timezone: folder.values.timezone },
  )
  const { records, rows, counted } = await reading.catch((failure) => explain(failure, request))
  // The database is free for others while the rules run.
  allowFor(folder.args, rows.length, 'read')
  const answer = createAnswers(doctypes, folder, records)
  const mayView = query.oneByOne ? rightOn(doctypes, folder.args, folder.id, 'view') : () => true
  const result: StoredRecord[] = []
  for await (const [, row] of inTurns(rows)) {
    const record = records.whole(folder, row)
    if (mayView(record)) result.push(answer(record, row.mayView ?? undefined))
  }
  for (const record of result) record.rowCount = counted ?? result.length
  return { result, rowCount: counted ?? result.length }
}

interface VisibleRow {
  row: RecordRow
  /** Whether the caller may view the record, or only finds it in the list. */
  mayView: boolean
}

/** Those of the records that the caller would find in the list. The records that they picked are read only where a rule asks for them. */
export async function visibleRows(system: System, session: Session, folder: Folder, ids: (number | string)[]): Promise<VisibleRow[]> {
  const { doctypes, db } = system
  const query = listQuery(system, session, folder, { id: ids })
  if (!query) return []
  return db.transaction(
    async (transaction) => {
      const rows = await readPage(transaction, query, 0, ids.length)
      const records = createRecords(doctypes, folder.args, { db: transaction })
      if (rows.some(({ mayView }) => mayView === null)) await records.follow(folder, rows)
      const isViewed = rightOn(doctypes, folder.args, folder.id, 'view')
      return rows
        .map((row) => ({ row, mayView: row.mayView ?? isViewed(records.whole(folder, row)) }))
        .filter(({ mayView }) => mayView || !query.oneByOne)
    },
    { timezone: folder.values.timezone },
  )
}

/** A text that can be read may still ask for what stored values do not allow, such as the number in a word. */
function explain(failure: Error & { code?: string }, { filters }: ListRequest): never {
  if (failure.code === queryCancelled) throw new Refusal(422, /timeout/.test(failure.message) ? tooSlow : 'This list was stopped.')
  if (filters.brixel && /^(22|42|54)/.test(failure.code ?? '')) throw new Refusal(422, unusableFilter)
  throw failure
}

const queryCancelled = '57014'
const tooSlow = 'This list takes too long. Please search for something simpler.'

/** Asked for each row, whatever is searched for. The database reads the clock before it does work that takes longer. */
const beforeItIsTooLate = "(clock_timestamp() < transaction_timestamp() + interval '5 seconds' or vyx_too_late(attributes))"

interface ListQuery {
  folder: Folder
  where: string
  /** How many of the values `where` needs. */
  counted: number
  orderBy: string
  /** Whether the caller may view a row, as SQL. */
  mayView: string
  values: unknown[]
  /** The rule that decides has no SQL form, so the rows that were asked for by id are tested. */
  oneByOne?: boolean
}

/** Nothing where the caller may see no row at all. */
function listQuery(system: System, session: Session, folder: Folder, filters: Filters, more: string[] = []): ListQuery | undefined {
  const values: unknown[] = [callerRights(folder)]
  const param = (value: unknown) => `$${values.push(value)}`
  const rows = listedRows(system.doctypes, session, folder, param, { areNamed: !isEmpty(filters.id) })
  if (!rows) return undefined
  const { conditions, mayView, oneByOne } = rows
  const context = listContext(system, folder, param, rows)
  conditions.push(...filterConditions(context, filters))
  const counted = values.length
  return {
    folder,
    where: [allOf(conditions), ...more].join(' and '),
    counted,
    orderBy: listOrder(context, filters),
    mayView: mayView(),
    values,
    oneByOne,
  }
}

type FoundRow = RecordRow & { mayView: boolean | null }

/** Deep pages walk the index only: the ids are picked first, then their rows are read. */
function readPage(db: Db, query: ListQuery, offset: number, limit: number): Promise<FoundRow[]> {
  const { folder, where, orderBy, mayView, values } = query
  const { name } = folder.table
  return db.rows<FoundRow>(
    `select ${recordColumns}, (${mayView}) as "mayView" from ${name}, (select $1::jsonb as env) as caller
     where owner_business_id = $2 and id = any(array(
       select id from ${name}, (select $1::jsonb as env) as caller where ${where}
       order by ${orderBy} limit $${values.length + 1} offset $${values.length + 2}
     )) order by ${orderBy}`,
    [...values, limit, offset],
  )
}

/** Only a first page that is full needs a count of its own. */
async function countRows(db: Db, query: ListQuery, { page }: ListRequest, found: number): Promise<number> {
  const { offset = 0, limit = mostRows, rowCount } = page ?? {}
  if (offset > 0 && rowCount !== undefined) return rowCount
  if (found < limit && (found > 0 || offset === 0)) return offset + found
  const [{ count }] = await db.rows<{ count: number }>(
    `select count(*) as count from ${query.folder.table.name}, (select $1::jsonb as env) as caller where ${query.where}`,
    query.values.slice(0, query.counted),
  )
  return count
}
