/** What follows a pick that somebody exchanges in a stored record, by folder. Forms and saves ask here, and name no folder. */
import { createBilling } from './billed-customer'
import type { Row } from './record-form'

interface FollowedPick {
  /** Begins a form, and gives what computes its record from then on. `stored` is the record as it was opened. */
  begin(): (record: Row, stored: Row, compute: () => void) => void
  /** What is filled in after a field was entered. Whose value is kept decides that too. */
  followers: Record<string, string[] | undefined>
}

export const followedPicks: Record<string, FollowedPick | undefined> = {
  invoices: {
    begin: createBilling,
    followers: { customerId: ['name', 'cgstIn', 'cBillingState'], cgstIn: ['cBillingState'] },
  },
}
