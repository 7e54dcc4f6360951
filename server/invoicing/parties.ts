/** Who bills whom. Each pair of GSTINs has invoices of its own. */
import type { RecordOf } from 'core/brxl/records'
import { getObjectValue } from 'core/utils/vyx-payroll-engine/stored-values'
import { firstPicked, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { StoredRecord } from 'server/records/stored-record'

interface Parties {
  /** The same for all sites that go onto one invoice. */
  key: string
  businessLocationId?: string
  cgstIn?: string
  cBillingState?: string
}

/** The profile holds options as they were chosen, or their ids. */
interface Profile {
  state?: unknown
  locationItems?: { locationCode?: string; state?: unknown; headOffice?: boolean }[]
  gstInItems?: GstInItem[]
}

interface GstInItem {
  gstIn?: unknown
  locationCode?: string[]
  state?: unknown
}

/** Answers for each site of a contract. */
export function partiesOf(businessRow: StoredRecord, contract: RecordOf<'contracts'>): (site: string) => Parties {
  const profile = valuesOf(businessRow) as Profile
  const terms = valuesOf(contract)
  const customer = valuesOf(firstPicked(terms.customerId))

  return (site) => {
    const location = customer.locationItems?.find(({ locationCode }) => locationCode === site)
    const siteState = getObjectValue(location?.state ?? customer.state)
    const cgstIn = gstInOf(customer.gstInItems, site, siteState)
    const ownGstIn = getObjectValue(gstInOf(terms.gstInItems, site)?.gstIn)
    const office = officeUnder(ownGstIn)
    // Where nothing is known about the customer, the law takes the state of the business.
    const cBillingState = getObjectValue(cgstIn?.state) ?? siteState ?? getObjectValue(office?.state ?? profile.state) ?? undefined
    const parties = { cgstIn: getObjectValue(cgstIn?.gstIn) ?? undefined, cBillingState }
    return { key: JSON.stringify([ownGstIn, parties.cgstIn ?? cBillingState]), businessLocationId: office?.locationCode, ...parties }
  }

  function officeUnder(gstIn: string | null) {
    const item = gstIn ? profile.gstInItems?.find((each) => getObjectValue(each.gstIn) === gstIn) : undefined
    const isUnder = ({ locationCode = '', state }: { locationCode?: string; state?: unknown }) =>
      item?.locationCode?.length ? item.locationCode.includes(locationCode) : item && getObjectValue(item.state) === getObjectValue(state)
    const offices = profile.locationItems ?? []
    return offices.find(isUnder) ?? offices.find(({ headOffice }) => headOffice) ?? offices.at(0)
  }
}

/** The entry that names the site, else one that is meant for all sites of the state. */
function gstInOf<Item extends GstInItem>(items: Item[] | undefined, site: string, state?: string | null): Item | undefined {
  const isForAll = (item: Item) => !item.locationCode?.length && (!state || getObjectValue(item.state) === state)
  return items?.find(({ locationCode }) => locationCode?.includes(site)) ?? items?.find(isForAll)
}
