/** Brings the payslips of some people to what was computed for them. What people have approved or corrected stays. */
import { isDeepStrictEqual } from 'node:util'
import type { FieldsOf, RecordOf, ValuesOf } from 'core/brxl/records'
import { vyxUtility } from 'core/utils/vyx-utility'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { Outcome } from 'server/runs'
import { type Firm, firmOf, rule } from 'server/txns/firm'
import type { TxnRun } from 'server/txns/txn-run'
import { fingerprint } from './fingerprint'
import { roundMoney } from './money'
import { nameOf } from './names'
import { earnedMonth, monthTitle, type PayMonth } from './pay-month'
import { arrearKey, type Draft, keyOf, type Payee, reasonToKeep, totalOf } from './payslip-parts'
import { isBeforeJoining } from './unemployed-days'
import { amountsOf, storedLines, wholeLines } from './wage-lines'

export interface Stored {
  outcomes: Outcome[]
  /** The payslips that were made or changed. */
  records: RecordOf<'payslips'>[]
}

/** The payslips of a month, by their employee. Nobody approves or corrects them until the transaction ends. */
export async function readPayslips(firm: Firm, { month, year }: PayMonth, employeeIds: number[]) {
  const meant = rule`month == ${month} and year == ${year} and employeeId containedIn ${employeeIds}`
  const payslips = await firm.findPicking('payslips', 'employeeId', employeeIds, meant, 'locked')
  return grouped(payslips, (payslip) => idOf(valuesOf(payslip).employeeId))
}

export async function storePayslips(
  firm: Firm,
  { employee, madeGood }: Payee,
  drafts: Draft[],
  present: RecordOf<'payslips'>[] = [],
): Promise<Stored> {
  const stored: Stored = { outcomes: [], records: [] }
  const left = new Map(present.map((payslip) => [keyOf(payslip), payslip]))
  for (const draft of drafts) {
    const title = titleOf(nameOf(employee), draft.arrearOf)
    const key = draft.arrearOf ? arrearKey(draft.arrearOf) : 'regular'
    const known = left.get(key)
    left.delete(key)
    const kept = known && reasonToKeep(known)
    const status = kept ?? withNotes(known ? 'Updated' : 'Created', draft.notes)
    const due = totalOf(draft.values as ValuesOf<'payslips'>)
    stored.outcomes.push({ title, status, ...(kept && outdated(known!, due, draft.arrearOf ? 0 : madeGood)) })
    if (!kept) stored.records.push(...(await storeDraft(firm, employee, draft, known)))
  }
  for (const payslip of left.values()) {
    const kept = reasonToKeep(payslip)
    const title = titleOf(payslip.name || nameOf(employee), keyOf(payslip) === 'regular' ? undefined : earnedMonth(valuesOf(payslip)))
    if (isOfFormerTime(payslip, employee, firm.timezone)) {
      const err = 'By "Date of Joining" he came later. Delete it if he was not here before.'
      stored.outcomes.push({ title, status: kept ?? 'Unchanged', err })
      continue
    }
    stored.outcomes.push({ title, status: kept ?? 'Nothing to pay, deleted', ...(kept && outdated(payslip, 0, 0)) })
    if (!kept) await firm.remove('payslips', [payslip])
  }
  return stored
}

/** "Ravi, arrears of May 2026", beside the payslip of the month itself. */
const titleOf = (name: string, earned?: PayMonth) => (earned ? `${name}, arrears of ${monthTitle(earned)}` : name)

/** Who has left and come back has a new date of joining, and was paid for months before it. */
function isOfFormerTime(payslip: RecordOf<'payslips'>, employee: RecordOf<'employees'>, timezone: string): boolean {
  const { month, year } = valuesOf(payslip)
  return isBeforeJoining({ employee, day: vyxUtility.getLastDateOfMonth(month!.id, year!.id, timezone) })
}

/** Attendance, leave or salary may have changed since somebody approved it. Less than a rupee is nobody's concern. */
function outdated(payslip: RecordOf<'payslips'>, due: number, madeGood: number): Pick<Outcome, 'err'> {
  const { payslipStatus, totalEarnings = 0 } = valuesOf(payslip)
  const lacking = roundMoney(due - totalEarnings)
  const [less, more] = [roundMoney(lacking - madeGood), -lacking]
  if (payslipStatus?.id !== 'approved' || (less < 1 && more < 1)) return {}
  if (less < 1) return { err: `Approved with ${more.toFixed(2)} more than is due now. Delete it and run again.` }
  const later = keyOf(payslip) === 'regular' ? 'pay an arrear' : 'let the arrears start later'
  return { err: `Approved with ${less.toFixed(2)} less than is due now. Delete it and run again, or ${later}.` }
}

const withNotes = (status: string, notes: string[]) => (notes.length ? `${status}. Not deducted: ${notes.join(', ')}` : status)

async function storeDraft(
  firm: Firm,
  employee: RecordOf<'employees'>,
  { values, bonusEarned = {}, bonusPaid, arrears }: Draft,
  known?: RecordOf<'payslips'>,
): Promise<RecordOf<'payslips'>[]> {
  const name = nameOf(employee)
  const computed = fingerprint({ name, values, bonusEarned, bonusPaid, arrears })
  if (known?.attributes.computed === computed) return []
  const given = { name, attributes: { computed, bonusEarned, bonusPaid, arrears } }
  return known ? firm.edit('payslips', [known], values, given) : [await firm.create('payslips', values, given)]
}

type Lines = FieldsOf<'payslips'>['contractSalaryItems']

/** Somebody has edited payslips: no run changes them any more. Their lines follow changed amounts, unless he has edited these as well. */
export async function markCorrected(txn: TxnRun) {
  const firm = firmOf(txn)
  const before = new Map((txn.before as RecordOf<'payslips'>[]).map((payslip) => [payslip.id, valuesOf(payslip)]))
  const corrected: RecordOf<'payslips'>[] = []
  for (const payslip of txn.records as RecordOf<'payslips'>[]) {
    const [old, values] = [before.get(payslip.id)!, valuesOf(payslip)]
    const lines = storedLines(values)
    const isOutdated = isDeepStrictEqual(lines, storedLines(old)) && !isDeepStrictEqual(amountsOf(values), amountsOf(old))
    const contractSalaryItems = isOutdated ? (wholeLines(values, lines) as Lines) : undefined
    corrected.push(...(await firm.edit('payslips', [payslip], { contractSalaryItems }, { attributes: { computed: null } })))
  }
  return corrected
}
