import type { DoctypeArgs, TxnDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { isWritten } from '../written-texts'

/** True or false, or what must hold on the record: each text, and one of the partner groups must be the user's. */
export type PermissionRule = boolean | { texts: string[]; partnerGroups?: string[] }

const adminOnly = 'env.employee.groups contains "admin"'

/**
 * What must hold before the user may run `txn`. The texts stand apart, because one that ends in ";" or is a single call
 * cannot be joined to another. Group names are compared, never written into a text.
 */
export function permissionRule(args: DoctypeArgs, txn: TxnDef): PermissionRule {
  if (args.shared) return sharedRule(txn)
  const texts = [txn.permissions, txn.conditions].filter(isWritten)
  if (texts.length > 0) return { texts }
  return txn.system === true ? txn.check === true : { texts: [adminOnly] }
}

/** Whether the user's business is among those for which a rule is meant. */
export function isForPartner({ partnerEnv }: DoctypeArgs, { partnerGroups }: Exclude<PermissionRule, boolean>): boolean {
  return !partnerGroups || vyxUtility.intersection(partnerGroups, partnerEnv?.groups).length > 0
}

/** In another business's folder only what that business shares counts. */
function sharedRule({ sharedGroups, sharedPermissions }: TxnDef): PermissionRule {
  const texts = [sharedPermissions].filter(isWritten)
  if (Array.isArray(sharedGroups) && sharedGroups.length > 0) return { texts, partnerGroups: sharedGroups }
  return texts.length > 0 && { texts }
}
