import type { Services } from 'app/services'
import { reactive } from 'vue'

/** Settings of this build and, once `loadConfig` is through, of the installation. Addresses carry no "/" at the end. */
export interface Config {
  appVersion: string
  /** The application server: the page's own origin in a browser; a phone reads it from `phone.json` beside the app. */
  webServerBaseUrl: string
  gpsServerBaseUrl?: string
  /** Map tiles, with {z}, {x} and {y}. */
  tileServerUrl?: string
  /** Names the source of the map. */
  tileAttribution?: string
  /** Places can be found by their names. */
  hasPlaceSearch?: boolean
  /** An outside service that finds the roads below recorded points. */
  routeMatchingUrl?: string
  androidStoreUrl?: string
  iosStoreUrl?: string
  productionDomain?: string
  videoEmbedUrl?: string
  videoImageUrl?: string
  /** The business that operates the platform. */
  homeBusinessId?: number
  /** Builds of the phone app below this one no longer work with the server. Absent when it was not reached at this start. */
  minSupportedAppVersion?: number | string | null
  /** The sender of push messages, where the phone's shell has one. */
  appId?: string
}

const storedKey = 'appConfig'
/** A phone that has been started before does not wait longer for the server's settings. */
const patience = 1500

export function createConfig(): Config {
  return reactive({
    appVersion: '3087',
    webServerBaseUrl: globalThis.location?.origin ?? '',
  })
}

/** Asks the server for the settings of this installation. A step of the start. */
export async function loadConfig(services: Services): Promise<void> {
  const { config, device, http } = services
  if (device.info.isPhoneApp) Object.assign(config, await http.get<Partial<Config>>('/phone.json'), readStored(services))
  const answer = http.get<Partial<Config>>(`${config.webServerBaseUrl}/config.json`).then((settings) => {
    Object.assign(config, settings)
    if (device.info.isPhoneApp) services.localStore.set(storedKey, settings)
  })
  if (!readStored(services)) return answer
  await Promise.race([answer.catch(() => {}), new Promise((resolve) => setTimeout(resolve, patience))])
}

/** What the server answered last, for starts without a connection. Which builds it takes counts on the day itself only. */
function readStored({ localStore }: Services): Partial<Config> | undefined {
  const { minSupportedAppVersion, ...settings } = JSON.parse(localStore.get(storedKey) ?? '{}')
  return Object.keys(settings).length > 0 ? settings : undefined
}
