/** Draws and changes one area. The library for it is larger than all the rest, so only the page that draws loads this file. */
import L from 'leaflet'
import '@geoman-io/leaflet-geoman-free'
import '@geoman-io/leaflet-geoman-free/dist/leaflet-geoman.css'

export interface Drawing {
  /** Taps on the map set corners, until the first one is tapped again. */
  begin(): void
  end(): void
  /** An area whose corners can be moved. */
  open(area: L.Polygon): void
}

const style: L.PathOptions = { color: '#03f', weight: 2 }

export function createDrawing(map: L.Map, drawn: (area: L.Polygon) => void, changed: () => void): Drawing {
  map.pm.setGlobalOptions({ snappable: false, allowSelfIntersection: false, tooltips: false, continueDrawing: false })
  map.on('pm:create', ({ layer }) => drawn(layer as L.Polygon))

  return {
    begin() {
      // Two quick taps are two corners.
      map.doubleClickZoom.disable()
      const lines = { templineStyle: style, hintlineStyle: { ...style, dashArray: '5 5' }, pathOptions: style }
      map.pm.enableDraw('Polygon', { ...lines, cursorMarker: false })
      // The next corner lies at the pointer. Before that moves, it would look like a first one in the middle of the map.
      map.once('mousemove', () => map.getContainer().querySelector('.cursor-marker')?.classList.add('visible'))
    },
    end: () => map.pm.disableDraw(),
    open(area) {
      area.setStyle(style).addTo(map)
      area.pm.enable({ allowSelfIntersection: false })
      area.on('pm:edit', changed)
    },
  }
}

export const polygonOf = (coordinates: [number, number][][]) => L.polygon(L.GeoJSON.coordsToLatLngs(coordinates, 1))
