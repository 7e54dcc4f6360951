import type { RouteFix } from 'core/utils/vyx-utility/team-answers'
import type { LatLngBounds } from 'leaflet'
import { besideSlider, labelledLines, type MapKit } from './map-kit'
import type { Route } from './route-figures'

export interface ColouredRoute extends Route {
  colour: string
}

/** Lines with a point at each place where somebody was. Answers where they lie. */
export function createRouteLayer({ L, map }: MapKit, timeText: (time: number) => string) {
  // One drawing for all points: there are thousands. A finger may miss them a little.
  const renderer = L.canvas({ tolerance: 12 })
  const drawn = L.layerGroup().addTo(map)

  return (routes: ColouredRoute[]): LatLngBounds | undefined => {
    drawn.clearLayers()
    for (const route of routes) {
      L.polyline(route.line, { renderer, color: route.colour, weight: 6, opacity: 0.75, interactive: false }).addTo(drawn)
      for (const place of route.places) {
        L.circleMarker([place.latitude, place.longitude], {
          ...{ renderer, radius: 6, weight: 2, color: 'white' },
          ...{ fillColor: route.colour, fillOpacity: 1 },
        })
          .bindPopup(() => describe(route, place), besideSlider.popup)
          .addTo(drawn)
      }
    }
    const places = routes.flatMap((route) => route.places.map(({ latitude, longitude }): [number, number] => [latitude, longitude]))
    return places.length ? L.latLngBounds(places) : undefined
  }

  function describe({ name }: Route, { time }: RouteFix): HTMLElement {
    return labelledLines([
      ['Name:', name],
      ['Date:', timeText(time)],
    ])
  }
}
