/** What regular and arrear payslips share. */
import type { FieldsOf, RecordOf, ValuesOf } from 'core/brxl/records'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import type { DueArrears } from './arrears'
import type { Duty } from './duty'
import type { Terms } from './insurance'
import { roundMoney } from './money'
import { earnedMonth, type PayMonth } from './pay-month'
import type { SalaryLine } from './pay-rules'
import { earningHeads, earningsOf, heads, type Work } from './salary'

/** Everything that the records say about somebody's pay. */
export interface Payee {
  employee: RecordOf<'employees'>
  /** No pay follows from which more could be deducted. */
  isLeaving: boolean
  /** None for somebody who is only due an arrear or a reimbursement. */
  duty?: Duty
  structures: RecordOf<'salarystructure'>[]
  loans: RecordOf<'advance'>[]
  arrears: DueArrears[]
  /** The arrears that were entered for this month, to be paid in others. */
  madeGood: number
  deductions: RecordOf<'deductions'>[]
  reimbursements: RecordOf<'reimbursements'>[]
  /** His other payslips, as far as loans, arrears or a bonus need them. */
  history: RecordOf<'payslips'>[]
}

/** What staff without a contract is insured by. */
export interface Office {
  terms: Terms
  district?: number
}

export interface Draft {
  values: FieldsOf<'payslips'>
  /** Of an arrear payslip the month that it makes good. */
  arrearOf?: PayMonth
  /** The arrears that it pays, each with its line. */
  arrears?: number[]
  /** The bonus that was earned and is paid in a later month, by its policy. */
  bonusEarned?: Record<string, number>
  /** The bonus of earlier months that is paid with this one, by its policy and month. */
  bonusPaid?: Record<string, number>
  /** What could not be deducted, because the pay is too small. */
  notes: string[]
  /** The salary groups that it was computed by. */
  groups?: RecordOf<'salarystructuregroups'>[]
}

export const totalOf = (earned: ValuesOf<'payslips'>) => roundMoney(earningsOf({ amounts: earned }))

/** A run that comes again leaves nothing of the one before. */
export const noAmounts: FieldsOf<'payslips'> = Object.fromEntries([...heads, ...earningHeads, 'incomeTax'].map((head) => [head, 0]))

const deductionNames = {
  pf: 'the provident fund',
  esi: 'the state insurance',
  professionalTax: 'the professional tax',
  lwfDeduction: 'the welfare fund',
  otherDeductions: 'the deductions',
  advance: 'the loan',
}
export type Deductions = Record<keyof typeof deductionNames, number>

/** Nobody owes money for having worked: in their order the deductions take what is there. */
export function deduct<Asked extends Partial<Deductions>>(earned: number, asked: Asked): { deducted: Asked; notes: string[] } {
  let left = Math.max(earned, 0)
  const notes: string[] = []
  const deducted: Partial<Deductions> = {}
  for (const [name, amount] of Object.entries(asked) as [keyof Deductions, number][]) {
    const taken = roundMoney(Math.min(amount, left))
    deducted[name] = taken
    left = roundMoney(left - taken)
    if (taken < roundMoney(amount)) notes.push(`${roundMoney(amount - taken).toFixed(2)} of ${deductionNames[name]}`)
  }
  return { deducted: deducted as Asked, notes }
}

type LineDeductions = Pick<SalaryLine, 'pf' | 'esi' | 'professionalTax' | 'lwfDeduction' | 'employerLwfDeduction'>

/** What was earned at one place, or in the office, and what is deducted from just that. */
export function lineOf({ amounts, contract, designation }: Pick<Work, 'amounts' | 'contract' | 'designation'>, deducted: LineDeductions) {
  return {
    ...amounts,
    ...deducted,
    contractId: contract?.id ?? null,
    customerId: valuesOf(contract).customerId?.map(({ id }) => id) ?? null,
    designation: designation?.id ?? null,
  }
}

export const arrearKey = (earned?: PayMonth) => `${earned?.month}/${earned?.year}`

/** Tells the payslips of one month apart. Those of arrears go by the month that they make good. */
export function keyOf(payslip: RecordOf<'payslips'>): string {
  const values = valuesOf(payslip)
  return values.payslipType?.id === 'arrear' ? arrearKey(earnedMonth(values)) : 'regular'
}

/** Only what a run has made and nobody has touched since carries its mark. */
export function reasonToKeep(payslip: RecordOf<'payslips'>): string | undefined {
  if (valuesOf(payslip).payslipStatus?.id === 'approved') return 'Approved, unchanged'
  return payslip.attributes.computed ? undefined : 'Corrected by hand, unchanged'
}
