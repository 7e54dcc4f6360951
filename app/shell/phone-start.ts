/** What the phone app does at its start beside what browsers do. */
import { App } from '@capacitor/app'
import { SplashScreen } from '@capacitor/splash-screen'
import { codeIsAtHand } from 'app/data/load-code'
import { useRowsetCache } from 'app/data/offline/rowset-cache'
import { showPicturesOf } from 'app/data/picture-address'
import type { Services } from 'app/services'
import { getAppDownloadUrl, isAppUpdateNeededFromAppStore, UpdateNeeded } from './app-updates'
import { createPhoneAbilities } from './device/phone'
import { useLeftPages } from './left-pages'
import { followPushMessages } from './push-messages'

export { processPendingNotifications } from './push-messages'

/** Before anything else asks what the device can do. */
export const equipDevice = (services: Services) => Object.assign(services.device, createPhoneAbilities(services))

/** Finds lists on the phone. Hears the links and messages that open the app, from the one that started it on. */
export async function followPhone(services: Services) {
  const { shellLoad, vyxRowset } = services
  codeIsAtHand()
  showPicturesOf(document, services)
  vyxRowset.keepIn(useRowsetCache(services))
  await App.addListener('appUrlOpen', ({ url }) => shellLoad.openLink(url))
  const launch = await App.getLaunchUrl()
  if (launch?.url && isFollowedNow(launch.url)) shellLoad.openLink(launch.url)
  await followPushMessages(services)
  await useLeftPages(services).follow()
  await SplashScreen.hide()
}

const followedKey = 'followedLaunchUrl'

/** The shell names the link that started the app for as long as it lives, also after each reload. */
function isFollowedNow(url: string): boolean {
  if (sessionStorage.getItem(followedKey) === url) return false
  sessionStorage.setItem(followedKey, url)
  return true
}

/**
 * The policy that the app brings along takes pictures from everywhere: only the server knows whose maps and videos there are. Anybody
 * may save a view, and the address of a picture in it could carry off what his colleagues see.
 */
export function limitPictures({ config: { webServerBaseUrl, tileServerUrl, videoImageUrl } }: Services) {
  const sources = [webServerBaseUrl, tileServerUrl, videoImageUrl].flatMap((url = '') => /^https?:\/\/[^/?#;,\s]+/.exec(url)?.[0] ?? [])
  const policy = document.createElement('meta')
  policy.httpEquiv = 'Content-Security-Policy'
  // Maps may come from several servers: "https://{s}.tiles.example".
  policy.content = `img-src 'self' data: blob: ${sources.join(' ').replace(/\{\w+\}/g, '*')}`
  document.head.append(policy)
}

/** The server names the oldest build that it works with. Without a connection the app opens. */
export function refuseOldBuild(services: Services) {
  const { appVersion, minSupportedAppVersion } = services.config
  if (minSupportedAppVersion === undefined) return
  if (isAppUpdateNeededFromAppStore(appVersion, minSupportedAppVersion)) throw new UpdateNeeded(getAppDownloadUrl(services))
}

/** Nobody waits for the answer: a phone that the server does not know works all the same. */
export async function registerDeviceOnServer({ config, device, http, localStore }: Services) {
  const { id, platform, platformVersion, model } = await device.identity!()
  const body = {
    deviceId: id,
    devicePlatform: platform,
    devicePlatformVersion: platformVersion,
    deviceModel: model,
    appNotificationService: { android: 'gcm', ios: 'apn' }[platform],
    appRegId: localStore.get('appRegId') ?? null,
    appVersion: config.appVersion,
  }
  http.post('/registerDevice', body).catch(() => {})
}
