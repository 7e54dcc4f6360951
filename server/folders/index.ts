/**
 * What single folders do of their own: a file for each of them. Their steps, such as the approval of a quotation, are entered in
 * `server/txns/functions.ts`; what happens whenever a record is stored is entered here, also by capabilities.
 */
import type { FolderPlan } from 'server/records/folder-plan'
import { addressBook } from './address-book'
import { businessPolicy } from './business-policy'
import { employees } from './employees'
import type { FolderWork } from './folder-work'
import { invoices } from './invoices'
import { attendance, leaves } from './leaves'
import { partners } from './partners'

/** By the id of a folder, or by the kind of which it is. */
const works: Record<string, FolderWork> = {
  employees,
  partners,
  addressbook: addressBook,
  attendance,
  leaves,
  invoices,
  businesspolicy: businessPolicy,
}

const none: FolderWork = {}

export function workOf({ id, kind = id }: Pick<FolderPlan, 'id'> & Partial<FolderPlan>): FolderWork {
  const name = [id, kind].find((each) => Object.hasOwn(works, each))
  return name ? works[name] : none
}
