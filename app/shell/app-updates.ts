/** Whether this build still works with the server, and where there is a newer one. */
import { readTimeout } from 'app/data/http'
import type { Services } from 'app/services'
import { restart } from './restart'

const newVersion = 'A new version of brixholm application is available. Please update from app store'
const storedKey = 'minSupportedAppVersion'

/** Ends a start. The start page then leads to the store. */
export class UpdateNeeded extends Error {
  constructor(readonly url: string | undefined) {
    super(newVersion)
  }
}

type Build = string | number | null | undefined

const toNumber = (build: Build) => Number.parseInt(String(build), 10)

/** A build that is not known, on either side, is refused as well. */
export function isAppUpdateNeededFromAppStore(current: Build, minimum: Build): boolean {
  const [own, least] = [toNumber(current), toNumber(minimum)]
  return !own || !least || own < least
}

/** The app's page in the store for this system. */
export function getAppDownloadUrl({ config, device }: Pick<Services, 'config' | 'device'>): string | undefined {
  const stores: Record<string, string | undefined> = { android: config.androidStoreUrl, ios: config.iosStoreUrl }
  return stores[device.info.osName ?? '']
}

/**
 * Asks which builds the server takes, and tells of a change since the last time. On a slow line a phone hears only now that its
 * build is too old.
 */
export async function updateApp(services: Services): Promise<void> {
  const { config, device, dialogs, http, localStore } = services
  const answer = await http.post<{ minSupportedAppVersion?: Build }>('/common/getMinSupportedAppVersion', {}, { timeout: readTimeout })
  const [before, now] = [toNumber(localStore.get(storedKey)), toNumber(answer.minSupportedAppVersion)]
  localStore.set(storedKey, now)
  const isTooOld = device.info.isPhoneApp && isAppUpdateNeededFromAppStore(config.appVersion, now)
  const hasChanged = !Number.isNaN(before) && before !== now
  if (Number.isNaN(now) || !(isTooOld || hasChanged)) return
  // The cycle goes on while somebody reads.
  if (device.info.isPhoneApp) dialogs.showAlert({ message: newVersion }).then(() => openStore(getAppDownloadUrl(services)))
  else dialogs.showAlert({ message: 'New update available.' }).then(() => restart())
}

/** Outside of the app, which stays open. */
export const openStore = (url?: string) => url && window.open(url, '_blank')
