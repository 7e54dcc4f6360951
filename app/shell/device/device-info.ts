/** What the app knows about the machine, read once when the page loads. */
export interface DeviceInfo {
  osName?: 'android' | 'ios' | 'macos' | 'windows' | 'linux'
  /** "8_1_0" on phones, "10.15.7" on a Mac. */
  osVersion: string | null
  isPhoneApp: boolean
  deviceType: 'mobile' | 'tablet' | 'desktop' | null
  deviceName: string | null
  browserName?: 'chrome' | 'safari' | 'firefox' | 'ie' | 'opera'
  /** Build number of the app. */
  appVersion: string
  isTouchDevice: boolean
}

/** The members of the window that tell something about the machine. */
interface WebView {
  navigator?: { userAgent: string; platform?: string; maxTouchPoints?: number }
  location?: { protocol: string }
  document?: { documentMode?: unknown }
  Capacitor?: { isNativePlatform(): boolean; getPlatform?(): string }
  HTMLElement?: unknown
  chrome?: unknown
  opera?: unknown
  InstallTrigger?: unknown
  ontouchstart?: unknown
}

export function readDeviceInfo(view: WebView, appVersion: string): DeviceInfo {
  const agent = view.navigator?.userAgent ?? ''
  const osName = systemOfShell(view) ?? systems.find(([, test]) => test(agent))?.[0]
  return {
    osName,
    osVersion: (osName && versions[osName]?.(agent)) || null,
    isPhoneApp: view.Capacitor?.isNativePlatform() ?? view.location?.protocol === 'file:',
    deviceType: (osName && types[osName]?.(agent)) || null,
    deviceName: (osName && names[osName]?.(agent, view)) || null,
    browserName: browsers.find(([, test]) => test(view, agent))?.[0],
    appVersion,
    isTouchDevice: 'ontouchstart' in view || (view.navigator?.maxTouchPoints ?? 0) > 0,
  }
}

type System = NonNullable<DeviceInfo['osName']>

/** Newer iPads call themselves "Macintosh"; the shell knows better. */
const systemOfShell = ({ Capacitor }: WebView) => (['ios', 'android'] as const).find((name) => name === Capacitor?.getPlatform?.())

/** An agent may name several systems; the first one counts. */
const systems: [System, (agent: string) => boolean][] = [
  ['android', (agent) => /android/i.test(agent)],
  ['ios', (agent) => /iphone|ipad|ipod/i.test(agent)],
  ['macos', (agent) => /macintosh/i.test(agent)],
  ['windows', (agent) => /windows/i.test(agent)],
  ['linux', (agent) => /linux/i.test(agent)],
]

/** The text from the first "(" to the next ")". */
const firstGroup = (agent: string) => /\(([^)]*)\)/.exec(agent)?.[1] ?? ''
const digits = (text: string) => text.replace(/[^\d._]/g, '')

const versions: Partial<Record<System, (agent: string) => string | undefined>> = {
  ios: (agent) => digits(firstGroup(agent)),
  android: (agent) => digits(firstGroup(agent)).replaceAll('.', '_'),
  macos: (agent) => /Mac OS X ([^)]*)\)/.exec(agent)?.[1]?.replaceAll('_', '.'),
}

const types: Partial<Record<System, (agent: string) => DeviceInfo['deviceType']>> = {
  ios: (agent) => (/ipad|macintosh/i.test(agent) ? 'tablet' : 'mobile'),
  android: (agent) => (/mobile/i.test(agent) ? 'mobile' : 'tablet'),
  macos: () => 'desktop',
  windows: (agent) => (/phone/i.test(agent) ? 'mobile' : /touch/i.test(agent) ? 'tablet' : 'desktop'),
}

const platformText = (_agent: string, view: WebView) => view.navigator?.platform

const names: Partial<Record<System, (agent: string, view: WebView) => string | undefined>> = {
  ios: platformText,
  macos: platformText,
  android: (agent) => firstGroup(agent).split(';').at(-1),
}

const isOpera = (view: WebView, agent: string) => Boolean(view.opera) || agent.includes(' OPR/')

const browsers: [NonNullable<DeviceInfo['browserName']>, (view: WebView, agent: string) => boolean][] = [
  ['chrome', (view, agent) => Boolean(view.chrome) && !isOpera(view, agent)],
  ['safari', (view) => Object.prototype.toString.call(view.HTMLElement).indexOf('Constructor') > 0],
  ['firefox', (view) => view.InstallTrigger !== undefined],
  ['ie', (view) => Boolean(view.document?.documentMode)],
  ['opera', isOpera],
]
