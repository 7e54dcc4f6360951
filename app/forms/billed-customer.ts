/** What follows the customer of an invoice: his GSTIN, the state in which he is billed, and the sites of the lines. */
import type { RecordOf } from 'core/brxl/records'
import { clone } from 'core/utils/vyx-utility/objects'
import { idOf, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'

type Invoice = Partial<Pick<RecordOf<'invoices'>, 'attributes'>> & { id?: unknown }

const customerOf = (invoice: Invoice) => idOf(valuesOf(invoice).customerId)
const gstInOf = (invoice: Invoice) => idOf(valuesOf(invoice).cgstIn)

/** Computes an invoice by the rules of its folder. While a stored one bills somebody else, it finds these values like a new one. */
export function createBilling() {
  /** The stored invoice whose customer has been exchanged. */
  let exchanged: Invoice | undefined

  return (invoice: Invoice, stored: Invoice, compute: () => void) => {
    const { id } = invoice
    // Neither new ones nor the form for several.
    if (typeof id !== 'number') return compute()
    const isOther = customerOf(invoice) !== customerOf(stored)
    if (!isOther && exchanged === stored) takeBack(invoice, stored)
    exchanged = isOther ? stored : undefined
    if (!isOther && gstInOf(invoice) === gstInOf(stored)) return compute()
    invoice.id = null
    try {
      compute()
    } finally {
      invoice.id = id
    }
  }
}

/** Whoever picks the first customer again has everything as it was. */
function takeBack(invoice: Invoice, stored: Invoice) {
  const [now, before] = [valuesOf(invoice), clone(valuesOf(stored))]
  Object.assign(now, { cgstIn: before.cgstIn, cBillingState: before.cBillingState })
  const [lines, linesBefore] = [linesOf(now.invoiceItems), linesOf(before.invoiceItems)]
  if (lines.length !== linesBefore.length) return
  for (const [at, line] of lines.entries()) line.locationCode = linesBefore[at]!.locationCode
}
