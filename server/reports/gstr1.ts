/**
 * The GSTR-1 return of a month: each section with its columns, its rows from the invoices of that month, and the template that shows
 * it. Columns, templates and the condition of "b2b" belong to the business.
 */
import { expressionsOf } from 'core/brxl/components/per-library'
import { readSettings } from 'core/brxl/components/settings'
import type { LineOf, RecordOf } from 'core/brxl/records'
import { gstr1, gstr1Sections } from 'core/brxl/templates/folders/starter-folders/config/gstr'
import { expressionProblem } from 'core/lib/vyx-doctypes'
import { formatBusinessDate } from 'core/utils/vyx-template'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { Session } from 'server/accounts/sessions'
import { roundMoney } from 'server/payroll'
import { startOfDay } from 'server/records/dates'
import { type Folder, openFolder } from 'server/records/folder'
import { mayOnAll, ruleCondition } from 'server/records/rights'
import { allowFor, inTurns, isUsedUp } from 'server/records/rule-budget'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { rule } from 'server/txns/firm'
import { chosenText } from './chosen-text'
import { periodIn } from './definition'
import { placeOfSupply } from './places-of-supply'

type Invoice = RecordOf<'invoices'>
type Line = LineOf<'invoices', 'invoiceItems'>

/** Values by the ids of columns. */
type Row = Record<string, string | number>

interface SectionConfig {
  /** A column's id with its title, or a title alone. */
  header: (Record<string, string> | string)[]
  [text: string]: unknown
}

type Gstr1Report = Record<string, { header: SectionConfig['header']; rows: (string | number)[][] }>

interface Period {
  month: string
  year: string
  /** Its first day and that of the next month, "2026-12-01". */
  from: string
  to: string
}

/** An invoice as the return tells of it. */
interface Sale {
  /** What stands in each of its rows. */
  about: Row
  isRegistered: boolean
  /** The customer is in another state. */
  isOutside: boolean
  isLarge: boolean
  lines: Line[]
}

interface Returned {
  sales: Sale[]
  numbers: { issued: string[]; deleted: string[] }
}

export async function readGstr1(system: System, session: Session, asked: Record<string, unknown>): Promise<Gstr1Report> {
  const folder = await openFolder(system, session, 'invoices')
  if (!mayOnAll(system.doctypes, folder.args, folder.id, 'list')) throw new Refusal(403, `You may not see ${folder.label}.`)
  if (ruleCondition(system.doctypes, folder.args, folder.id, 'view') !== true) {
    const reason = `The return tells more of each invoice than you may see. An administrator can give you the right "View" in "${folder.label}".`
    throw new Refusal(403, reason)
  }
  const period = monthIn(asked)
  const sections = sectionsOf(folder)
  const { invoices, homeState } = await system.inFirm(
    folder.ownerBusinessId,
    async (firm) => ({
      invoices: await firm.find('invoices', rule`txnDate >= date(${period.from}) and txnDate < date(${period.to})`),
      homeState: chosenText(valuesOf(firm.businessRow).state),
    }),
    { createdBy: session.userId },
  )
  const condition = sections.b2b.b2bBrixel
  const registered = await registeredOf(system, folder, invoices, typeof condition === 'string' ? condition : '')
  const returned = {
    sales: invoices.map((invoice) =>
      saleOf(invoice, { period, homeState, isRegistered: registered.has(invoice), timezone: session.timezone }),
    ),
    numbers: {
      issued: invoices.map((invoice) => String(valuesOf(invoice).invoiceNo ?? '')),
      deleted: await deletedNumbers(system, folder, period, session.timezone),
    },
  }
  return Object.fromEntries(
    gstr1Sections.map((id) => {
      const { header, [`${id}Lodash`]: template } = sections[id]
      const rows = fillers[id]?.(returned) ?? []
      return [id, { header, rows: rows.map((row) => header.map((column) => cellOf(row, column))), [`${id}Lodash`]: template }]
    }),
  )
}

/** An invoice belongs to the month of its own date, whatever month its work was done in. */
function monthIn(asked: Record<string, unknown>): Period {
  const { month = '', year } = periodIn({ month: asked.month ?? '', year: asked.year })
  const next = month === '12' ? `${Number(year) + 1}-01` : `${year}-${String(Number(month) + 1).padStart(2, '0')}`
  return { month, year, from: `${year}-${month}-01`, to: `${next}-01` }
}

/** Of the business, and where it has none, as delivered. */
function sectionsOf({ args }: Folder): Record<string, SectionConfig> {
  const own = readSettings<{ exprBag?: Record<string, SectionConfig> }>(args, 'resources', 'report').gstr1?.exprBag ?? {}
  const usable = Object.entries(own).filter(([, section]) => Array.isArray(section?.header))
  return { ...gstr1().exprBag, ...Object.fromEntries(usable) }
}

