/** Follows a tracked employee by his phone: asks for the GPS, runs the phone's tracker, and brings its positions to the server. */
import { perApp } from 'app/per-app'
import type { Services } from 'app/services'
import type { UserEnv } from 'core/utils/vyx-utility/records'
import type { TrackedLocation, TrackerSettings } from './device/background-location'
import { createPosition } from './device/position'

interface Tracking {
  /** Stands while the tracker runs or is about to. */
  run?: object
  isSending: boolean
  /** The last position of this run of the app. */
  lastFix?: TrackedLocation
}

const trackingOf = perApp((): Tracking => ({ isSending: false }))

const settings: TrackerSettings = { interval: 30_000, notificationTitle: 'Background tracking', notificationText: 'ENABLED' }

const minute = 60_000
const day = 24 * 60 * minute
const reminderKey = 'gpsNextReminder'
/** After this time a position of the tracker will do, if it is not older than a minute. */
const patience = 7500

/** Starts or stops the tracker as the environment says. Whoever refused the GPS for a day is not asked before. */
export async function setupUserTracking(services: Services, env?: UserEnv): Promise<void> {
  const tracking = trackingOf(services)
  if (!services.device.backgroundLocation.isThere) return
  // Without a run in this page a tracker may still be there from the last one.
  if (env?.tracking === false) return clearUserTracking(services)
  if (!env?.tracking || tracking.run || Date.now() <= nextReminder(services, env)) return
  const run = {}
  tracking.run = run
  try {
    await startTracker(services, () => tracking.run === run)
  } catch (failure) {
    console.warn('Tracking has not started:', (failure as Error).message)
    if (tracking.run === run) tracking.run = undefined
  }
}

export async function clearUserTracking(services: Services): Promise<void> {
  if (!services.device.backgroundLocation.isThere) return
  trackingOf(services).run = undefined
  services.localStore.remove(reminderKey)
  await services.device.backgroundLocation.stop()
}

/** Uploads what the phone has stored. One upload at a time: who comes meanwhile has nothing to do. */
export async function saveLocations(services: Services): Promise<void> {
  const { backgroundLocation, isOnline } = services.device
  const tracking = trackingOf(services)
  if (!backgroundLocation.isThere || !isOnline() || tracking.isSending) return
  tracking.isSending = true
  const sending = uploadFixes(services)
  forgetSent(services, sending)
  await sending
}

/** Where the phone is. Asks for the GPS first. */
export async function currentPosition(services: Services): Promise<GeolocationPosition> {
  if (!(await mayLocate(services))) throw new Error('GPS permission issue. Turn on "Location" in your phone, then try again.')
  return new Promise((resolve, reject) => {
    createPosition('for Brixholm in the settings of your phone').current().then(resolve, reject)
    setTimeout(() => {
      const { lastFix } = trackingOf(services)
      if (lastFix && Date.now() - lastFix.time < minute) resolve(positionOf(lastFix))
    }, patience)
  })
}

async function startTracker(services: Services, isWanted: () => boolean) {
  const { backgroundLocation } = services.device
  await checkSession(services)
  if (!(await mayLocate(services))) throw new Error('GPS permission issue')
  if (!isWanted()) return
  await backgroundLocation.start(settings, (fix) => {
    trackingOf(services).lastFix = fix
    saveLocations(services).catch(() => {})
  })
  // Somebody has signed out while the phone was asking.
  if (!isWanted()) return backgroundLocation.stop()
  saveLocations(services).catch(() => {})
}

async function checkSession({ device, session }: Services) {
  const own = session.isCurrentSessionValid()?.employeeId
  const known = device.isOnline() ? Number((await session.verifySession()).employeeId) : own
  if (!own || known !== own) throw new Error('Invalid session for GPS tracking')
}

/** Only who is tracked is asked by the phone itself, and may have a day's rest from that. */
async function mayLocate(services: Services): Promise<boolean> {
  const { device, dialogs, vyxShell } = services
  const mayUse = (await device.backgroundLocation.isGpsOn()) || (await askForGps(services))
  if (mayUse) storeNextReminder(services)
  else if (vyxShell.getEnv().tracking && (await dialogs.showConfirm({ title: 'Confirm', message: 'Remember my choice for 24 hours' })))
    storeNextReminder(services, Date.now() + day)
  return mayUse
}

async function askForGps({ device, dialogs }: Services): Promise<boolean> {
  const goes = await dialogs.showChoice({
    title: 'Please Turn on GPS',
    message: 'This app wants to access your location, Please turn On GPS from location settings\nUse GPS, with wifi or 3G.',
    yes: 'Go',
  })
  if (goes) await device.backgroundLocation.openGpsSettings()
  return goes === true
}

/** The office sees in the person's record why his phone is silent. The phone itself remembers it for starts without the server. */
function storeNextReminder(services: Services, time?: number) {
  const { device, http, localStore, session, vyxShell } = services
  const isNews = time !== undefined || nextReminder(services, vyxShell.getEnv()) > 0
  if (time) localStore.set(reminderKey, time)
  else localStore.remove(reminderKey)
  if (!isNews || !device.isOnline()) return
  const userInput = { attributes: { gpsNextReminder: time ?? null } }
  const { employeeId: id } = session.getCurrentSession()
  http
    .post('/txn/apply', { txnId: 'editMyProfile', id, doctypeId: 'employees', userInput })
    .catch((failure) => console.warn('The time of the next question for the GPS is not stored:', failure.message))
}

/** Milliseconds since 1970, 0 when nothing was refused. */
function nextReminder({ localStore }: Services, env: UserEnv): number {
  const times = [env.gpsNextReminder, localStore.get(reminderKey)].map((time) => Number.parseInt(String(time), 10))
  return Math.max(0, ...times.filter((time) => !Number.isNaN(time)))
}

async function uploadFixes({ config, device, http }: Services): Promise<TrackedLocation[]> {
  const fixes = await device.backgroundLocation.stored()
  if (fixes.length > 0)
    await http.post(`${config.gpsServerBaseUrl ?? ''}/location/saveLocations`, fixes, { inBackground: true, timeout: minute })
  return fixes
}

/** The upload counts before its positions are forgotten. What stays is sent again, and the server knows it. */
async function forgetSent(services: Services, sending: Promise<TrackedLocation[]>) {
  let mayHaveMore = false
  try {
    const fixes = await sending
    for (const { locationId } of fixes) await services.device.backgroundLocation.forget(locationId)
    mayHaveMore = fixes.length > 0
  } catch (failure) {
    console.warn('error while posting geo data to server', failure)
  }
  trackingOf(services).isSending = false
  // Some came meanwhile, or there were too many for one request.
  if (mayHaveMore) saveLocations(services).catch(() => {})
}

/** The form in which pages get positions. */
function positionOf({ latitude, longitude, accuracy, altitude, speed, time }: TrackedLocation): GeolocationPosition {
  const coords = {
    latitude,
    longitude,
    accuracy: accuracy || null,
    altitude: altitude || null,
    speed: speed || null,
    altitudeAccuracy: null,
    heading: null,
  }
  return { coords, timestamp: time } as GeolocationPosition
}
