/** The run that bills the contracts of a month, one after another, each in short transactions. */
import type { RecordOf } from 'core/brxl/records'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { type ContractDuties, contractsWithPeople, dutiesUnder, findDoubtfulWork, runningIn, sumOf } from 'server/payroll'
import { shortRecord } from 'server/records/short-record'
import { blocks, type InFirm, notMade, type Outcome, resultOf, runInFirm, tellDone } from 'server/runs'
import { type Firm, rule } from 'server/txns/firm'
import type { StreamedRun } from 'server/txns/txn-run'
import { type Bill, billsOf, withoutWork } from './bills'
import { type BilledMonth, readMonth } from './contract-month'
import { type InvoiceQuestion, invoiceQuestion } from './question'
import { daysOn, lostIn, numberOf, outdated } from './unbilled'

/** Read together, while others wait. */
const peopleAtOnce = 30

export function generateInvoices(run: StreamedRun): AsyncIterable<unknown> {
  const { system, folder, input } = run
  const question = invoiceQuestion(folder, input)
  return runInFirm('invoices', run, async (inFirm, tell) => {
    const contractIds = await inFirm((firm) => findContracts(firm, question))
    await tell({ index: String(contractIds.length) })
    const outcomes = await inFirm((firm) => findDoubts(firm, question))
    for (const [position, id] of contractIds.entries()) {
      const made = await billContract(inFirm, question, id)
      outcomes.push(...made.outcomes)
      const short = made.invoices.map((invoice) => shortRecord(system.doctypes, folder, invoice))
      await tellDone(tell, short, position + 1)
    }
    await tell(resultOf(outcomes))
  })
}

interface Made {
  outcomes: Outcome[]
  invoices: RecordOf<'invoices'>[]
}

/** Those that have ended as well, as long as anybody is allocated there: his work would be on no invoice. */
async function findContracts(firm: Firm, { workMonth, contractIds }: InvoiceQuestion): Promise<number[]> {
  if (contractIds) return firm.findIds('contracts', rule`id containedIn ${contractIds}`)
  const running = await firm.findIds('contracts', runningIn(workMonth))
  return [...new Set([...running, ...(await contractsWithPeople(firm, workMonth))])].sort((a, b) => a - b)
}

/** People whose work no invoice can hold, or who are billed and not paid. */
async function findDoubts(firm: Firm, { workMonth, contractIds, expected, isArrear }: InvoiceQuestion): Promise<Outcome[]> {
  if (expected || isArrear) return []
  const billed = await firm.findIds('invoices', rule`month == ${workMonth.month} and year == ${workMonth.year}`, 'contractId')
  const doubtful = await findDoubtfulWork(firm, workMonth, billed, contractIds)
  return doubtful.map(({ name, reason, isLost }) => ({ title: name, status: isLost ? 'Not billed' : 'To check', err: reason }))
}

async function billContract(inFirm: InFirm, question: InvoiceQuestion, id: number): Promise<Made> {
  const made: Made = { outcomes: [], invoices: [] }
  let title = `Contract ${id}`
  try {
    const found = await inFirm((firm) => readMonth(firm, question, id))
    title = found.customer.name || title
    if (!question.isArrear && found.invoices.length && beginsLater(found, question)) {
      return { invoices: [], outcomes: found.invoices.map((invoice) => ({ title, status: `Invoice ${numberOf(invoice)} exists` })) }
    }
    const under = await readDuties(inFirm, found, question)
    const { duties, lost } = under
    const { bills, unbilled } = billsOf(found, duties, question)
    const cameBack = holdsDaysBeforeJoining(found, under, question)
    for (const bill of bills) await makeInvoice(bill, found.contract, cameBack)
    const idle = withoutWork(found, duties, question).map(numberOf)
    const advice = cameBack ? {} : { err: 'There is no work for it any more. Delete it.' }
    made.outcomes.push(...idle.map((no) => ({ title, status: `Invoice ${no} exists`, ...advice })))
    const stillLost = lost.filter(({ beforeJoining }) => !(cameBack && beforeJoining))
    const lostDays = question.isArrear ? [] : lostIn(stillLost, found.timezone)
    made.outcomes.push(...[...unbilled, ...lostDays].map((err) => ({ title, status: 'Not billed', err })))
    if (!made.outcomes.length && !found.month && !question.contractIds) return made
  } catch (failure) {
    made.outcomes.push(notMade(title, failure))
  }
  if (!made.outcomes.length) made.outcomes.push({ title, status: 'Nothing to bill' })
  return made

  /** `cameBack`: somebody has left and joined again. By his new date his days before do not count, but they were worked. */
  async function makeInvoice({ known, repriced, ...bill }: Bill, contract: BilledMonth['contract'], cameBack: boolean) {
    if (known) {
      // One that is made anew has the new rates as well.
      const err = (!cameBack && outdated(known, bill.values, contract)) || repriced
      return made.outcomes.push({ title, status: `Invoice ${numberOf(known)} exists`, ...(err && { err }) })
    }
    try {
      made.invoices.push(await inFirm((firm) => storeInvoice(firm, title, bill)))
      return made.outcomes.push({ title, status: 'Created' })
    } catch (failure) {
      return made.outcomes.push(notMade(title, failure))
    }
  }
}

/**
 * Whether the days of those who have come back are billed already. They include rest, so half of them is enough. Less than that is
 * attendance of others that was corrected since.
 */
function holdsDaysBeforeJoining(found: BilledMonth, { duties, lost, beforeJoining }: ContractDuties, question: InvoiceQuestion): boolean {
  // Whoever is on an invoice had another date of joining when it was made.
  const wasEdited = ({ employee }: (typeof beforeJoining)[number]) =>
    found.invoices.some(({ creationDate }) => employee!.lastModified! > creationDate!)
  const named = sumOf(lost, ({ days, beforeJoining }) => (beforeJoining ? new Set(days.map(Number)).size : 0))
  const days = named + beforeJoining.filter(wasEdited).length
  if (!days) return false
  const { bills } = billsOf(found, duties, { ...question, isArrear: false, cgstIn: undefined })
  return daysOn(found.invoices.map(valuesOf)) - daysOn(bills.map(({ values }) => values)) > days / 2
}

/** Contracts are renewed by new dates as well. What was billed before stays right. */
function beginsLater({ contract, timezone }: BilledMonth, { workMonth: { month, year } }: InvoiceQuestion): boolean {
  const { contractPeriod } = valuesOf(contract)
  return Boolean(contractPeriod?.min) && new Date(contractPeriod!.min!) > vyxUtility.getLastDateOfMonth(month, year, timezone)
}

async function readDuties(inFirm: InFirm, { contract, employeeIds }: BilledMonth, { workMonth }: InvoiceQuestion): Promise<ContractDuties> {
  const found: ContractDuties = { duties: [], lost: [], beforeJoining: [] }
  for (const some of blocks(employeeIds, peopleAtOnce)) {
    const { duties, lost, beforeJoining } = await inFirm((firm) => dutiesUnder(firm, workMonth, contract.id, some))
    found.duties.push(...duties)
    found.lost.push(...lost)
    found.beforeJoining.push(...beforeJoining)
  }
  return found
}

function storeInvoice(firm: Firm, name: string, { values, billedItems }: Pick<Bill, 'values' | 'billedItems'>) {
  return firm.create('invoices', { ...values, invoiceType: 'taxInvoice' }, { name, attributes: { billedItems } })
}
