import { join } from 'node:path'

/** What the environment says about this deployment; `docs/running.md` lists the names. */
export interface Config {
  port: number
  host: string
  databaseUrl?: string
  /** Folder of the embedded database and of files, or "memory". */
  dataDir: string
  /** Where people open the app; stands in messages. */
  publicUrl: string
  /** Other origins whose pages may call this server: the shells of the phone app. */
  appOrigins: string[]
  /** The business that operates the platform. */
  homeBusinessId?: number
  /** The oldest build of the phone app that still works with this server. */
  minAppVersion: number
  gpsServerUrl?: string
  tileServerUrl?: string
  /** Names the source of the map, as its licence wants. */
  tileAttribution: string
  /** A search for places that speaks like Nominatim. */
  placeSearchUrl?: string
  androidStoreUrl?: string
  iosStoreUrl?: string
  /** By these phones know that the app may open links to this server: its certificate's fingerprint, and its id with the team's. */
  androidAppCert?: string
  iosAppId?: string
  /** Installations elsewhere show what is meant for trying the system out. */
  productionDomain?: string
  /** Players and still pictures of the videos that present the product. */
  videoEmbedUrl?: string
  videoImageUrl?: string
  /** Takes the messages for which no gateway is configured. */
  outboxDir: string
  /** Both are needed to send mail. */
  smtpUrl?: string
  mailFrom?: string
  smsHookUrl?: string
  smsHookToken?: string
  /** Key files of the services that bring push messages to phones. */
  googlePushKey?: string
  applePushKey?: string
}

/** What is taken over as it stands, or not set. */
const texts = {
  databaseUrl: 'DATABASE_URL',
  gpsServerUrl: 'GPS_SERVER_URL',
  tileServerUrl: 'TILE_SERVER_URL',
  placeSearchUrl: 'PLACE_SEARCH_URL',
  androidStoreUrl: 'ANDROID_STORE_URL',
  iosStoreUrl: 'IOS_STORE_URL',
  androidAppCert: 'ANDROID_APP_CERT',
  iosAppId: 'IOS_APP_ID',
  productionDomain: 'PRODUCTION_DOMAIN',
  videoEmbedUrl: 'VIDEO_EMBED_URL',
  videoImageUrl: 'VIDEO_IMAGE_URL',
  smtpUrl: 'SMTP_URL',
  mailFrom: 'MAIL_FROM',
  smsHookUrl: 'SMS_HOOK_URL',
  smsHookToken: 'SMS_HOOK_TOKEN',
  googlePushKey: 'GOOGLE_PUSH_KEY',
  applePushKey: 'APPLE_PUSH_KEY',
} satisfies Partial<Record<keyof Config, string>>

const phoneShells = 'https://localhost,http://localhost,capacitor://localhost'

type Env = Record<string, string | undefined>

export function readConfig(env: Env): Config {
  refuseUnusable(env)
  const dataDir = env.DATA_DIR || './data'
  const host = env.HOST || 'localhost'
  const port = numberIn(env, 'PORT') ?? 3000
  return {
    ...Object.fromEntries(Object.entries(texts).map(([key, name]) => [key, env[name] || undefined])),
    port,
    host,
    dataDir,
    publicUrl: (env.PUBLIC_URL || `http://${host === '0.0.0.0' ? 'localhost' : host}:${port}`).replace(/\/+$/, ''),
    appOrigins: (env.APP_ORIGINS ?? phoneShells)
      .split(',')
      .map((origin) => origin.trim())
      .filter(Boolean),
    homeBusinessId: numberIn(env, 'HOME_BUSINESS_ID'),
    minAppVersion: numberIn(env, 'MIN_APP_VERSION') ?? 3087,
    tileAttribution: env.TILE_ATTRIBUTION || '© OpenStreetMap contributors',
    outboxDir: env.OUTBOX_DIR || join(dataDir === 'memory' ? './data' : dataDir, 'outbox'),
  }
}

function numberIn(env: Env, name: string): number | undefined {
  if (!env[name]) return undefined
  const value = Number(env[name])
  if (!Number.isInteger(value) || value < 0) throw new Error(`${name} must be a whole number, not "${env[name]}"`)
  return value
}

