import { isDeepStrictEqual } from 'node:util'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import type { FolderWork } from './folder-work'

export const invoices: FolderWork = {
  /** Somebody else is billed by his own GSTIN, state and sites. Another GSTIN of the same customer moves nobody. */
  filledAnew({ before, after }) {
    if (!before) return []
    const isOther = (id: string) => !isDeepStrictEqual(valuesOf(after)[id], valuesOf(before)[id])
    if (isOther('customerId')) return ['cgstIn', 'cBillingState', 'invoiceItems']
    return isOther('cgstIn') && valuesOf(after).cgstIn ? ['cBillingState'] : []
  },
}
