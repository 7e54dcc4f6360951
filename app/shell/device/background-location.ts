import { loadCode } from 'app/data/load-code'
import type { Services } from 'app/services'

/** The phone's tracker: positions while the app lies in the background, kept until the server has them. */
export interface BackgroundLocation {
  /** False in a browser. */
  readonly isThere: boolean
  /** The phone finds positions, and Brixholm may have them or has not asked yet. */
  isGpsOn(): Promise<boolean>
  /** Resolves when the person is back. */
  openGpsSettings(): Promise<void>
  /** Goes on until `stop`, also while the GPS is switched off. Each position is stored before `onFix` hears of it. */
  start(settings: TrackerSettings, onFix: (fix: TrackedLocation) => void): Promise<void>
  /** Also ends a tracker that was started before the page was loaded anew. */
  stop(): Promise<void>
  /** The oldest positions of whoever is signed in that are not uploaded yet. */
  stored(): Promise<TrackedLocation[]>
  forget(key: number): Promise<void>
}

export interface TrackerSettings {
  /** Milliseconds between two positions. */
  interval: number
  /** What the phone shows all the time while it is tracked. */
  notificationTitle: string
  notificationText: string
}

export interface TrackedLocation {
  /** By which it is forgotten. */
  locationId: number
  latitude: number
  longitude: number
  /** Milliseconds since 1970, by the satellites or by the phone's clock. */
  time: number
  /** What the phone's clock said when it came. By it the server knows which of them that is. */
  writtenAt?: number
  /** Metres. */
  accuracy: number | null
  altitude: number | null
  /** Metres a second. */
  speed: number | null
}

const importTracker = () => import('./tracker')

/** Browsers never load the tracker's code. */
export function createBackgroundLocation(services: Services, isThere: boolean): BackgroundLocation {
  let made: ReturnType<typeof makeTracker> | undefined
  const tracker = () => (made ??= makeTracker(services))
  return {
    isThere,
    isGpsOn: async () => (await tracker()).isGpsOn(),
    openGpsSettings: async () => (await tracker()).openGpsSettings(),
    start: async (settings, onFix) => (await tracker()).start(settings, onFix),
    stop: async () => (await tracker()).stop(),
    stored: async () => (await tracker()).stored(),
    forget: async (key) => (await tracker()).forget(key),
  }
}

const makeTracker = async (services: Services) => (await loadCode(importTracker)).createTracker(services)
