import type { PermissionState } from '@capacitor/core'
import { BackgroundGeolocation, type Location } from '@capgo/background-geolocation'
import type { Services } from 'app/services'
import type { BackgroundLocation, TrackedLocation, TrackerSettings } from './background-location'
import { fixesOf, forgetFix, keepFix } from './stored-fixes'

const minute = 60_000
/** The plugin refuses at once where Location is off or not allowed, else it is silent until it has a position. In milliseconds. */
const refusalTime = 500
/** In the page's own session, which ends with the app like the plugin does. */
const startedKey = 'trackerStarted'

const words = {
  reason: {
    title: 'Your location',
    message:
      'Your firm sees on a map where this phone is, also while its screen is off. Your phone now asks whether Brixholm may use your location. Please allow it.',
  },
  switchedOff: { title: 'Turn on GPS', message: 'Swipe down from the top of your screen and tap "Location". Then tap OK here.' },
  notAllowed: {
    title: 'Allow your location',
    message: 'On the next screen tap "Permissions", then "Location", and allow it. Then come back to Brixholm.',
  },
}

/** The phone's tracker, on a plugin that hands positions to the page and stores none. */
export function createTracker({ dialogs, session }: Services): Omit<BackgroundLocation, 'isThere'> {
  let watch: { settings: TrackerSettings; onFix: (fix: TrackedLocation) => void; owner: number } | undefined
  let retry: ReturnType<typeof setInterval>
  let isRefused = false
  let lastPositionAt = 0
  /** The time of the last position that was kept. */
  let lastKept = 0
  let turn: Promise<unknown> = Promise.resolve()

  return {
    async isGpsOn() {
      if (Date.now() - lastPositionAt < minute) return true
      if (isUnasked(await permission())) return true
      return inTurn(async () => {
        const isOn = await begin()
        if (isOn && !watch) await BackgroundGeolocation.stop()
        return isOn
      })
    },
    async openGpsSettings() {
      // No plugin opens the switch of the phone itself.
      if ((await permission()) === 'granted') return dialogs.showAlert(words.switchedOff)
      await dialogs.showAlert(words.notAllowed)
      const isBack = untilBack()
      await BackgroundGeolocation.openSettings()
      await isBack
    },
    async start(settings, onFix) {
      if (isUnasked(await permission())) {
        await dialogs.showAlert(words.reason)
        // Without a list the plugin asks for more than the app has entered with the phone, which refuses all of it.
        await BackgroundGeolocation.requestPermissions({ permissions: ['location', 'notification'] })
      }
      const { employeeId } = session.getCurrentSession()
      if (employeeId === undefined) return
      watch = { settings, onFix, owner: employeeId }
      sessionStorage.setItem(startedKey, 'true')
      // An iPhone asks a second time: whether it may find the person while the screen is off.
      await inTurn(async () => begin({ requestPermissions: (await permission()) === 'granted' }))
      clearInterval(retry)
      retry = setInterval(() => isRefused && inTurn(async () => watch && begin()), minute)
    },
    async stop() {
      watch = undefined
      clearInterval(retry)
      if (!sessionStorage.getItem(startedKey)) return
      await inTurn(end)
      sessionStorage.removeItem(startedKey)
    },
    async stored() {
      const { employeeId } = session.getCurrentSession()
      return employeeId === undefined ? [] : fixesOf(employeeId)
    },
    forget: forgetFix,
  }

  /** Starts the plugin, anew if it runs. False where it is refused. */
  async function begin(options?: { requestPermissions: boolean }): Promise<boolean> {
    let refusal = await tryToStart(options)
    if (refusal === 'ALREADY_STARTED') {
      await BackgroundGeolocation.stop()
      refusal = await tryToStart(options)
    }
    isRefused = refusal !== undefined
    return !isRefused
  }

  /** Android ends an app that stops a tracker which does not run. Starting one that runs changes nothing, and tells. */
  async function end() {
    const refusal = await tryToStart()
    if (refusal === undefined || refusal === 'ALREADY_STARTED') await BackgroundGeolocation.stop()
  }

  function tryToStart({ requestPermissions } = { requestPermissions: false }): Promise<string | undefined> {
    const { notificationTitle, notificationText } = watch?.settings ?? {}
    const options = { backgroundTitle: notificationTitle, backgroundMessage: notificationText, requestPermissions, distanceFilter: 0 }
    return new Promise((resolve) => {
      setTimeout(resolve, refusalTime)
      BackgroundGeolocation.start(options, (position, failure) => {
        if (position) take(position)
        resolve(failure && (failure.code ?? failure.message))
      }).catch((failure) => resolve(failure.code ?? failure.message))
    })
  }

  /** The plugin brings a position each second, or many at once when the phone wakes up. */
  async function take(position: Location) {
    lastPositionAt = Date.now()
    const time = position.time ?? lastPositionAt
    if (!watch || Math.abs(time - lastKept) < watch.settings.interval) return
    lastKept = time
    const { onFix, owner } = watch
    onFix(await keepFix({ ...position, time, writtenAt: lastPositionAt }, owner))
  }

  function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const result = turn.then(work, work)
    turn = result
    return result
  }
}

const permission = async () => (await BackgroundGeolocation.checkPermissions()).location

const isUnasked = (state?: PermissionState) => state?.startsWith('prompt') === true

function untilBack(): Promise<void> {
  return new Promise((resolve) => {
    const look = () => {
      if (document.hidden) return
      document.removeEventListener('visibilitychange', look)
      resolve()
    }
    document.addEventListener('visibilitychange', look)
  })
}
