import type { Bounds, GeoJSON, LatLngBounds, Marker } from 'leaflet'
import type { Site } from './client-locations'
import { element, type MapKit } from './map-kit'

export interface SiteLayer {
  /** Draws these and no others. What has not changed stays. */
  show(sites: Iterable<Site>): void
  boundsOf(site: Site): LatLngBounds | undefined
}

/** Below this zoom the labels of neighbouring sites would cover each other. */
const nearZoom = 14

/** Sites lie pale under everything else, with quiet labels. A double tap calls `pick`. */
export function createSiteLayer({ L, map }: MapKit, pick: (site: Site) => void = () => {}): SiteLayer {
  const drawn = new Map<string, { site: Site; area: GeoJSON; label: Marker }>()
  const markZoom = () => {
    map.getContainer().classList.toggle('far', map.getZoom() < nearZoom)
    placeNames()
  }
  map.on('zoomend resize', markZoom)
  markZoom()

  return {
    show(sites) {
      const areas = new Map([...sites].filter(({ location }) => location).map((site) => [site.uid, site]))
      for (const [uid, { site, area }] of drawn) {
        if (areas.get(uid) === site) continue
        area.remove()
        drawn.delete(uid)
      }
      for (const [uid, site] of areas) if (!drawn.has(uid)) drawn.set(uid, { site, ...draw(site) })
      placeNames()
    },
    boundsOf: ({ uid }) => drawn.get(uid)?.area.getBounds(),
  }

  /** A name that would lie over another one waits until its site is pointed at or the map is nearer. */
  function placeNames() {
    const shown: Bounds[] = []
    // All are measured before one of them changes.
    const names = [...drawn.values()].flatMap(({ label }) => {
      const sign = label.getElement()
      if (!sign) return []
      const { offsetWidth, offsetHeight } = sign.firstElementChild as HTMLElement
      const { x, y } = map.latLngToLayerPoint(label.getLatLng())
      return { sign, place: L.bounds([x - offsetWidth / 2, y], [x + offsetWidth / 2, y + offsetHeight]) }
    })
    for (const { sign, place } of names) {
      const isFree = !shown.some((other) => other.intersects(place))
      if (isFree) shown.push(place)
      sign.classList.toggle('waiting', !isFree)
    }
  }

  function draw(site: Site) {
    const area = L.geoJSON(site.location as never, { style: { className: 'site-area', weight: 1.5 } })
    const { lng } = area.getBounds().getCenter()
    const label = L.marker([area.getBounds().getSouth(), lng], {
      icon: L.divIcon({ className: 'site-label', iconSize: [0, 0], html: element('span', '', site.label) }),
      zIndexOffset: -100_000,
      keyboard: false,
    })
    label.addTo(area as never)
    area.bindPopup(() => element('div', '', site.label), { autoClose: false, closeOnClick: false, minWidth: 100 })
    area.on('dblclick', (event) => {
      L.DomEvent.stop(event)
      pick(site)
    })
    const point = (isPointedAt: boolean) => label.getElement()?.classList.toggle('pointed-at', isPointedAt)
    area.on({ mouseover: () => point(true), mouseout: () => point(false) })
    return { area: area.addTo(map), label }
  }
}
