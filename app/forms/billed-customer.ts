/** What follows the customer of an invoice: his GSTIN, the state in which he is billed, the sites of the lines, and its name. */
import type { RecordOf } from 'core/brxl/records'
import { clone } from 'core/utils/vyx-utility/objects'
import { firstPicked, idOf, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'

type Invoice = Partial<Pick<RecordOf<'invoices'>, 'attributes' | 'name'>> & { id?: unknown }

const customerOf = (invoice: Invoice) => idOf(valuesOf(invoice).customerId)
const customerName = (invoice: Invoice) => firstPicked(valuesOf(invoice).customerId)?.name || undefined
const gstInOf = (invoice: Invoice) => idOf(valuesOf(invoice).cgstIn)

/** Computes an invoice by the rules of its folder. While a stored one bills somebody else, it finds these values like a new one. */
export function createBilling() {
  /** The stored invoice whose customer has been exchanged. */
  let exchanged: Invoice | undefined
  /** The customer after whom it may be called, as all are that were generated. */
  let namesake: string | undefined

  return (invoice: Invoice, stored: Invoice, compute: () => void) => {
    const { id } = invoice
    // Neither new ones nor the form for several.
    if (typeof id !== 'number') return compute()
    nameAnew(invoice, stored)
    const isOther = customerOf(invoice) !== customerOf(stored)
    if (!isOther && exchanged === stored) takeBack(invoice, stored)
    exchanged = isOther ? stored : undefined
    // Who takes the GSTIN out would find the customer's only one in its place again.
    if (!isOther && [gstInOf(stored), undefined].includes(gstInOf(invoice))) return compute()
    const sites = sitesIn(invoice)
    invoice.id = null
    try {
      compute()
    } finally {
      invoice.id = id
      // Another GSTIN moves nobody, also where the customer has renamed a site since.
      if (!isOther) setSites(invoice, sites)
    }
  }

  function nameAnew(invoice: Invoice, stored: Invoice) {
    namesake ??= customerName(stored)
    const name = customerName(invoice)
    if (!name) return
    if (namesake && invoice.name === namesake) invoice.name = name
    namesake = name
  }
}

/** Whoever picks the first customer again has everything as it was. */
function takeBack(invoice: Invoice, stored: Invoice) {
  const before = clone(stored)
  const { cgstIn, cBillingState } = valuesOf(before)
  Object.assign(valuesOf(invoice), { cgstIn, cBillingState })
  setSites(invoice, sitesIn(before))
}

const sitesIn = (invoice: Invoice) => linesOf(valuesOf(invoice).invoiceItems).map(({ locationCode }) => locationCode)

function setSites(invoice: Invoice, sites: ReturnType<typeof sitesIn>) {
  const lines = linesOf(valuesOf(invoice).invoiceItems)
  if (lines.length === sites.length) for (const [at, line] of lines.entries()) line.locationCode = sites[at]
}
