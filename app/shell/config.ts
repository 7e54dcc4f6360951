import type { Services } from 'app/services'
import { reactive } from 'vue'

/** Settings of this build and, once `loadConfig` is through, of the installation. Addresses carry no "/" at the end. */
export interface Config {
  appVersion: string
  /** The application server: the page's own origin in a browser, built in for the phone app. */
  webServerBaseUrl: string
  gpsServerBaseUrl?: string
  /** Map tiles, with {z}, {x} and {y}. */
  tileServerUrl?: string
  /** Names the source of the map. */
  tileAttribution?: string
  /** Places can be found by their names. */
  hasPlaceSearch?: boolean
  androidStoreUrl?: string
  iosStoreUrl?: string
  productionDomain?: string
  videoEmbedUrl?: string
  videoImageUrl?: string
  /** The business that operates the platform. */
  homeBusinessId?: number
}

export function createConfig(): Config {
  return reactive({
    appVersion: '3087',
    webServerBaseUrl: import.meta.env.VITE_WEB_SERVER_URL ?? globalThis.location?.origin ?? '',
  })
}

/** Asks the server for the settings of this installation. A step of the start. */
export async function loadConfig({ config, http }: Services): Promise<void> {
  Object.assign(config, await http.get<Partial<Config>>('/config.json'))
}
