import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { LocatedRecord } from 'core/utils/vyx-utility/team-answers'
import type { LatLngBounds, MarkerCluster } from 'leaflet'
import { besideSlider, element, labelledLines, type MapKit } from './map-kit'
import { personPin } from './person-pin'

interface LayerOptions {
  colourOf(personId: number): string
  timeText(time: unknown): string
  /** The address of a small picture. */
  thumbnail(mediaId: number): Promise<string>
  preview(record: LocatedRecord): void
}

/** Records where they were made, above everything else. Those of one place become a number. Answers where they lie. */
export function createRecordLayer(kit: MapKit, { colourOf, timeText, thumbnail, preview }: LayerOptions) {
  const { L, map, createClusters } = kit
  const clusters = createClusters({ maxClusterRadius: 15, spiderfyDistanceMultiplier: 1.5, showCoverageOnHover: false, iconCreateFunction })
  clusters.addTo(map)

  return (records: LocatedRecord[]): LatLngBounds => {
    const markers = records.map(markerOf)
    clusters.clearLayers()
    clusters.addLayers(markers)
    return L.latLngBounds(markers.map((marker) => marker.getLatLng()))
  }

  function markerOf(record: LocatedRecord) {
    const { latitude, longitude } = valuesOf(record).location
    const icon = personPin(kit, { state: 'record', colour: colourOf(record.created_by) })
    const marker = L.marker([Number(latitude), Number(longitude)], { icon, zIndexOffset: 1000 })
    return marker.bindPopup(() => describe(record), { ...besideSlider.popup, className: 'report-docs-popup' })
  }

  function iconCreateFunction(cluster: MarkerCluster) {
    const group = element('div', 'people-group')
    group.append(element('span', 'count', String(cluster.getChildCount())))
    return L.divIcon({ className: 'person-place', iconSize: [0, 0], html: group })
  }

  function describe(record: LocatedRecord): HTMLElement {
    const { location, photo } = valuesOf(record)
    const pictures = element('div', 'thumbnails')
    pictures.append(...(photo ?? []).map((media) => picture(idOf(media)!)))
    const button = element('button', 'preview', 'Preview')
    button.addEventListener('click', () => preview(record))
    const lines = labelledLines([
      ['Name:', record.createdBy.name],
      ['Date:', timeText(location.time)],
    ])
    const box = element('div', '')
    box.append(pictures, lines, button)
    return box
  }

  function picture(mediaId: number): HTMLElement {
    const image = document.createElement('img')
    image.alt = ''
    thumbnail(mediaId).then((address) => (image.src = address))
    return image
  }
}
