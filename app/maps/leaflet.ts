/** The map library with what all maps need of it. It is large, so maps load this file when they open. */
import L from 'leaflet'
import 'leaflet/dist/leaflet.css'
import { LocateControl } from 'leaflet.locatecontrol'
import 'leaflet.locatecontrol/dist/L.Control.Locate.css'
import { MarkerClusterGroup } from 'leaflet.markercluster'
import './map-layers.css'
import type { CreateClusters } from './map-kit'

export default L

/** The package describes itself for the next version of the map library. */
export const createClusters = ((options: never) => new MarkerClusterGroup(options)) as unknown as CreateClusters

/** A button that shows where the device is, and goes along with it. */
export function addLocateButton(map: L.Map, lost: () => void) {
  new LocateControl({
    position: 'bottomright',
    setView: 'untilPan',
    locateOptions: { maxZoom: 15, enableHighAccuracy: true },
    showPopup: false,
    strings: { title: 'Show where I am' },
    onLocationError: (_event, control) => {
      control.stop()
      lost()
    },
  }).addTo(map)
}
