import { isDeepStrictEqual } from 'node:util'
import type { RecordOf } from 'core/brxl/records'
import { firstPicked, idOf, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { RecordRow, RowChange } from 'server/records/tables'
import { wholeRecord } from 'server/txns/computing'
import type { RecordRun } from 'server/txns/txn-run'
import type { FolderWork } from './folder-work'

type Customer = RecordOf<'partners'> | undefined

export const invoices: FolderWork = {
  async keep({ session, folder }, changes) {
    const type = folder.fields.find(({ id }) => id === 'invoiceType')
    const isOwnType = type?.expr || (session && type?.readonlyExpr !== 'true')
    return changes.map(({ after }) => {
      const customFields = { ...valuesOf(after), ...(!isOwnType && typeByTaxes(after)), ...withoutTermsOfOthers(after) }
      return { ...after, attributes: { ...after.attributes, customFields } }
    })
  },
  /** Somebody else is billed by his own GSTIN, state and sites. Another GSTIN of the same customer moves nobody. */
  async followed(txn, change) {
    const { before, after } = change
    const isOther = (id: string) => !isDeepStrictEqual(valuesOf(after)[id], valuesOf(before)[id])
    if (isOther('customerId')) {
      const [former, customer] = await Promise.all([before, after].map((row) => customerOf(txn, row)))
      // Lists show little more of an invoice than its name, which is that of the customer unless somebody has given it another one.
      const name = (after.name === former?.name && customer?.name) || after.name
      return { row: { ...withFirstParties(change, customer), name }, filledAnew: ['cgstIn', 'cBillingState', 'invoiceItems'] }
    }
    return { row: after, filledAnew: isOther('cgstIn') && valuesOf(after).cgstIn ? ['cBillingState'] : [] }
  },
}

/** The type follows the taxes, unless a firm has its own rule for it or lets its people choose. Invoices written by hand have none. */
function typeByTaxes(row: RecordRow) {
  const { invoiceType, totalTaxesAmount } = valuesOf(row)
  return invoiceType ? { invoiceType: totalTaxesAmount ? 'taxInvoice' : 'billOfSupply' } : {}
}

/** What the contract expects names the sites and rates of its own customer. Who is billed in his place may see the invoice. */
const withoutTermsOfOthers = ({ attributes }: RecordRow) => (attributes.firstParties ? { invContractItems: undefined } : {})

async function customerOf(txn: RecordRun, row: RecordRow): Promise<Customer> {
  return firstPicked(valuesOf((await wholeRecord(txn, row)) as RecordOf<'invoices'>).customerId) as Customer
}

/** Whom an invoice billed before somebody else, and where. */
interface Parties {
  customerId: unknown
  /** Older notes lack it. */
  cgstIn?: unknown
  cBillingState: unknown
  sites: unknown[]
  /** By it a line is known again, which somebody may have taken out since. */
  works: string[]
}

function partiesOf(row: RecordRow): Parties {
  const { customerId, cgstIn, cBillingState, invoiceItems } = valuesOf(row)
  const lines = linesOf(invoiceItems)
  return {
    customerId,
    cgstIn: cgstIn ?? null,
    cBillingState,
    sites: lines.map(({ locationCode }) => locationCode),
    works: lines.map(workOf),
  }
}

const workOf = ({ designation, attendanceDays, overtimeHrs }: Record<string, unknown>) =>
  JSON.stringify([idOf(designation), attendanceDays || 0, overtimeHrs || 0])

/** Given back to its first customer, an invoice is as it was, but for what somebody chooses in the same step. */
function withFirstParties({ before, after }: Required<RowChange>, customer: Customer): RecordRow {
  const [then, now] = [partiesOf(before), partiesOf(after)]
  const first = (before.attributes.firstParties as Parties | undefined) ?? then
  if (!isDeepStrictEqual(first.customerId, now.customerId)) return { ...after, attributes: { ...after.attributes, firstParties: first } }
  const { cgstIn = onlyGstInOf(customer, first.cBillingState) } = first
  const customFields = {
    ...valuesOf(after),
    cgstIn: chosen(now.cgstIn, then.cgstIn) ?? cgstIn ?? undefined,
    cBillingState: chosen(now.cBillingState, then.cBillingState) ?? first.cBillingState,
    invoiceItems: linesOf(valuesOf(after).invoiceItems).map((line, at) => {
      const site = chosen(now.sites[at], then.sites[at]) ?? first.sites[at]
      return now.works[at] === first.works[at] ? { ...line, locationCode: site } : line
    }),
  }
  return { ...after, attributes: { ...after.attributes, firstParties: undefined, customFields } }
}

function onlyGstInOf(customer: Customer, state: unknown): unknown {
  const registered = valuesOf(customer).gstInItems?.filter((item) => idOf(item.state) === state) ?? []
  return registered.length === 1 ? registered[0].gstIn : undefined
}

const chosen = (now: unknown, then: unknown) => (isDeepStrictEqual(now, then) ? undefined : now)
