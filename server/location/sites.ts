import { createHash } from 'node:crypto'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { ClientLocation, MapArea } from 'core/utils/vyx-utility/positions'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { type Firm, rule } from 'server/txns/firm'

export type { ClientLocation }

/** All sites of all partners, or of some. */
export async function sitesOf(firm: Firm, partnerIds?: number[]): Promise<ClientLocation[]> {
  const taken = new Map<string, number>()
  const partners = await firm.find('partners', partnerIds && rule`id containedIn ${partnerIds}`)
  return partners.flatMap((partner) =>
    (valuesOf(partner).locationItems ?? []).map((site) => {
      const area = site.location as MapArea | undefined
      const locationCode = site.locationCode || (site.headOffice ? 'HQ' : site.city) || ''
      const uid = vyxUtility.getUniqueID({ id: partner.id, name: latinName(locationCode) }) ?? ''
      const count = (taken.get(uid) ?? 0) + 1
      taken.set(uid, count)
      return {
        uid: count > 1 ? `${uid}__${count}` : uid,
        partnerId: partner.id,
        partnerName: partner.name ?? '',
        locationCode,
        location: area && isDrawn(area) ? area : null,
      }
    }),
  )
}

/** The mark of a site holds Latin letters and digits only. A name that has none, such as one in Hindi, is told by its text all the same. */
const latinName = (name: string) => (/[A-Za-z0-9]/.test(name) ? name : createHash('md5').update(name).digest('hex').slice(0, 12))

/** What the search for places found is a whole city. */
function isDrawn({ features = [] }: MapArea): boolean {
  const [area] = features
  return area?.properties?.auto !== true && (area?.geometry?.coordinates?.[0]?.length ?? 0) > 2
}
