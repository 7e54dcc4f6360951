import type { EmployeesReport, VisitedSite, Visitor } from 'core/utils/vyx-utility/team-answers'
import type { LatLngBounds } from 'leaflet'
import { cellOf, shortLabel } from './employees-report'
import { besideSlider, element, type MapKit } from './map-kit'

const house = 'M-8 9V-9H3V9M3-3H8V9M-10 9H10M-4.5-5H-.5M-4.5-1H-.5M-4.5 3H-.5'
const columnWidth = 75

/** Sites where somebody was. A tap tells who. Answers where they lie. */
export function createVisitLayer({ L, map }: MapKit) {
  const drawn = L.layerGroup().addTo(map)
  const sign = element('div', 'visited-sign')
  sign.innerHTML = `<svg viewBox="-20 -20 40 40" width="40" height="40" aria-hidden="true"><circle r="17"/><path d="${house}"/></svg>`

  return (report: EmployeesReport): LatLngBounds => {
    drawn.clearLayers()
    const all = L.latLngBounds([])
    for (const site of report.geojson) {
      const area = L.geoJSON(site.location as never, { style: { className: 'site-area visited', weight: 2 } })
      const bounds = area.getBounds()
      const icon = L.divIcon({
        className: 'visited-site',
        iconSize: [40, 40],
        iconAnchor: [46, 20],
        html: sign.cloneNode(true) as HTMLElement,
      })
      const rows = report.reports[site.id] ?? []
      L.featureGroup([area, L.marker(bounds.getCenter(), { icon, alt: site.name })])
        .bindPopup(() => visitTable(site, report.headers, rows), {
          ...{ ...besideSlider.popup, autoClose: false, closeOnClick: false, className: 'report-client-popup' },
          ...{ minWidth: rows.length ? columnWidth * report.headers.length : 120, maxWidth: 300, maxHeight: 320 },
        })
        .addTo(drawn)
      all.extend(bounds)
    }
    return all
  }
}

function visitTable({ name }: VisitedSite, headers: EmployeesReport['headers'], rows: Visitor[]): HTMLElement {
  const box = element('div', '')
  box.append(element('h3', '', name))
  if (!rows.length) return box
  const table = element('table', '')
  const titles = headers.map(({ aggBy, label }) => {
    const cell = element('th', '')
    cell.append(element('strong', '', aggBy), element('span', '', shortLabel(label)))
    return cell
  })
  const lines = rows.map((row) => headers.map(({ key }) => element('td', '', String(cellOf(row[key])))))
  for (const cells of [titles, ...lines]) {
    const line = element('tr', '')
    line.append(...cells)
    table.append(line)
  }
  box.append(table)
  return box
}
