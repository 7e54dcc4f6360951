/// <reference types="leaflet.markercluster" />
import { displayFilters } from 'core/utils/vyx-template'
import type * as Leaflet from 'leaflet'

export type CreateClusters = (options: Leaflet.MarkerClusterGroupOptions) => Leaflet.MarkerClusterGroup

/** A map that is on the screen, and the library to draw on it. Neither may become reactive. */
export interface MapKit {
  L: typeof Leaflet
  map: Leaflet.Map
  createClusters: CreateClusters
}

/** Names are texts of people. They enter the map as text, never as markup. */
export function element(tag: string, className: string, text = ''): HTMLElement {
  const made = document.createElement(tag)
  made.className = className
  made.textContent = text
  return made
}

/** Lines of a pop-up: a label and its value. */
export function labelledLines(lines: [label: string, value: string | Node][]): HTMLElement {
  const box = element('div', 'labelled-lines')
  for (const [label, value] of lines) {
    const line = element('div', '')
    line.append(element('strong', '', `${label} `), value)
    box.append(line)
  }
  return box
}

/** Where a time slider covers the left edge, pop-ups open beside it, and the whole map is shown beside it. */
export const besideSlider = {
  popup: { autoPanPaddingTopLeft: [56, 72] },
  fit: { maxZoom: 17, paddingTopLeft: [88, 80], paddingBottomRight: [60, 110] },
} satisfies { popup: Leaflet.PopupOptions; fit: Leaflet.FitBoundsOptions }

/** Writes the times of pop-ups, on the clock of the business. */
export function popupTimes(timezone: string | undefined): (time: unknown) => string {
  const dateText = displayFilters(timezone).date!
  return (time) => String(dateText(time, 'dd-MM-yyyy  h:mma'))
}
