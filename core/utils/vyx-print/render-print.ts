import { vyxTemplate } from 'core/utils/vyx-template'
import { vyxUtility } from 'core/utils/vyx-utility'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { idOf, linesOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { missingInInvoice } from './invoice'
import type { PrintedRecord, Values } from './values'

/** What stands around the records of one print. */
export interface PrintFrame {
  /** The folder's own layout, for records without one. */
  layout?: string | null
  /** The profile of the business whose records are printed. */
  profile: Values
  /** The signed-in user, with `webServerBaseUrl` for pictures. */
  env: Values & { timezone?: string }
}

/** The markup of one record that `printedRecord` completed. */
export function renderPrint(record: PrintedRecord, { layout, profile, env }: PrintFrame): string {
  const { printPreviewTemplate: picked } = valuesOf(record)
  const template = typeof picked === 'string' && picked ? picked : layout
  if (!template?.trim()) throw new Error('There is no layout. Administrators can enter one as "Print Preview Template" of the folder.')
  const businessRow = businessRowOf(vyxUtility.clone(profile), record)
  // In a folder that another business shares, the letter is that business's.
  const own = { ...env, businessName: profile.name || env.businessName, addressbookMemberName: env.employeeName }
  try {
    return vyxTemplate.processTemplate(template, { row: record, businessRow, env: own }, { html: true, timezone: env.timezone })
  } catch (failure) {
    const missing = record.type === 'invoices' && missingInInvoice(valuesOf(record))
    throw missing ? new Error(missing) : failure
  }
}

/** The business as the record's layout sees it, with the branch that the record names. */
function businessRowOf(profile: Values, record: PrintedRecord): Values {
  const { busLocIdx, businessLocationId } = valuesOf(record)
  const branches = linesOf(profile.locationItems)
  const named = idOf(busLocIdx ?? businessLocationId)
  const code = typeof named === 'number' ? branches[named]?.locationCode : named
  const headOffice = branches.find((branch) => branch.headOffice === true) ?? branches[0]
  const branch = code ? branches.find(({ locationCode }) => locationCode === code) : headOffice
  const registration = registrationOf(linesOf(profile.gstInItems), code || branch?.locationCode, idOf(branch?.state ?? profile.state))
  const logo = [profile.logo ?? []].flat().map((picked) => (isPlainObject(picked) ? picked : { id: picked }))
  return {
    ...branch,
    phone: branch?.telephone,
    emailId: profile.email,
    websiteUrl: profile.websiteUrl,
    attributes: { customFields: { ...profile, logo, gstIn: registration?.gstIn } },
  }
}

/** The one that names the branch, else one that is meant for the whole state. */
function registrationOf(registrations: Values[], code: unknown, state: unknown): Values | undefined {
  const codesOf = ({ locationCode }: Values) => [locationCode].flat().map(idOf).filter(Boolean)
  const isOfState = (each: Values) => codesOf(each).length === 0 && (!state || idOf(each.state) === state)
  return registrations.find((each) => codesOf(each).includes(code)) ?? registrations.find(isOfState)
}
