import type { RecordOf } from 'core/brxl/records'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { firstPicked, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { StoredRecord } from 'server/records/stored-record'
import { Refusal } from 'server/refusal'
import { firmOf, rule } from 'server/txns/firm'
import type { TxnRun } from 'server/txns/txn-run'

/** The approvals by which goods come in or go out. */
const directions: Record<string, 1 | -1> = { poReceive: 1, returnApprove: 1, prApprove: -1, issueApprove: -1 }

interface StockLine {
  productId?: { id: number; name?: string }[]
  productQty?: number
}

interface Move {
  productId: number
  quantity: number
  recordId: number | string
}

/** Follows an approval, in its transaction: documents and stock change together or not at all. */
export async function moveStock(txn: TxnRun): Promise<StoredRecord[]> {
  const moves = txn.records.flatMap((document) => movesOf(document, directions[txn.txnId] ?? 0))
  if (!moves.length) return []
  const firm = firmOf(txn)
  const moved = grouped(moves, ({ productId }) => productId)
  // Locked in the order of their ids, so that two approvals never wait for each other.
  const products = await firm.find('products', rule`id containedIn ${[...moved.keys()]}`, 'locked')
  for (const product of products) {
    await firm.edit('products', [product], { stockInHand: stockAfter(product, moved.get(product.id) ?? []) })
  }
  const present = new Set(products.map(({ id }) => id))
  await noteMoves(
    txn,
    moves.filter(({ productId }) => present.has(productId)),
  )
  return []
}

/** The way of the goods is the approval's: a quantity below 0 would turn it round. */
function movesOf(document: StoredRecord, direction: number): Move[] {
  if (!direction) return []
  return linesOf<StockLine>(valuesOf<{ items?: StockLine[] }>(document).items).flatMap(({ productId, productQty = 0 }) => {
    const product = firstPicked(productId)
    if (!product && productQty) throw new Refusal(422, 'Choose a product for each quantity.')
    if (!product) return []
    if (!(productQty > 0)) throw new Refusal(422, `${product.name}: Enter a quantity above 0.`)
    return [{ productId: product.id, quantity: direction * productQty, recordId: document.id }]
  })
}

/** What is not there cannot go out. The stock may have gone since the document was entered. */
function stockAfter(product: RecordOf<'products'>, moves: Move[]): number {
  const change = sum(moves.map(({ quantity }) => quantity))
  const stock = sum([valuesOf(product).stockInHand ?? 0, change])
  if (change < 0 && stock < 0) throw new Refusal(422, `${product.name}: Quantity exceeded than Stock In Hand`)
  return stock
}

/** Without the traces that fractions such as 0.1 leave in sums. */
const sum = (numbers: number[]) => Number(numbers.reduce((total, each) => total + each, 0).toFixed(6))

async function noteMoves({ db, folder }: TxnRun, moves: Move[]) {
  await db.rows(
    `insert into applications.stock_moves (owner_business_id, product_id, moved_on, quantity, doctype_id, record_id)
     select $1, "productId", current_date, quantity, $2, "recordId"
     from jsonb_to_recordset($3::jsonb) as move ("productId" bigint, quantity double precision, "recordId" bigint)`,
    [folder.ownerBusinessId, folder.id, JSON.stringify(moves)],
  )
}
