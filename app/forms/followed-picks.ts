/** What follows a pick that somebody exchanges in a stored record, by folder. Forms and saves ask here, and name no folder. */
import { createBilling } from './billed-customer'

interface FollowedPick {
  /** Computes the record of a form, which has one of these for itself. */
  begin: typeof createBilling
  /** What is filled in after a field was entered. Whose value is kept decides that too. */
  followers: Record<string, string[] | undefined>
}

export const followedPicks: Record<string, FollowedPick | undefined> = {
  invoices: {
    begin: createBilling,
    followers: { customerId: ['name', 'cgstIn', 'cBillingState'], cgstIn: ['cBillingState'] },
  },
}
