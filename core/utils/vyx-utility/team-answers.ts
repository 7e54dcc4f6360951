/** What the server tells maps and reports about the team: where people are, the ways they went, and whom they visited. */
import type { MapArea } from './positions'

/** A tracked person, as the live map knows him. */
export interface EmployeePoint {
  id: number
  name: string
  /** Where he is on duty, else of his next or last shift today. */
  clientLocationUid: string
  withinShiftPeriod: boolean
  /** Absent where nobody can tell: without a position, or an area. */
  inLocation?: boolean
  location: LastFix | null
  /** Policy, until when the phone does not ask for its GPS, false for who has switched tracking off, and his hours. */
  gpsStatus: [policy: string | null, nextReminder: string | null, isOn: false | null, hours: DailyHours[] | null]
}

export interface LastFix {
  latitude: number
  longitude: number
  time: number
  networkAvailability: boolean
}

/** Milliseconds after midnight. An end past 24 hours is on the next day. */
export type DailyHours = [start: number, end: number]

/** Somebody who has duty at a site. */
export interface GuardPosition extends Partial<LastFix>, Pick<EmployeePoint, 'inLocation'> {
  employeeName: string
}

/** The way of a person. */
export interface RouteEntry {
  /** The number of the employee. */
  id: number
  name: string
  mobile: string
  /** One of more people than a map can show. */
  leftOut?: true
  routeData?: {
    /** Kilometres, and the seconds of driving where they are known. */
    trip: { legs: { shape: string }[]; summary: { length: number; time: number | null } }
    recLocations: RouteFix[]
  }
  locationData?: Pick<RouteFix, 'time' | 'speed'>[]
}

export interface RouteFix {
  latitude: number
  longitude: number
  time: number
  /** Metres per second. */
  speed: number | null
}

/** How far somebody went on a day. */
export interface DistanceRow {
  name: string
  mobile: string
  /** Kilometres. */
  distance: string
  visits: number
}

/** Whom somebody visited on a day. */
export interface SiteVisits {
  name: string
  total: number
  customer: { name: string; count: number }[]
}

/** A chart that is shown as a map. */
export interface EmployeesReport {
  /** The columns of the tables at the sites, each with how it was counted. */
  headers: { key: keyof Visitor; label: string; aggBy: string }[]
  /** Who was at the sites of a customer, by the customer's id. */
  reports: Record<number, Visitor[]>
  /** The sites where somebody was. */
  geojson: VisitedSite[]
  /** The newest records. */
  docs: LocatedRecord[]
  /** There are older ones, which no map could show as well. */
  hasOlder: boolean
  /** Nothing but his name for one of more people than a map can show. */
  routes: (Pick<RouteEntry, 'id' | 'locationData'> & { name: Named; routes?: RouteEntry['routeData'] })[]
}

interface Named {
  name: string
}

export interface Visitor {
  name: Named
  site: string
  visits: number
  hours: number
}

export interface VisitedSite {
  /** Id and name of the customer. */
  id: number
  name: string
  location: MapArea
}

/** A record that says where it was made, such as a photo of a guard. */
export interface LocatedRecord {
  id: number | string
  /** The folder. */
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
