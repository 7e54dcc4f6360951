import type { FieldsOf, RecordOf } from 'core/brxl/records'
import { formatBusinessDate } from 'core/utils/vyx-template/business-date'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { firstPicked, idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { type LostDays, roundMoney, sumOf, writtenDays } from 'server/payroll'
import { escalation, hasNewRates, hasRate, markOf } from './charges'
import type { ContractItem, Work } from './work'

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
  const lacks = ({ item, locationCode, designation }: Work) => {
    if (!item || !hasRate(item, contract)) return `Contract ${contract.id} has no ${item ? 'rate' : 'line'} for`
    const isBilled = (line: NonNullable<typeof billed>[number]) =>
      line.locationCode?.id === locationCode && line.designation?.[0]?.id === designation.id
    return billed?.length && !billed.some(isBilled) ? `Delete invoice ${numberOf(known!)} to have it made anew with` : undefined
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

/** Lines of the contract that apply from a later day. Others may stand for the same post, so the day tells which one is meant. */
export function beginningLater(works: Work[], contract: RecordOf<'contracts'>, timezone: string): string[] {
  const later = works.filter((work) => work.qty && !work.days && !hasNewRates(work))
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

/** The lines of the contract as they were when an invoice for what was expected was made. */
const linesThen = (known: RecordOf<'invoices'>) => ((valuesOf(known).invContractItems ?? []) as ContractItem[]).map(termsOf)

function termsOf(item: ContractItem) {
  const [place, from = ''] = [placeOfMark(markOf(item)), item.from]
  return { place, from, text: JSON.stringify([place, from, Boolean(item.oldRate || item.dailyOldRate)]) }
}

/** Whether a line was corrected to apply earlier. A rise moves it to a later day. */
function appliesEarlier(contract: RecordOf<'contracts'>, known: RecordOf<'invoices'>): boolean {
  const [now, then] = [(valuesOf(contract).contractItems ?? []).map(termsOf), linesThen(known)]
  const [textsNow, textsThen] = [now, then].map((lines) => new Set(lines.map(({ text }) => text)))
  const changed = grouped(
    now.filter(({ text }) => !textsThen.has(text)),
    ({ place }) => place,
  )
  return then.some(({ place, from, text }) => !textsNow.has(text) && changed.get(place)?.some((line) => line.from <= from))
}

/** Tells work from before its post began. Once the rate has risen, the contract does not say any more when that was. */
export function beganLater(known: RecordOf<'invoices'>): (work: Work) => boolean {
  const then = grouped(linesThen(known), ({ place }) => place)
  return ({ item, date }) => {
    if (!item) return false
    const { place, from } = termsOf(item)
    return then.get(place)?.every((line) => line.from < from && new Date(line.from) > date) === true
  }
}

/** The days of work on some invoices. */
export function daysOn(invoices: { invoiceItems?: (Line & { attendanceDays?: number | null })[] | null }[]): number {
  const lines = invoices.flatMap(({ invoiceItems }) => invoiceItems ?? []).filter(({ description }) => description !== escalation)
  return roundMoney(sumOf(lines, ({ attendanceDays }) => attendanceDays ?? 0))
}

const placeOfMark = (mark: string) => JSON.stringify(JSON.parse(mark).slice(0, 3))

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