const web = /^https?:\/\/[^\s/?#]+[^\s]*$/
const origin = /^https?:\/\/[^\s/?#;,]+$/

/** What a setting has to look like, with an example. */
const forms: Record<string, [form: RegExp, example: string]> = {
  DATABASE_URL: [
    /^postgres(ql)?:\/\/[^\s#]+$/,
    'postgres://brixholm:password@localhost:5432/brixholm. In a password "#" is written as %23, "@" as %40 and "/" as %2F',
  ],
  PUBLIC_URL: [web, 'https://firm.example'],
  GPS_SERVER_URL: [web, 'https://gps.firm.example'],
  TILE_SERVER_URL: [web, 'https://{s}.tiles.example/{z}/{x}/{y}.png'],
  PLACE_SEARCH_URL: [web, 'https://places.example/search'],
  ANDROID_STORE_URL: [web, 'https://store.example/app'],
  IOS_STORE_URL: [web, 'https://store.example/app'],
  ANDROID_APP_CERT: [/^([\dA-F]{2}:){31}[\dA-F]{2}$/, '32 pairs of hexadecimal digits with colons between, such as "14:6D:E9: ..."'],
  IOS_APP_ID: [/^[A-Z\d]{10}\.[\w.-]+$/, 'ABCDE12345.app.brixholm'],
  VIDEO_EMBED_URL: [origin, 'https://player.example'],
  VIDEO_IMAGE_URL: [origin, 'https://pictures.example'],
  SMTP_URL: [/^smtps?:\/\/[^\s#]+$/, 'smtps://user:password@mail.firm.example'],
  MAIL_FROM: [/@/, 'Brixholm <office@firm.example>'],
  SMS_HOOK_URL: [web, 'https://sms.firm.example/send'],
}

/** These are of use together only. */
const halves = [
  ['SMTP_URL', 'MAIL_FROM'],
  ['MAIL_FROM', 'SMTP_URL'],
  ['SMS_HOOK_TOKEN', 'SMS_HOOK_URL'],
  ['APPLE_PUSH_KEY', 'IOS_APP_ID'],
]

function refuseUnusable(env: Env) {
  for (const [name, [form, example]] of Object.entries(forms)) {
    const value = env[name]
    const isRead = form === web || !name.endsWith('_URL') || URL.canParse(value ?? '')
    if (value && !(form.test(value) && isRead)) {
      throw new Error(`${name} cannot be used. It looks like this: ${example}`)
    }
  }
  for (const [name, other] of halves) if (env[name] && !env[other]) throw new Error(`${name} needs ${other} beside it.`)
}

const names = [
  ...Object.values(texts),
  ...['PORT', 'HOST', 'DATA_DIR', 'PUBLIC_URL', 'APP_ORIGINS', 'HOME_BUSINESS_ID', 'MIN_APP_VERSION', 'OUTBOX_DIR', 'TILE_ATTRIBUTION'],
]

/** Names that are nearly those of settings, each with the one that was probably meant. */
export function misspelt(env: Env): [name: string, meant: string][] {
  return Object.keys(env).flatMap((name) => {
    // Short names are near to those of other programs.
    const meant = !names.includes(name) && names.find((each) => each.length > 6 && isNear(name, each))
    return meant ? [[name, meant]] : []
  })
}

/** One letter is missing, too much or another one, or two have changed places. */
function isNear(one: string, other: string): boolean {
  if (Math.abs(one.length - other.length) > 1) return false
  let start = 0
  while (start < one.length && one[start] === other[start]) start++
  const [left, right] = [one.slice(start), other.slice(start)]
  const isSwapped = left[0] === right[1] && left[1] === right[0] && left.slice(2) === right.slice(2)
  return left.slice(1) === right || left === right.slice(1) || left.slice(1) === right.slice(1) || isSwapped
}

/** What the server works with, for who starts it. Names no password. */
export function summaryOf({ databaseUrl, dataDir, smtpUrl, smsHookUrl, outboxDir }: Config): string {
  const hostOf = (url: string) => new URL(url).host
  const database = databaseUrl && new URL(databaseUrl)
  const embedded = dataDir === 'memory' ? 'in memory, until the server ends' : `embedded database in ${dataDir}`
  const records = database ? `PostgreSQL at ${database.hostname || 'localhost'}:${database.port || 5432}` : embedded
  return [
    `Records: ${records}.`,
    `Mail: ${smtpUrl ? hostOf(smtpUrl) : outboxDir}.`,
    `Text messages: ${smsHookUrl ? hostOf(smsHookUrl) : outboxDir}.`,
  ].join(' ')
}
