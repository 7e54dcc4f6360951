/** The invoices of a contract for a month. Nothing here reads or stores a record. */
import type { FieldsOf, RecordOf } from 'core/brxl/records'
import { grouped } from 'core/utils/vyx-utility/grouped'
import type { AllocationDuty } from 'server/payroll'
import { Refusal } from 'server/refusal'
import { linesOf, markOf } from './charges'
import type { BilledMonth } from './contract-month'
import { partiesOf } from './parties'
import type { InvoiceQuestion } from './question'
import { hadBegun, isExpected, notBegunIn, repricedSince, sitesOf, unbilledIn } from './unbilled'
import { type Work, workDone, workExpected } from './work'

export interface Bill {
  values: FieldsOf<'invoices'>
  /** The contract items on it, each with its rates. */
  billedItems: string[]
  /** The invoice that was made for it before. */
  known?: RecordOf<'invoices'>
  /** Says which rates of the contract have changed since. */
  repriced?: string
}

export interface Bills {
  bills: Bill[]
  /** Sentences about work that is on no invoice. It is money, so whoever runs the invoices has to hear of it. */
  unbilled: string[]
}

/** One for each pair of GSTINs. */
export function billsOf(found: BilledMonth, duties: AllocationDuty[], question: InvoiceQuestion): Bills {
  const { contract, businessRow, month, invoices, arrears } = found
  const { expected, isArrear, cgstIn } = question
  if (!month) return { bills: [], unbilled: [] }
  const fault = duties.find((duty) => duty.fault)?.fault
  if (fault) throw new Refusal(422, fault)

  const partiesAt = partiesOf(businessRow, contract)
  const works = expected ? workExpected(contract, month, expected) : workDone(contract, duties)
  const isMeant = ({ locationCode }: Work) => !cgstIn || partiesAt(locationCode).cgstIn === cgstIn
  const meant = works.filter((work) => (work.days || work.overtimeHrs) && isMeant(work))
  const groups = [...grouped(meant, ({ locationCode }) => partiesAt(locationCode).key).values()].map((own) => ({
    own,
    known: (isArrear ? arrears : invoices).find((invoice) => isFor(invoice, own[0].locationCode)),
  }))
  const terms = { contract, isArrear, billedAnew: new Set(invoices.flatMap(({ attributes }) => attributes.billedItems ?? [])) }
  return {
    bills: groups.flatMap(({ own, known }) => {
      const { key: _key, ...parties } = partiesAt(own[0].locationCode)
      const invoiceItems = linesOf(own, terms)
      const values = { ...headOf(found, question), ...parties, workingDays: month.invoiceDays, invoiceItems }
      const billedItems = [...new Set(own.flatMap(({ item }) => (item ? markOf(item) : [])))]
      const repriced = known && !isArrear ? repricedSince([known, ...arrears], own) : undefined
      return invoiceItems.length ? [{ values, billedItems, known, repriced }] : []
    }),
    unbilled: isArrear
      ? []
      : [
          ...groups.flatMap(({ own, known }) => (expected ? lackingIn(own, known) : unbilledIn(own, contract, known))),
          ...(expected ? notBegunIn(works.filter(isMeant), found) : []),
        ],
  }

  /** An invoice for what people did lacks nothing that was only expected. */
  function lackingIn(works: Work[], known?: RecordOf<'invoices'>) {
    return known && isExpected(known) ? unbilledIn(works.filter(hadBegun(known)), contract, known) : unbilledIn(works, contract)
  }

  /** One without any site stands for the whole contract. */
  function isFor(invoice: RecordOf<'invoices'>, site: string) {
    const sites = sitesOf(invoice, contract)
    return !sites.length || sites.some((billed) => partiesAt(billed).key === partiesAt(site).key)
  }
}

/** Invoices that a run made for sites where nobody worked, as the attendance stands now. */
export function withoutWork(
  { invoices, contract }: BilledMonth,
  duties: AllocationDuty[],
  { expected, isArrear, cgstIn }: InvoiceQuestion,
): RecordOf<'invoices'>[] {
  if (expected || isArrear || cgstIn) return []
  const worked = new Set(duties.filter(({ days }) => days.some(({ kind }) => kind === 'work')).map(({ sheet }) => sheet.locationCode))
  return invoices.filter((invoice) => {
    const sites = sitesOf(invoice, contract)
    const wasMade = invoice.attributes.billedItems && !isExpected(invoice)
    return wasMade && sites.length > 0 && !sites.some((site) => worked.has(site))
  })
}

function headOf({ contract, customer }: BilledMonth, { month, workMonth, isArrear, expected, printPreviewTemplate }: InvoiceQuestion) {
  return {
    ...month,
    customerId: customer.id,
    contractId: contract.id,
    invoiceCategory: isArrear ? ('arrears' as const) : ('regular' as const),
    ...(isArrear && { generateArrear: true, arrearMonth: workMonth.month, arrearYear: workMonth.year }),
    ...(expected && { expectedAttendance: true, useWorkingDays: expected.useWorkingDays }),
    printPreviewTemplate,
  }
}
