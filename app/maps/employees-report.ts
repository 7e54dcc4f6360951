/** What the server answers to a chart that is shown as a map. */
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import type { MapArea } from './client-locations'
import { popupTimes } from './map-kit'
import { type Route, type RouteEntry, type RouteFix, routeOf } from './route-figures'

export interface EmployeesReport {
  /** The columns of the tables at the sites: a key of their rows, and above its title how it was counted. */
  headers: { key: string; label: string; aggBy: string }[]
  /** Who was at the sites of a customer, by the customer's id. */
  reports: Record<string, ReportRow[]>
  geojson: VisitedSite[]
  /** The newest records. */
  docs: LocatedRecord[]
  hasOlder: boolean
  routes: { id: number; name: Named; routes?: RouteEntry['routeData']; locationData?: Pick<RouteFix, 'time' | 'speed'>[] }[]
}

export type ReportRow = Record<string, string | number | Named>

interface Named {
  name: string
}

export interface VisitedSite {
  /** Id and name of the customer. */
  id: number
  name: string
  location: MapArea
}

/** A record that says where it was made. */
export interface LocatedRecord {
  id: number | string
  type: string
  created_by: number
  createdBy: Named
  attributes: {
    customFields: {
      location: { latitude: number | string; longitude: number | string; time: number | string }
      photo?: (number | { id: number })[] | null
    }
  }
}

export const routesIn = ({ routes }: EmployeesReport): Route[] =>
  routes.flatMap(
    ({ id, name: { name }, routes: routeData, locationData }) => routeOf({ id, name, mobile: '', routeData, locationData }) ?? [],
  )

/** What a spreadsheet shows of it: a sheet for each sort of thing that is there. */
export function sheetsOf(report: EmployeesReport, timezone: string | undefined) {
  const { headers, reports, geojson, docs } = report
  const timeText = popupTimes(timezone)
  const customers = new Map(geojson.map(({ id, name }) => [String(id), name]))
  const tables: Record<string, Record<string, string | number>[]> = {
    Routes: routesIn(report).map(({ name, figures }) => ({ Name: name, ...figures })),
    Visits: Object.entries(reports).flatMap(([id, rows]) =>
      rows.map((row) => ({
        Customer: customers.get(id) ?? '',
        ...Object.fromEntries(headers.map(({ key, label }) => [label, cellOf(row[key])])),
      })),
    ),
    Records: docs.map((record) => {
      const { time, latitude, longitude } = valuesOf(record).location
      return { Name: record.createdBy.name, Date: timeText(time), Latitude: Number(latitude), Longitude: Number(longitude) }
    }),
  }
  const filled = Object.entries(tables).filter(([, rows]) => rows.length > 0)
  return Object.fromEntries(
    filled.map(([name, rows]) => [name, { columns: Object.keys(rows[0]!), dataRows: rows.map((row) => Object.values(row)) }]),
  )
}

export const cellOf = (value: ReportRow[string] | undefined): string | number => (typeof value === 'object' ? value.name : (value ?? ''))

/** Long words would make the table wider than a phone: "Aggregated distance" becomes "Aggregat.. distance". */
export const shortLabel = (label: string) =>
  label
    .split(/\s/)
    .map((word) => (word.length > 9 ? `${word.slice(0, 8)}..` : word))
    .join(' ')
