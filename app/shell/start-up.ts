import { fetchCodeAhead } from 'app/data/load-code'
import type { Services } from 'app/services'
import { loadConfig } from './config'
import { useSessionEnd } from './session-end'

type StartStep = (services: Services) => unknown

/** Steps of phones alone; browsers never load their code. */
const onPhones =
  (name: keyof typeof import('./phone-start')): StartStep =>
  async (services) =>
    services.device.info.isPhoneApp && (await import('./phone-start'))[name](services)

/** From a loaded page to the first screen, one step after another. */
const steps: Record<string, StartStep> = {
  equipDevice: onPhones('equipDevice'),
  loadDeviceLayerAndSetupGlobalEventHandlers: followChanges,
  followPhone: onPhones('followPhone'),
  loadAppConfig: loadConfig,
  limitPictures: onPhones('limitPictures'),
  checkAndForceAppUpdate: onPhones('refuseOldBuild'),
  registerDeviceOnServer: onPhones('registerDeviceOnServer'),
  initShell: ({ shellLoad }) => shellLoad.init(),
  processPendingNotifications: onPhones('processPendingNotifications'),
}

/** Rejects with the failure of the first step that fails. The next call goes on with that step. */
export function createStart(services: Services): () => Promise<void> {
  const waiting = Object.values(steps)
  return async () => {
    while (waiting.length > 0) {
      await waiting[0]!(services)
      waiting.shift()
    }
    if (!services.device.info.isPhoneApp) fetchCodeAhead()
  }
}

function followChanges(services: Services) {
  const { device, events } = services
  useSessionEnd(services).follow()
  return device.followConnection(() => events.broadcast('vyxNetworkStatusChanged', {}))
}
