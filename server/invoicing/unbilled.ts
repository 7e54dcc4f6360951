import type { FieldsOf, RecordOf } from 'core/brxl/records'
import { formatBusinessDate } from 'core/utils/vyx-template/business-date'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { type LostDays, roundMoney, sumOf, writtenDays } from 'server/payroll'
import { escalation, hasNewRates, hasRate, markOf } from './charges'
import type { BilledMonth } from './contract-month'
import { beginOf, type ContractItem, type Work } from './work'

interface Line {
  description?: string | null
  locationCode?: unknown
  designation?: unknown
}

/** The lines that name a site of the contract. Those of an invoice that was corrected to another customer name his sites. */
function linesWithSite(invoice: RecordOf<'invoices'>, contract: RecordOf<'contracts'>) {
  const { customerId, invoiceItems } = valuesOf(invoice)
  if (idOf(customerId) !== idOf(valuesOf(contract).customerId)) return []
  return (invoiceItems ?? []).filter(({ locationCode }) => locationCode)
}

const isLineFor =
  ({ locationCode, designation }: Work) =>
  (line: ReturnType<typeof linesWithSite>[number]) =>
    line.locationCode?.id === locationCode && line.designation?.[0]?.id === designation.id

interface Billed {
  /** What it was before it went to another customer. */
  firstParties?: { customerId: unknown; sites: string[] }
  billedItems?: string[]
}

/** The sites of the contract that an invoice is for. Where its lines do not tell, those do that it had, or that the run has billed. */
export function sitesOf(invoice: RecordOf<'invoices'>, contract: RecordOf<'contracts'>): string[] {
  const named = linesWithSite(invoice, contract).map(({ locationCode }) => locationCode!.id)
  if (named.length) return named
  const { firstParties: first, billedItems = [] } = invoice.attributes as Billed
  const had = first && idOf(first.customerId) === idOf(valuesOf(contract).customerId) ? first.sites.filter(Boolean) : []
  return had.length ? had : billedItems.flatMap((mark) => JSON.parse(mark)[0] ?? [])
}

/** Work that no invoice holds, in sentences that say what to do about it. `known` is the invoice that was made before. */
export function unbilledIn(works: Work[], contract: RecordOf<'contracts'>, known?: RecordOf<'invoices'>): string[] {
  const billed = known && linesWithSite(known, contract)
  const lacks = (work: Work) => {
    const { item } = work
    if (!item || !hasRate(item, contract)) return `Contract ${contract.id} has no ${item ? 'rate' : 'line'} for`
    return billed?.length && !billed.some(isLineFor(work)) ? `Delete invoice ${numberOf(known!)} to have it made anew with` : undefined
  }
  const places = grouped(works, (work) => {
    const lack = lacks(work)
    return lack && `${lack} ${work.designation.name ?? work.designation.id} at ${work.locationCode}`
  })
  places.delete(undefined)
  return [...places].map(([sentence, own]) => {
    const days = roundMoney(sumOf(own, (work) => work.days))
    const hours = roundMoney(sumOf(own, ({ overtimeHrs }) => overtimeHrs))
    const amounts = [days && counted(days, 'day'), hours && counted(hours, 'overtime hour')].filter(Boolean)
    return `${sentence}. Not billed: ${amounts.join(', ')}.`
  })
}

/**
 * Lines of the contract that apply from a later day. Others may stand for the same post, so the day tells which one is meant. An invoice
 * that was made before may hold these days all the same.
 */
export function notBegunIn(works: Work[], { contract, invoices, timezone }: BilledMonth): string[] {
  const billed = invoices.flatMap((invoice) => linesWithSite(invoice, contract))
  const later = works.filter((work) => work.qty && !work.days && !hasNewRates(work) && !billed.some(isLineFor(work)))
  const sentences = later.map(({ designation, locationCode, item }) => {
    const line = `The line of contract ${contract.id} for ${designation.name ?? designation.id} at ${locationCode}`
    const begins = formatBusinessDate(item!.from, 'dd-MM-yyyy', timezone)
    return `${line} applies from ${begins}, so days before are not billed. If only its rate is new, enter the old rate, too.`
  })
  return [...new Set(sentences)]
}

/** Made for what was agreed, whoever was there. */
export const isExpected = (invoice?: RecordOf<'invoices'>) => valuesOf(invoice).expectedAttendance === true

