import type { Services } from 'app/services'
import type { ClientLocation, MapArea } from 'core/utils/vyx-utility/positions'

export type { ClientLocation, MapArea }

export interface Site extends ClientLocation {
  /** The head office has the name of its customer. */
  name: string
  /** What stands on the map. */
  label: string
}

type Reader = Pick<Services, 'vyxShell'>

const roleOf = ({ vyxShell }: Reader) => (vyxShell.getEnv().role ?? []) as string[]

export function namedSite(services: Reader, site: ClientLocation): Site {
  const name = site.locationCode === 'HQ' ? site.partnerName : site.locationCode
  const isWithPartner = roleOf(services).includes('supplier') && site.partnerName && site.partnerName !== name
  return { ...site, name, label: isWithPartner ? `${name} @ ${site.partnerName}` : name }
}

/** What the other firm is to the caller's. */
export function partnerLabel(services: Reader): string {
  const role = roleOf(services)
  if (role.includes('supplier')) return 'Buyer'
  return role.includes('buyer') ? 'Supplier' : 'Partner'
}