function cellOf(row: Row, column: SectionConfig['header'][number]): string | number {
  const id = isPlainObject(column) ? Object.keys(column)[0] : column
  return Object.hasOwn(row, id) ? row[id] : ''
}

async function registeredOf({ doctypes }: System, { args, id }: Folder, invoices: Invoice[], condition: string): Promise<Set<Invoice>> {
  const problem = expressionProblem(doctypes, args)([id], condition)
  // Invoices in the wrong section are worse than no return.
  if (problem) throw new Refusal(422, `The condition of "b2b" cannot be used. ${problem}`)
  const found = new Set<Invoice>()
  allowFor(args, invoices.length, 'read')
  for await (const [, row] of inTurns(invoices)) {
    // A cleared GSTIN is an empty text.
    if (chosenText(valuesOf(row).cgstIn) === '') continue
    if (!condition || expressionsOf(doctypes).run({ row, doctypeId: id }, args)({ expr: condition, isRule: true })) found.add(row)
  }
  if (isUsedUp(args)) throw new Refusal(422, 'The condition of "b2b" takes too long.')
  return found
}

/** Numbers that no invoice has any more. */
async function deletedNumbers({ db }: System, { ownerBusinessId, id }: Folder, { from, to }: Period, timezone: string): Promise<string[]> {
  const rows = await db.rows<{ number: string }>(
    `select distinct attributes #>> '{customFields,invoiceNo}' as number from applications.docs gone
     where owner_business_id = $1 and type = $2 and deleted_at is not null
       and txn_date >= $3 and txn_date < $4
       and attributes #>> '{customFields,invoiceNo}' is not null and not exists (
         select from applications.docs kept where owner_business_id = $1 and type = $2 and deleted_at is null
           and kept.attributes #>> '{customFields,invoiceNo}' = gone.attributes #>> '{customFields,invoiceNo}'
       )`,
    [ownerBusinessId, id, startOfDay(from, timezone), startOfDay(to, timezone)],
  )
  return rows.map(({ number }) => number)
}

interface SaleContext {
  period: Period
  homeState: string
  isRegistered: boolean
  timezone: string
}

function saleOf(invoice: Invoice, { period, homeState, isRegistered, timezone }: SaleContext): Sale {
  const { cgstIn, cBillingState, customerId, invoiceAmount, invoiceItems, invoiceNo, state: billedFrom } = valuesOf(invoice)
  const customer = firstPicked(customerId)
  const state = chosenText(cBillingState) || chosenText(valuesOf(customer).state)
  // As it is printed on the invoice, which goes down with some halves of a paisa.
  const value = roundMoney(invoiceAmount ?? 0)
  return {
    about: {
      cgstIn: chosenText(cgstIn),
      name: customer?.name ?? '',
      invoiceNo: invoiceNo ?? '',
      txnDate: formatBusinessDate(invoice.txnDate, 'dd-MMM-yyyy', timezone),
      totalPayable: value,
      state: placeOfSupply(state),
      reverseCharge: 'N',
      invoiceCategory: 'Regular',
      eGstIn: '',
    },
    isRegistered,
    isOutside: state !== (chosenText(billedFrom) || homeState),
    isLarge: value > (`${period.year}-${period.month}` < '2024-08' ? 250_000 : 100_000),
    lines: invoiceItems ?? [],
  }
}

/** The system has no data for all other sections: credit notes, exports, advances and amendments. */
const fillers: Record<string, (returned: Returned) => Row[]> = {
  b2b: ({ sales }) => sales.filter(({ isRegistered }) => isRegistered).flatMap(byRate),
  b2cl: ({ sales }) => sales.filter(isLargeOutside).flatMap(byRate),
  b2cs: ({ sales }) => byStateAndRate(sales.filter((sale) => !sale.isRegistered && !isLargeOutside(sale))),
  exemp: ({ sales }) => untaxedSupplies(sales),
  hsn: ({ sales }) => byCode(sales.flatMap(({ lines }) => lines)),
  docs: ({ numbers }) => bySeries(numbers),
}

const isLargeOutside = ({ isRegistered, isOutside, isLarge }: Sale) => !isRegistered && isOutside && isLarge

/** A line without a designation counts as taxed, with the rate 0. */
const isUntaxed = ({ gst, designation }: Line) => !gst && firstPicked(designation) !== undefined
const isTaxed = (line: Line) => !isUntaxed(line)
const rateOf = ({ gst }: Line) => gst ?? 0

const taxable = (lines: Line[]) => rounded(lines.flatMap(({ amount, serviceCharge }) => [amount, serviceCharge]))
const amountsOf = (lines: Line[]) => ({ taxableAmount: taxable(lines), otherTaxAmt: rounded(lines.map(({ otherTaxAmt }) => otherTaxAmt)) })

