/**
 * How the stock of products moved in a period: each move, or one line for each product. Stock is counted back from what is in hand,
 * so the register always agrees with the product.
 */

import { getCustomExportData, type StockColumn } from 'core/utils/vyx-tabular-report-helper/stock-register'
import { formatBusinessDate } from 'core/utils/vyx-template'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { idOf } from 'core/utils/vyx-utility/record-values'
import { businessOf, type Session } from 'server/accounts/sessions'
import { idIn } from 'server/body'
import { type Cell, workbookOf, workbookType } from 'server/documents'
import type { StoredFile } from 'server/files'
import { startOfDay } from 'server/records/dates'
import { type Folder, openFolder } from 'server/records/folder'
import { mayOnAll } from 'server/records/rights'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { chosenText } from './chosen-text'

interface Figures {
  openingStock: number
  in: number
  out: number
  balance: number
}

interface Move extends Figures {
  txnDate: string
  particular: string
}

type Register = { productCode: string; productName: string; start: string; end: string } & (
  | Figures
  | { registerRows: Move[]; totals: Figures & { txnDate: string; particular: string } }
)

interface ProductRow {
  id: number
  name: string
  code: string
  stock: number
  /** What moved after the period. */
  later: number
  moves: StoredMove[]
}

interface StoredMove {
  day: string
  quantity: number
  recordId: number
  /** What kind of document it is, and the numbers that people gave it. */
  paper: Record<string, string | null>
}

const documentFolders = ['purchase', 'inventoryAdjustments']

/** The documents that move stock, each with the field of its own number. */
const documents: Record<string, { name: string; number?: string }> = {
  purchaseOrder: { name: 'Purchase Order', number: 'poNo' },
  purchaseReturn: { name: 'Purchase Return' },
  issue: { name: 'Issue', number: 'issueNo' },
  return: { name: 'Return', number: 'returnNo' },
}

export async function readStockRegister(system: System, session: Session, asked: Record<string, unknown>): Promise<Register[]> {
  const products = await openStock(system, session)
  const { start, end } = periodIn(asked, session.timezone)
  const picked = [asked.productId ?? []].flat().map((product) => idIn(idOf(product)))
  const isSummary = chosenText(asked.stockRegisterMode) === 'summary'
  const days = [start, end].map((day) => formatBusinessDate(day, 'yyyy-MM-dd', session.timezone))
  const counted = await system.db.rows<ProductRow>(stockQuery(products), [
    products.ownerBusinessId,
    ...days,
    picked.length ? picked : null,
    products.id,
  ])
  const shown = counted.filter(({ stock, later, moves }) => picked.length || moves.length || (isSummary && sum([stock, -later])))
  return shown.map((product) => {
    const { moves, ...figures } = count(product, session.timezone)
    const about = { productCode: product.code, productName: product.name, start, end }
    return isSummary
      ? { ...about, ...figures }
      : { ...about, registerRows: moves, totals: { txnDate: 'Total', particular: '', ...figures } }
  })
}

const mostExported = 20_000
const mostColumns = 20

/** A spreadsheet of rows that were answered before. */
export async function exportStockRegister(system: System, session: Session, asked: Record<string, unknown>): Promise<StoredFile> {
  await openStock(system, session)
  const { dataRows, columns } = asked
  const header = isPlainObject(columns) ? columns.header : undefined
  if (!isRecords(dataRows) || !isRecords(header) || header.length > mostColumns) throw new Refusal(400, 'This register cannot be exported.')
  const moves = dataRows.flatMap(({ registerRows }) => (Array.isArray(registerRows) ? registerRows : []))
  if (dataRows.length + moves.length > mostExported) {
    throw new Refusal(422, `A spreadsheet of the register may have up to ${mostExported.toLocaleString('en')} rows. Choose fewer days.`)
  }
  const query = { stockRegisterMode: chosenText(asked.stockRegisterMode), columns: { header: header as unknown as StockColumn[] } }
  const lines = getCustomExportData(dataRows, query, session.env)
  const rows = lines.map((line) => line.map(({ value }) => cellOf(value)))
  const content = await workbookOf(
    [{ name: 'Stock Register', columns: [16, 24, 16, 14, 14, 14].map((width) => ({ width })), rows }],
    session,
  )
  const today = formatBusinessDate(new Date().toISOString(), 'yyyy-MM-dd', session.timezone)
  return system.files.keep(content, { businessId: businessOf(session), name: `Stock_Register_${today}.xlsx`, type: workbookType })
}

