/** The figures of one person's route, as the report writes them. */

import { decodeLine } from 'core/utils/vyx-utility/polyline'
import type { RouteEntry, RouteFix } from 'core/utils/vyx-utility/team-answers'

export interface Route {
  id: number
  name: string
  mobile: string
  kms: number
  line: [latitude: number, longitude: number][]
  places: RouteFix[]
  figures: Record<'Distance' | 'Total Time' | 'DrivingTime' | 'Avg. Speed' | 'Max Speed', string>
}

const hour = 3_600_000

/** Nothing for an entry without a way. */
export function routeOf({ id, name, mobile, routeData, locationData = [] }: RouteEntry): Route | undefined {
  const { legs = [], summary } = routeData?.trip ?? {}
  if (legs.length === 0) return undefined
  const kms = summary?.length ?? 0
  const speeds = locationData.map(({ speed }) => (Number(speed ?? 0) * 3600) / 1000)
  const [first, last] = [locationData[0]?.time, locationData.at(-1)?.time]
  return {
    ...{ id, name, mobile, kms, places: routeData?.recLocations ?? [] },
    line: legs.flatMap(({ shape }) => decodeLine(shape)),
    figures: {
      Distance: `${kms.toFixed(2)} Kms`,
      'Total Time': first && last ? durationText(Math.abs(last - first) / hour) : 'n/a',
      DrivingTime: summary?.time == null ? 'n/a' : durationText(summary.time / 3600),
      'Avg. Speed': speedText(speeds.length ? speeds.reduce((sum, speed) => sum + speed, 0) / speeds.length : 0),
      'Max Speed': speedText(speeds.reduce((most, speed) => Math.max(most, speed), 0)),
    },
  }
}

const speedText = (speed: number) => `${speed.toFixed(2)} Kms/Hr`

/** "2 Hrs 34 mins". The part of the hour is rounded to hundredths first. */
export function durationText(hours: number): string {
  const hundredths = Math.round((hours - Math.floor(hours)) * 100)
  const whole = Math.floor(hours) + (hundredths === 100 ? 1 : 0)
  return `${whole} Hrs ${Math.floor(((hundredths % 100) * 60) / 100)} mins`
}
