import type { RecordOf } from 'core/brxl/records'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { firstPicked, idOf, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { StoredRecord } from 'server/records/stored-record'
import { Refusal } from 'server/refusal'
import { type Firm, firmOf, rule } from 'server/txns/firm'
import type { TxnRun } from 'server/txns/txn-run'

/** The approvals by which goods come in or go out. */
const directions: Record<string, 1 | -1> = { poReceive: 1, returnApprove: 1, prApprove: -1, issueApprove: -1 }

/** Returns name the document whose goods they bring back. It has moved them once its `status` is `moved`. */
const returns = {
  returnApprove: {
    folder: 'inventoryAdjustments',
    original: 'inventoryIssue',
    originalLabel: 'Inventory Issue',
    status: 'issueStatus',
    moved: 'issued',
    given: 'issued',
    done: 'returned',
  },
  prApprove: {
    folder: 'purchase',
    original: 'purchaseOrder',
    originalLabel: 'Purchase Order',
    status: 'orderStatus',
    moved: 'received',
    given: 'ordered',
    done: 'approved',
  },
} as const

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
  // Of two returns that are approved at the same moment, the second has waited for the products.
  await refuseSurplus(txn, firm)
  const present = new Set(products.map(({ id }) => id))
  await noteMoves(
    txn,
    moves.filter(({ productId }) => present.has(productId)),
  )
  return []
}

/** Nobody returns more than he got, also not in several returns. Each of them begins with all lines of the original. */
async function refuseSurplus({ records, txnId }: TxnRun, firm: Firm): Promise<void> {
  if (!Object.hasOwn(returns, txnId)) return
  const { folder, original, originalLabel, done, given, status, moved } = returns[txnId as keyof typeof returns]
  const originalOf = (document: StoredRecord) => idOf(valuesOf(document)[original]) as number | undefined
  // The form hides the lines of a return when its original is taken out, and sends them all the same.
  const unnamed = records.find((document) => originalOf(document) === undefined && quantitiesIn([document]).size)
  if (unnamed) throw new Refusal(422, `Return ${unnamed.id} has no "${originalLabel}". Choose the one whose goods are returned.`)
  const originals = [...new Set(records.flatMap((document) => originalOf(document) ?? []))]
  if (!originals.length) return
  const found = new Map((await firm.find(folder, rule`id containedIn ${originals}`)).map((document) => [document.id, document]))
  const back = grouped(await firm.find(folder, `${original} containedIn [${originals}] and returnStatus == "${done}"`), originalOf)
  const coming = quantitiesIn(records)
  for (const originalId of originals) {
    // What was deleted has moved nothing: afterwards nobody may delete it.
    const document = found.get(originalId)
    const hasMoved = document && idOf((valuesOf(document) as Record<string, unknown>)[status]) === moved
    const went = quantitiesIn(hasMoved ? [document] : [])
    for (const [id, { name, quantity: total }] of quantitiesIn(back.get(originalId) ?? [])) {
      const quantity = went.get(id)?.quantity ?? 0
      if (!coming.has(id) || total <= quantity) continue
      const limit = quantity ? `only ${quantity} were ${given}` : `none were ${moved}`
      throw new Refusal(422, `${name}: ${total} would be returned, but ${limit}.`)
    }
  }
}

function quantitiesIn(documents: StoredRecord[]): Map<number, { name?: string; quantity: number }> {
  const lines = documents.flatMap((document) => linesOf<StockLine>(valuesOf<{ items?: StockLine[] }>(document).items))
  const products = grouped(lines, ({ productId }) => firstPicked(productId)?.id)
  return new Map(
    [...products].flatMap(([id, own]) =>
      id ? [[id, { name: firstPicked(own[0].productId)?.name, quantity: sum(own.map(({ productQty = 0 }) => productQty)) }]] : [],
    ),
  )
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
