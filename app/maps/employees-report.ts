/** What the server answers to a chart that is shown as a map. */

import { valuesOf } from 'core/utils/vyx-utility/record-values'
import type { EmployeesReport, Visitor } from 'core/utils/vyx-utility/team-answers'
import { popupTimes } from './map-kit'
import { type Route, routeOf } from './route-figures'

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

export const cellOf = (value: Visitor[keyof Visitor]): string | number => (typeof value === 'object' ? value.name : value)

/** Long words would make the table wider than a phone: "Aggregated distance" becomes "Aggregat.. distance". */
export const shortLabel = (label: string) =>
  label
    .split(/\s/)
    .map((word) => (word.length > 9 ? `${word.slice(0, 8)}..` : word))
    .join(' ')
