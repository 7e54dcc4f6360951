import { isPlainObject } from 'core/utils/vyx-utility/members'
import { firstPicked, idOf, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { FieldDef } from 'core/utils/vyx-utility/records'
import { completeInvoice } from './invoice'
import { payslipOfContract } from './payslip'
import { completeQuotation } from './quotation'
import type { PrintedRecord, Values } from './values'

/** What somebody chose for this print. Groups map the id of a city, site or designation to its tick. */
export interface PrintChoices {
  /** Lines of one designation and rate become one. */
  summaryReport?: boolean
  /** The branch that bills, by its code. */
  businessLocation?: string
  /** The customer's site that is billed, by its place in his list. */
  customerLocation?: number
  city?: Record<string, boolean>
  location?: Record<string, boolean>
  designation?: Record<string, boolean>
  /** The line of a payslip that is printed alone. */
  contractSalaryItemIdx?: number
}

/** What some folders print beside their fields. */
const ownPrints: Record<string, (fields: FieldDef[], values: Values, choices: PrintChoices) => Values> = {
  invoices: (_, values, choices) => completeInvoice(values, choices),
  payslips: payslipOfContract,
  quotations: (_, values) => completeQuotation(values),
}

/**
 * Completes a record for its layout. `layout` is the text of the layout that was picked for it. Who may print a record reads
 * the billed address on it, also when the other sites of that partner are hidden from him: those are in `whole` alone.
 */
export function printedRecord(
  fields: FieldDef[],
  record: PrintedRecord,
  choices: PrintChoices = {},
  layout?: string,
  whole = record,
): PrintedRecord {
  const shown = shownValues(fields, record)
  const complete = ownPrints[record.type ?? '']
  const values = complete ? complete(fields, shown, choices) : shown
  const customFields = { ...withBilledSites(values, choices, valuesOf(whole)), printPreviewTemplate: layout }
  const { id, txnDate, creationDate = txnDate } = record
  const preview = { id, creationDate, customFields }
  return { ...record, txn_date: txnDate, attributes: { ...record.attributes, customFields, preview } } as PrintedRecord
}

/** Options as their texts, in invoices as their ids: layouts compare them. Employees stand under their own names. */
function shownValues(fields: FieldDef[], record: PrintedRecord): Values {
  const shownOption = (option: unknown) => {
    if (!isPlainObject(option)) return option
    return record.type === 'invoices' ? option.id : (option.label ?? option.name ?? option.id)
  }
  const shown = (columns: FieldDef[], values: Values): Values => {
    const entries = columns.map(({ id = '', type, allowMultiple, recordDef }) => {
      const value = values[id]
      if (type === 'select' && !allowMultiple) return [id, shownOption(value)]
      if (type === 'recordset' && value) return [id, linesOf(value).map((line) => shown(recordDef ?? [], line))]
      return [id, type === 'docpicker' ? linesOf(value).map(underOwnName) : value]
    })
    return { ...values, ...Object.fromEntries(entries.filter(([, value]) => value !== undefined)) }
  }
  return shown(fields, valuesOf(record))
}

function underOwnName(picked: Values): Values {
  const { employeeName } = valuesOf(picked)
  return picked.type === 'employees' && employeeName ? { ...picked, name: employeeName } : picked
}

const pickedPartners = ['customerId', 'distributorId', 'customer']

/** Layouts print the address of a customer or distributor from the top of his record. */
function withBilledSites(values: Values, choices: PrintChoices, whole: Values): Values {
  const completed = pickedPartners.flatMap((id) => {
    const partner = firstPicked(values[id] as PrintedRecord[] | undefined)
    return partner ? [[id, [withAddress(partner, valuesOf(firstPicked(whole[id])), values, choices)]]] : []
  })
  return { ...values, ...Object.fromEntries(completed) }
}

function withAddress(
  partner: PrintedRecord,
  { locationItems, gstInItems }: Values,
  { cgstIn, cBillingState }: Values,
  { customerLocation }: PrintChoices,
): PrintedRecord {
  const sites = linesOf(locationItems)
  const offered = linesOf(valuesOf(partner).locationItems)
  const registered = cgstIn ? linesOf(gstInItems).find(({ gstIn }) => gstIn === cgstIn) : undefined
  const codes = [registered?.locationCode].flat().map(idOf)
  // A tax number of one state never stands under an address in another.
  const inState = sites.filter(({ state }) => state && idOf(state) === (idOf(registered?.state) ?? cBillingState))
  const possible = inState.length ? inState : sites
  const site =
    offered[customerLocation ?? -1] ??
    sites.find(({ locationCode }) => locationCode && codes.includes(locationCode)) ??
    possible.find(({ headOffice }) => headOffice === true) ??
    possible[0]
  const { address1, city, zipcode } = site ?? partner
  const customFields = cgstIn ? { ...valuesOf(partner), gstIn: cgstIn } : valuesOf(partner)
  return { ...partner, address1, city, zipcode, attributes: { ...partner.attributes, customFields } }
}