const isRecords = (value: unknown): value is Record<string, unknown>[] => Array.isArray(value) && value.every(isPlainObject)
const cellOf = (value: unknown): Cell => (typeof value === 'number' || typeof value === 'string' ? value : null)

/** The folder of the products, for those who see both them and what moves them. */
async function openStock(system: System, session: Session): Promise<Folder> {
  const products = await openFolder(system, session, 'products')
  const mayList = (id: string) => mayOnAll(system.doctypes, products.args, id, 'list')
  if (!mayList('products') || !documentFolders.some(mayList)) throw new Refusal(403, 'You may not see the stock register.')
  return products
}

function periodIn(asked: Record<string, unknown>, timezone: string): { start: string; end: string } {
  const start = startOfDay(asked.start, timezone)
  const end = asked.end ? startOfDay(asked.end, timezone) : start
  if (!start || !end) throw new Refusal(422, 'Please choose the days of the register.')
  if (end < start) throw new Refusal(422, 'The register ends before it starts.')
  return { start, end }
}

/** One query, so that stock and moves are of the same moment. */
const stockQuery = ({ table }: Folder) => `
  select product.id, coalesce(product.name, '') as name, coalesce(fields ->> 'code', '') as code,
    coalesce(vyx_number(fields ->> 'stockInHand'), 0)::float8 as stock,
    coalesce(later, 0)::float8 as later, coalesce(moves, '[]') as moves
  from ${table.name} product
  cross join lateral (select product.attributes -> 'customFields' as fields) as custom
  left join (
    select product_id, sum(quantity) filter (where moved_on > $3::date) as later,
      jsonb_agg(jsonb_build_object('day', moved_on, 'quantity', quantity, 'recordId', record_id, 'paper', jsonb_build_object(
          'type', coalesce(paper ->> 'purchaseType', paper ->> 'adjustmentType'),
          'poNo', paper ->> 'poNo', 'issueNo', paper ->> 'issueNo', 'returnNo', paper ->> 'returnNo'
        )) order by moved_on, move.id) filter (where moved_on <= $3::date) as moves
    from applications.stock_moves move
    left join lateral (
      select attributes -> 'customFields' as paper from applications.docs where id = record_id and type = doctype_id and owner_business_id = $1
    ) as document on true
    where owner_business_id = $1 and moved_on >= $2::date
    group by product_id
  ) as moved on moved.product_id = product.id
  where owner_business_id = $1 and type = $5 and deleted_at is null and coalesce(fields ->> 'productType', '') <> 'services'
    and ($4::bigint[] is null or product.id = any($4))
  order by lower(product.name), product.id`

function count({ stock, later, moves }: ProductRow, timezone: string): Figures & { moves: Move[] } {
  const quantities = moves.map(({ quantity }) => quantity)
  const balance = sum([stock, -later])
  const openingStock = sum([balance, ...quantities.map((quantity) => -quantity)])
  let before = openingStock
  const counted = moves.map((move) => {
    const opening = before
    before = sum([before, move.quantity])
    const txnDate = startOfDay(move.day, timezone)!
    return { txnDate, particular: nameOf(move), openingStock: opening, ...inAndOut([move.quantity]), balance: before }
  })
  return { openingStock, ...inAndOut(quantities), balance, moves: counted }
}

const inAndOut = (quantities: number[]) => ({
  in: sum(quantities.filter((quantity) => quantity > 0)),
  out: sum(quantities.filter((quantity) => quantity < 0).map((quantity) => -quantity)),
})

/** By the number that people gave it, else by its id. */
function nameOf({ paper, recordId }: StoredMove): string {
  const { name, number = '' } = documents[paper.type ?? ''] ?? { name: 'Document' }
  return `${name} ${paper[number] || recordId}`
}

/** Without the traces that fractions such as 0.1 leave in sums. */
const sum = (numbers: number[]) => Number(numbers.reduce((total, each) => total + each, 0).toFixed(6)) || 0
