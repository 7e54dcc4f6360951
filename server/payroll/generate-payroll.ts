/** The run that pays everybody for a month. It works in short transactions, and its answer tells how far it has come. */

import type { RecordOf } from 'core/brxl/records'
import { formatBusinessDate } from 'core/utils/vyx-template/business-date'
import { vyxUtility } from 'core/utils/vyx-utility'
import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import { toldApart } from 'core/utils/vyx-utility/told-apart'
import { shortRecord } from 'server/records/short-record'
import { Refusal } from 'server/refusal'
import { blocks, type InFirm, notMade, type Outcome, RunLost, resultOf, runInFirm, tellDone } from 'server/runs'
import { type Firm, rule } from 'server/txns/firm'
import type { StreamedRun } from 'server/txns/txn-run'
import { storeSheets } from './attendance-sheets'
import { lateBonuses, type Payday, readPaydays } from './late-bonuses'
import { stillAllocated } from './left-out'
import { nameOf } from './names'
import { monthNumber, monthOfNumber, monthTitle, type PayMonth } from './pay-month'
import { type PayRules, readPayRules } from './pay-rules'
import { findPayees, type PayeeGroup, readPayees } from './payees'
import { payslipsOf } from './payslip'
import type { Draft, Office } from './payslip-parts'
import { payrollQuestion } from './question'
import { readPayslips, type Stored, storePayslips } from './store-payslips'

/** Read together, which takes some queries, and stored together. Meanwhile others wait for the embedded database. */
const readAtOnce = 15
const storedAtOnce = 10

export function generatePayroll(run: StreamedRun): AsyncIterable<unknown> {
  const { system, folder, input } = run
  const { month, choice } = payrollQuestion(input)
  return runInFirm('payroll', run, async (inFirm, tell) => {
    const { people, terms } = await inFirm(async (firm) => ({
      people: await findPayees(firm, month, choice),
      terms: {
        month,
        rulesOf: await readPayRules(firm, system.doctypes, folder.args),
        office: await readOffice(firm),
        paydays: await readPaydays(firm, month),
        timezone: firm.timezone,
        groups: new Map(),
      },
    }))
    await tell({ index: String(people.length) })

    const outcomes: [employee: number, outcome: Outcome][] = []
    let done = 0
    for (const ids of blocks(people, readAtOnce)) await payGroup(ids)
    outcomes.push(...changedSalaries(terms))
    const titles = toldApart(outcomes.map(([id, { title }]) => ({ id, text: title })))
    await tell(resultOf(outcomes.map(([, outcome], at) => ({ ...outcome, title: titles[at] }))))

    /** Where something of one of them cannot be read, the others are paid without him. */
    async function payGroup(ids: number[]) {
      const group = await inFirm((firm) => readPayees(firm, month, ids)).catch((failure) => {
        if (failure instanceof RunLost) throw failure
        return failure as Error
      })
      if (!(group instanceof Error)) {
        for (const some of blocks(ids, storedAtOnce)) await report(some, await payBlock(inFirm, terms, group, some))
      } else if (ids.length === 1) await report(ids, new Map([[ids[0], notPaid(String(ids[0]), group)]]))
      else for (const half of blocks(ids, Math.ceil(ids.length / 2))) await payGroup(half)
    }

    async function report(ids: number[], stored: Map<number, Stored>) {
      for (const id of ids) {
        const { records, outcomes: own } = stored.get(id)!
        outcomes.push(...own.map((outcome): [number, Outcome] => [id, outcome]))
        const short = records.map((record) => shortRecord(system.doctypes, folder, record))
        await tellDone(tell, short, ++done)
      }
    }
  })
}

interface PayTerms {
  month: PayMonth
  rulesOf: (month: PayMonth) => PayRules
  office: Office
  paydays: Payday[]
  timezone: string
  /** The salary groups by which people were paid. */
  groups: Map<number, RecordOf<'salarystructuregroups'>>
}

/** A group has no month from which it holds: who raises it in April and then pays March pays March by it as well. */
function changedSalaries({ month, timezone, groups }: PayTerms): [group: number, outcome: Outcome][] {
  const next = monthOfNumber(monthNumber(month) + 1)
  const monthEnd = vyxUtility.getFirstDateOfMonth(next.month, next.year, timezone)
  const isBefore = (time: string | null | undefined) => Boolean(time) && new Date(time!) < monthEnd
  const changed = [...groups.values()].filter(({ creationDate, lastModified }) => isBefore(creationDate) && !isBefore(lastModified))
  return changed.map(({ id, lastModified, attributes }) => {
    const when = formatBusinessDate(lastModified, 'dd-MM-yyyy', timezone)
    const err = `Salary Structure Group ${id} was changed on ${when}, and ${monthTitle(month)} is computed by what it says now. If that is meant for later months only, enter the old amounts, run again, and then enter the new ones.`
    return [id, { title: firstPicked(attributes.customFields.designation)?.name ?? String(id), status: 'To check', err }]
  })
}

