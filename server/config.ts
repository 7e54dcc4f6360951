import { join } from 'node:path'

/** What the environment says about this deployment; README lists the names. */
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
  androidStoreUrl?: string
  iosStoreUrl?: string
  /** Takes the messages for which no gateway is configured. */
  outboxDir: string
  /** Both are needed to send mail. */
  smtpUrl?: string
  mailFrom?: string
  smsHookUrl?: string
  smsHookToken?: string
}

const phoneShells = 'https://localhost,http://localhost,capacitor://localhost'

export function readConfig(env: Record<string, string | undefined>): Config {
  const dataDir = env.DATA_DIR || './data'
  const host = env.HOST || 'localhost'
  const port = numberIn(env, 'PORT') ?? 3000
  return {
    port,
    host,
    databaseUrl: env.DATABASE_URL || undefined,
    dataDir,
    publicUrl: (env.PUBLIC_URL || `http://${host === '0.0.0.0' ? 'localhost' : host}:${port}`).replace(/\/+$/, ''),
    appOrigins: (env.APP_ORIGINS ?? phoneShells)
      .split(',')
      .map((origin) => origin.trim())
      .filter(Boolean),
    homeBusinessId: numberIn(env, 'HOME_BUSINESS_ID'),
    minAppVersion: numberIn(env, 'MIN_APP_VERSION') ?? 3087,
    gpsServerUrl: env.GPS_SERVER_URL || undefined,
    tileServerUrl: env.TILE_SERVER_URL || undefined,
    androidStoreUrl: env.ANDROID_STORE_URL || undefined,
    iosStoreUrl: env.IOS_STORE_URL || undefined,
    outboxDir: env.OUTBOX_DIR || join(dataDir === 'memory' ? './data' : dataDir, 'outbox'),
    smtpUrl: env.SMTP_URL || undefined,
    mailFrom: env.MAIL_FROM || undefined,
    smsHookUrl: env.SMS_HOOK_URL || undefined,
    smsHookToken: env.SMS_HOOK_TOKEN || undefined,
  }
}

function numberIn(env: Record<string, string | undefined>, name: string): number | undefined {
  if (!env[name]) return undefined
  const value = Number(env[name])
  if (!Number.isInteger(value) || value < 0) throw new Error(`${name} must be a whole number, not "${env[name]}"`)
  return value
}
