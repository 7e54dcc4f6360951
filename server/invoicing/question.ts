import type { Options } from 'core/brxl/records'
import { type PayMonth, payMonth } from 'server/payroll'
import type { Folder } from 'server/records/folder'
import { readChanges } from 'server/txns/input'

/** What somebody asks for. */
export interface InvoiceQuestion {
  /** The month that the invoices are of. */
  month: PayMonth
  /** Whose work is billed: the same month, or the one that arrears are for. */
  workMonth: PayMonth
  /** Only what the new rates of that month are above the old ones. */
  isArrear: boolean
  contractIds?: number[]
  /** Only the sites under this GSTIN of the customer. */
  cgstIn?: string
  /** Bills what was agreed, whoever was there. */
  expected?: Expected
  printPreviewTemplate?: number[]
}

export interface Expected {
  /** What was entered, and for which contract. The others have theirs. */
  items: ExpectedItem[]
  contractId?: number
  useWorkingDays: boolean
}

/** An entry of "Contract Items". */
interface ExpectedItem {
  locationCode?: string
  designation?: number[]
  shiftCode?: string | { id: string }
  workingHrs?: number
  qty?: number
  monthlyRate?: number
  dailyRate?: number
  from?: string
  expectedAttendanceDays?: number
  expectedOvertimeHrs?: number
}

interface Posted {
  month?: Options['month']
  year?: string
  contractId?: number[]
  cgstIn?: string
  generateArrear?: boolean
  arrearMonth?: Options['month']
  arrearYear?: string
  expectedAttendance?: boolean
  useWorkingDays?: boolean
  printPreviewTemplate?: number[]
  invContractItems?: ExpectedItem[]
}

export function invoiceQuestion(folder: Folder, input: Record<string, unknown>): InvoiceQuestion {
  const posted = (readChanges(folder, folder.fields, input).attributes.customFields ?? {}) as Posted
  const month = payMonth(posted.month, posted.year)
  const isArrear = posted.generateArrear === true
  return {
    month,
    workMonth: isArrear ? payMonth(posted.arrearMonth, posted.arrearYear) : month,
    isArrear,
    contractIds: posted.contractId ?? undefined,
    cgstIn: posted.cgstIn ?? undefined,
    printPreviewTemplate: posted.printPreviewTemplate ?? undefined,
    expected: posted.expectedAttendance
      ? { items: posted.invContractItems ?? [], contractId: posted.contractId?.[0], useWorkingDays: posted.useWorkingDays === true }
      : undefined,
  }
}