/** Attendance may have changed since the invoice was made. */
export function outdated(
  known: RecordOf<'invoices'>,
  { invoiceItems, expectedAttendance }: FieldsOf<'invoices'>,
  contract: RecordOf<'contracts'>,
): string | undefined {
  // What people did is not what was expected, and for that other days may have been entered than the contract has.
  if (isExpected(known) !== (expectedAttendance === true) || (isExpected(known) && !appliesEarlier(contract, known))) return undefined
  const placeOf = ({ locationCode, designation }: Line) => JSON.stringify([idOf(locationCode), idOf(designation)])
  const isWork = ({ description }: Line) => description !== escalation
  const due = grouped((invoiceItems ?? []).filter(isWork), placeOf)
  const places = [...grouped(linesWithSite(known, contract).filter(isWork), placeOf)].flatMap(([place, billed]) => {
    const lacking = (figure: 'attendanceDays' | 'overtimeHrs', unit: string) => {
      const count = roundMoney(sumOf(due.get(place) ?? [], (line) => line[figure] ?? 0) - sumOf(billed, (line) => line[figure] ?? 0))
      return count ? [`${counted(Math.abs(count), unit)} too ${count > 0 ? 'few' : 'many'}`] : []
    }
    const [{ designation, locationCode }] = billed
    const figures = [...lacking('attendanceDays', 'day'), ...lacking('overtimeHrs', 'overtime hour')].join(' and ')
    return figures ? [`${figures} for ${firstPicked(designation)?.name ?? 'work'} at ${locationCode!.id}`] : []
  })
  return places.length ? `It has ${places.join(', ')}. Delete it and run again.` : undefined
}

/** The lines of the contract for each post, as they were when an invoice for what was expected was made. */
const linesThen = (known: RecordOf<'invoices'>) => grouped((valuesOf(known).invContractItems ?? []) as ContractItem[], postOf)

/** Whether a line was corrected to apply earlier. A rise moves it to a later day. */
function appliesEarlier(contract: RecordOf<'contracts'>, known: RecordOf<'invoices'>): boolean {
  const present = grouped(valuesOf(contract).contractItems ?? [], postOf)
  const without = (lines: ContractItem[], others: ContractItem[]) =>
    lines.filter((line) => !others.some((other) => beginOf(other) === beginOf(line)))
  return [...linesThen(known)].some(([post, then]) => {
    const now = present.get(post) ?? []
    const [gone, added] = [without(then, now), without(now, then)]
    return gone.some((before) => added.some((line) => dayOf(line) <= dayOf(before)))
  })
}

/** Tells work from before its post began. Once the rate has risen, the contract does not say any more when that was. */
export function hadBegun(known: RecordOf<'invoices'>): (work: Work) => boolean {
  const then = linesThen(known)
  return ({ item, date }) => !item || !then.get(postOf(item))?.every((line) => dayOf(line) < dayOf(item) && new Date(dayOf(line)) > date)
}

const dayOf = ({ from }: ContractItem) => from ?? ''

/** The days of work on some invoices. */
export function daysOn(invoices: { invoiceItems?: (Line & { attendanceDays?: number | null })[] | null }[]): number {
  const lines = invoices.flatMap(({ invoiceItems }) => invoiceItems ?? []).filter(({ description }) => description !== escalation)
  return roundMoney(sumOf(lines, ({ attendanceDays }) => attendanceDays ?? 0))
}

const placeOfMark = (mark: string) => JSON.stringify(JSON.parse(mark).slice(0, 3))
const postOf = (item: ContractItem) => placeOfMark(markOf(item))

/** Nothing where the invoices hold the present rates, or were written by hand. */
export function repricedSince(invoices: RecordOf<'invoices'>[], works: Work[]): string | undefined {
  const billed = new Set(invoices.flatMap(({ attributes }) => (attributes.billedItems ?? []) as string[]))
  const places = new Set([...billed].map(placeOfMark))
  const repriced = works.filter((work) => {
    const mark = work.item && hasNewRates(work) && markOf(work.item)
    return mark && !billed.has(mark) && places.has(placeOfMark(mark))
  })
  if (!repriced.length) return undefined
  const names = new Set(repriced.map(({ designation, locationCode }) => `${designation.name ?? designation.id} at ${locationCode}`))
  const isRise = repriced.every(({ item }) => item!.oldRate || item!.dailyOldRate)
  return `The contract has other rates now for ${[...names].join(', ')}. ${isRise ? 'Generate arrears' : 'Delete it and run again'}.`
}

/** The same for days on which the contract does not run, or who worked is not employed. */
export function lostIn(lost: LostDays[], timezone: string): string[] {
  const sentences = grouped(lost, ({ why }) => why(''))
  return [...sentences.values()].map((own) => {
    const people = new Set(own.map(({ employeeId }) => employeeId)).size
    const days = writtenDays(
      own.flatMap((each) => each.days),
      timezone,
    )
    return `${own[0].why(people === 1 ? '1 person is' : `${people} people are`)} Not billed: ${days}.`
  })
}

export const numberOf = (invoice: RecordOf<'invoices'>) => valuesOf(invoice).invoiceNo ?? invoice.id

const counted = (count: number, unit: string) => `${count} ${unit}${count === 1 ? '' : 's'}`