const byRate = ({ about, lines }: Sale): Row[] =>
  [...grouped(lines.filter(isTaxed), rateOf)].map(([gst, ofRate]) => ({ ...about, gst, ...amountsOf(ofRate) }))

function byStateAndRate(sales: Sale[]): Row[] {
  const ofStates = [...grouped(sales, ({ about }) => about.state)].sort(([one], [other]) => (one < other ? -1 : 1))
  return ofStates.flatMap(([state, ofState]) =>
    byRate({ ...ofState[0], about: { type: 'OE', state, eGstIn: '' }, lines: ofState.flatMap(({ lines }) => lines) }),
  )
}

const untaxedRows = [
  { description: 'Inter-State supplies to registered persons', isOutside: true, isRegistered: true },
  { description: 'Intra-State supplies to registered persons', isOutside: false, isRegistered: true },
  { description: 'Inter-State supplies to unregistered persons', isOutside: true, isRegistered: false },
  { description: 'Intra-State supplies to unregistered persons', isOutside: false, isRegistered: false },
]

function untaxedSupplies(sales: Sale[]): Row[] {
  if (!sales.some(({ lines }) => lines.some(isUntaxed))) return []
  return untaxedRows.map(({ description, isOutside, isRegistered }) => {
    const ofRow = sales.filter((sale) => sale.isOutside === isOutside && sale.isRegistered === isRegistered)
    const lines = ofRow.flatMap((sale) => sale.lines.filter(isUntaxed))
    const isNilRated = ({ designation }: Line) => valuesOf(firstPicked(designation)).taxable === true
    return {
      description,
      nilRate: taxable(lines.filter(isNilRated)),
      exempted: taxable(lines.filter((line) => !isNilRated(line))),
      notGstSupply: 0,
    }
  })
}

/** Units as the authority names them. */
const units: Record<string, string> = {
  Head: 'OTH-OTHERS',
  Sqft: 'SQF-SQUARE FEET',
  piece: 'PCS-PIECES',
  Box: 'BOX-BOX',
  kg: 'KGS-KILOGRAMS',
}

function byCode(lines: Line[]): Row[] {
  const ofCodes = [...grouped(lines, ({ hsnCode, sacCode }) => hsnCode || sacCode || '')].filter(([code]) => code)
  return ofCodes
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([hsnCode, ofCode]) => {
      const [{ hsnCode: isGoods, uom }] = ofCode
      const taxes = (isInterState: boolean) => ofCode.filter(({ igst = 0 }) => igst > 0 === isInterState).map(({ gstAmt }) => gstAmt)
      const half = rounded(taxes(false).map((tax = 0) => tax / 2))
      return {
        hsnCode,
        description: nameOfMost(ofCode),
        uqc: isGoods ? (units[chosenText(uom)] ?? 'OTH-OTHERS') : 'NA',
        qty: rounded(ofCode.map(({ qty }) => qty)),
        totalValue: rounded(ofCode.map(({ totalPayable }) => totalPayable)),
        ...amountsOf(ofCode),
        igstAmt: rounded(taxes(true)),
        cgstAmt: half,
        sgstAmt: half,
      }
    })
}

/** What most heads are called. */
function nameOfMost(lines: Line[]): string {
  const named = grouped(lines, ({ designation, description }) => firstPicked(designation)?.name || description || '')
  const heads = [...named].map(([name, own]) => ({ name, count: rounded(own.map(({ qty }) => qty)) }))
  return heads.sort((one, other) => other.count - one.count)[0].name
}

/** Numbers count on behind what they begin with: "INV/26-27/" of "INV/26-27/0041". */
export function bySeries({ issued, deleted }: Returned['numbers']): Row[] {
  const cancelled = new Set(deleted)
  const documents = [...new Set([...issued, ...deleted])].filter(Boolean).map((number) => {
    const [, series = number, digits = ''] = /^(.*?)(\d+)\D*$/s.exec(number) ?? []
    return { number, series, count: Number(digits) }
  })
  return [...grouped(documents, ({ series }) => series).values()].map((ofSeries) => {
    const inOrder = ofSeries.sort((one, other) => one.count - other.count)
    return {
      natureOfDoc: 'Invoices for outward supply',
      srNoFrom: inOrder[0].number,
      srNoTo: inOrder.at(-1)!.number,
      totalNumber: inOrder.length,
      cancelled: inOrder.filter(({ number }) => cancelled.has(number)).length,
    }
  })
}

/** Their sum to the paisa. Half a paisa goes up, also where the fraction is a little short of it. */
function rounded(amounts: (number | undefined)[]): number {
  const sum = amounts.reduce<number>((total, amount) => total + (amount ?? 0), 0)
  return Math.round(Number((sum * 100).toFixed(4))) / 100
}
