import { fetchCodeAhead } from 'app/data/load-code'
import type { Services } from 'app/services'
import { loadConfig } from './config'
import { restart } from './restart'

type StartStep = (services: Services) => unknown

const forPhones: StartStep = () => {}

/** From a loaded page to the first screen, one step after another. */
const steps: Record<string, StartStep> = {
  loadDeviceLayerAndSetupGlobalEventHandlers: followSession,
  waitForPageFrameworkLoad: forPhones,
  enableAppLoader: forPhones,
  loadAppConfig: loadConfig,
  checkAndForceAppUpdate: forPhones,
  initAppInfo: forPhones,
  registerDeviceOnServer: forPhones,
  initShell: ({ shellLoad }) => shellLoad.init(),
  processPendingNotifications: forPhones,
}

/** Rejects with the failure of the first step that fails. The next call goes on with that step. */
export function createStart(services: Services): () => Promise<void> {
  const waiting = Object.values(steps)
  return async () => {
    while (waiting.length > 0) {
      await waiting[0]!(services)
      waiting.shift()
    }
    fetchCodeAhead()
  }
}

/** Other tabs of a browser share its session: a form must not be saved in another person's name. */
function followSession({ events, localStore, session }: Services) {
  events.on('sessionEnded', () => restart('Your session has ended. Please sign in again.'))
  addEventListener('storage', () => {
    const { employeeId } = session.getCurrentSession()
    if (localStore.get('employeeId') !== employeeId?.toString()) restart()
  })
}