/** Staff without a contract is insured as the profile of the business says, in the district of its head office. */
async function readOffice({ businessRow, find }: Firm): Promise<Office> {
  const profile = businessRow.attributes!.customFields as Office['terms'] & {
    locationItems?: { headOffice?: boolean; districtId?: number[] }[]
  }
  const ids = profile.locationItems?.find(({ headOffice }) => headOffice)?.districtId
  const [district] = ids?.length ? await find('district', rule`id containedIn ${ids}`) : []
  return { terms: profile, district: valuesOf(district).districtCode as number | undefined }
}

/** All of them together, or where that fails each on his own: one failure never stops the others. */
async function payBlock(inFirm: InFirm, terms: PayTerms, group: PayeeGroup, ids: number[]): Promise<Map<number, Stored>> {
  const results = new Map(ids.map((id) => [id, compute(terms, group, id)]))
  const store = (some: number[]) => inFirm((firm) => storeBlock(firm, terms, group, some, results))
  try {
    return await store(ids)
  } catch (failure) {
    if (failure instanceof RunLost) throw failure
  }
  const stored = new Map<number, Stored>()
  for (const id of ids) {
    const own = await store([id]).catch((failure) => new Map([[id, notPaid(titleOf(group, id), failure)]]))
    stored.set(id, own.get(id)!)
  }
  return stored
}

type Result = Draft[] | Stored

function compute({ month, rulesOf, office, groups }: PayTerms, { payees, deleted, faults }: PayeeGroup, id: number): Result {
  const payee = payees.get(id)
  if (!payee) {
    return deleted.has(id) ? notPaid(deleted.get(id)!, new Refusal(422, stillAllocated)) : { outcomes: [], records: [] }
  }
  try {
    const fault = faults.get(id) ?? payee.duty?.allocations.find((allocation) => allocation.fault)?.fault
    if (fault) throw new Refusal(422, fault)
    const drafts = payslipsOf(payee, month, rulesOf, office)
    for (const group of drafts.flatMap((draft) => draft.groups ?? [])) groups.set(group.id, group)
    return drafts
  } catch (failure) {
    return notPaid(nameOf(payee.employee), failure)
  }
}

const notPaid = (title: string, failure: unknown): Stored => ({ outcomes: [notMade(title, failure)], records: [] })

/** He has a payslip from before, of which nobody can tell any more whether it is right. */
const unchanged = (outcome: Outcome): Outcome => ({ ...outcome, status: 'Unchanged' })

const titleOf = ({ payees }: PayeeGroup, id: number) => (payees.has(id) ? nameOf(payees.get(id)!.employee) : String(id))

async function storeBlock(
  firm: Firm,
  { month, paydays }: PayTerms,
  group: PayeeGroup,
  ids: number[],
  results: Map<number, Result>,
): Promise<Map<number, Stored>> {
  const stored = new Map<number, Stored>()
  const { payees, duties, unpaid, toCheck } = group
  const payslips = await readPayslips(firm, month, ids)
  const bonuses = ids.map((id) => {
    const result = results.get(id)!
    return { id, drafts: Array.isArray(result) ? result : undefined, present: payslips.get(id) }
  })
  const late = await lateBonuses(firm, month, paydays, bonuses)
  for (const id of ids) {
    const result = results.get(id)!
    const present = payslips.get(id)
    const kept = present && !Array.isArray(result) ? { ...result, outcomes: result.outcomes.map(unchanged) } : result
    stored.set(id, Array.isArray(kept) ? await storePayslips(firm, payees.get(id)!, kept, present) : kept)
    const err = unpaid.get(id)
    if (err) stored.get(id)!.outcomes.push({ title: titleOf(group, id), status: payees.get(id)?.duty ? 'Paid in part' : 'Not made', err })
    for (const reason of [...(toCheck.get(id) ?? []), late.get(id)])
      if (reason) stored.get(id)!.outcomes.push({ title: titleOf(group, id), status: 'To check', err: reason })
  }
  await storeSheets(
    firm,
    month,
    ids,
    duties.filter(({ employee }) => ids.includes(employee.id)),
  )
  return stored
}
