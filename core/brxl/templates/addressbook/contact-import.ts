/** Contacts of a phone's address book as the input of an import. */
import type { QueryFn } from 'core/lib/vyx-doctypes'

const shared = [
  ...['mobile', 'countryCode', 'address1', 'city', 'state', 'zipcode'],
  ...['websiteUrl', 'emailId', 'contactPersonDesignation'],
]

/** Keys of the input and where each comes from. A team member is the person, an account the organisation. */
const sourcesByTxn: Record<string, Record<string, string>> = {
  importAccounts: { name: 'name', contactPerson: 'contactPerson' },
  importTeam: { name: 'contactPerson' },
}

/** Inputs: `contactRow`, `selTxn` (the import) and `userInputSource`. Anything unknown gives an empty input. */
export const userInputFromImportRow: QueryFn<Record<string, unknown>> =
  () =>
  ({ contactRow, selTxn = '', userInputSource }) => {
    if (userInputSource !== 'deviceContacts' || !Object.hasOwn(sourcesByTxn, selTxn)) return {}
    const contact = (contactRow ?? {}) as Record<string, unknown>
    const sources = { ...sourcesByTxn[selTxn], ...Object.fromEntries(shared.map((key) => [key, key])) }
    return Object.fromEntries(Object.entries(sources).map(([key, source]) => [key, contact[source]]))
  }
