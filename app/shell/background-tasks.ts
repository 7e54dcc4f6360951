import type { Services } from 'app/services'
import { updateApp } from './app-updates'

/** Work that goes on beside the pages while somebody is signed in: every two minutes what is not done yet is tried. */
interface BackgroundTasks {
  start(): void
}

interface Task {
  run(services: Services): unknown
  onPhones?: true
  /** Waits for a connection. */
  network?: true
  /** Does not wait for the next visit when the connection is back. */
  reconnect?: true
  /** Is never done. */
  always?: true
  /** A phone app lives for weeks without being loaded anew: after so long in the background the task is no longer done. */
  renewedAfter?: number
}

const pause = 120_000
const hour = 3600_000

const tasks: Record<string, Task> = {
  enableTracking: { onPhones: true, run: enableTracking },
  verifySession: { network: true, run: ({ session }) => session.verifySession() },
  registerDeviceOnNotificationService: {
    onPhones: true,
    network: true,
    renewedAfter: Number.POSITIVE_INFINITY,
    run: async (services) => (await import('./push-registration')).registerDeviceOnNotificationService(services),
  },
  updateApp: { network: true, reconnect: true, run: updateApp },
  updateFileCache: {
    onPhones: true,
    network: true,
    reconnect: true,
    run: async (services) => (await import('app/data/offline/file-cache')).updateFileCache(services),
  },
  updateRowsetCacheForShell: {
    onPhones: true,
    network: true,
    reconnect: true,
    async run(services) {
      await (await import('app/data/offline/rowset-cache')).updateRowsetCache(services)
      // His group may be tracked by now, or no longer.
      await enableTracking(services)
    },
  },
  saveLocations: {
    onPhones: true,
    network: true,
    reconnect: true,
    renewedAfter: 15_000,
    run: async (services) => (await import('./tracking')).saveLocations(services),
  },
  postPendingTxns: {
    onPhones: true,
    network: true,
    reconnect: true,
    always: true,
    run: ({ vyxPendingtxnsService }) => vyxPendingtxnsService.syncTxns(),
  },
}

async function enableTracking(services: Services) {
  await (await import('./tracking')).setupUserTracking(services, services.vyxShell.getEnv())
}

export function createBackgroundTasks(services: Services): BackgroundTasks {
  const { device, events, session } = services
  const { isPhoneApp } = device.info
  const mine = Object.entries(tasks).filter(([, { onPhones }]) => isPhoneApp || !onPhones)
  const running = new Set<string>()
  const done = new Set<string>()
  /** Running while the connection changed: what they wait for may never come. */
  const isCut = new Set<string>()
  let timer: ReturnType<typeof setTimeout> | undefined

  return {
    start() {
      if (timer === undefined) followDevice()
      visit()
    },
  }

  function visit() {
    clearTimeout(timer)
    if (!session.isLoggedIn()) return
    timer = setTimeout(visit, pause)
    for (const [name, task] of mine) attempt(name, task)
  }

  async function attempt(name: string, task: Task) {
    const { always, network, run } = task
    if (running.has(name) || done.has(name) || (network && !device.isOnline())) return
    running.add(name)
    try {
      await run(services)
      if (!always) done.add(name)
    } catch {
      // The next visit tries it again.
    } finally {
      running.delete(name)
      if (isCut.delete(name)) attempt(name, task)
    }
  }

  function followDevice() {
    events.on('vyxNetworkStatusChanged', () => {
      if (!session.isLoggedIn()) return
      for (const [name, task] of mine.filter(([, { reconnect }]) => reconnect)) {
        if (running.has(name)) isCut.add(name)
        attempt(name, task)
      }
    })
    if (isPhoneApp) followAbsences()
  }

  async function followAbsences() {
    const { App } = await import('@capacitor/app')
    let left = 0
    App.addListener('pause', () => (left = Date.now()))
    App.addListener('resume', () => {
      for (const [name, { renewedAfter = hour }] of mine) if (Date.now() - left > renewedAfter) done.delete(name)
      visit()
    })
  }
}
