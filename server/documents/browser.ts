import { accessSync, constants } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { Browser, LaunchOptions } from 'playwright-core'
import { Refusal } from 'server/refusal'

const quietMinute = 60_000

let running: Promise<Browser> | undefined
let users = 0
let closing: NodeJS.Timeout | undefined

/** One browser for all documents. It starts when needed, ends after a quiet minute, and a lost one is replaced. */
export async function withBrowser<Result>(work: (browser: Browser) => Promise<Result>): Promise<Result> {
  clearTimeout(closing)
  users++
  try {
    return await work(await (running ?? start()))
  } finally {
    users--
    if (!users) closing = setTimeout(close, quietMinute).unref()
  }
}

function start(): Promise<Browser> {
  const own = launch()
  const forget = () => {
    if (running === own) running = undefined
  }
  own.then((browser) => browser.once('disconnected', forget), forget)
  running = own
  return own
}

function close() {
  running?.then((browser) => browser.close()).catch(() => {})
  running = undefined
}

/** The machine's Chromium, else an installed Chrome or Edge. */
async function launch(): Promise<Browser> {
  const found = process.env.CHROMIUM_PATH || programNamed('chromium', 'chromium-browser', 'google-chrome')
  // Large, and a server without documents never needs it.
  const { chromium } = await import('playwright-core')
  const ways: LaunchOptions[] = found ? [{ executablePath: found }] : [{ channel: 'chrome' }, { channel: 'msedge' }]
  for (const way of ways) {
    try {
      // Every request is answered by us. This holds even for what the browser asks for by itself.
      const args = ['--host-resolver-rules=MAP * ~NOTFOUND']
      return await chromium.launch({ ...way, args, handleSIGINT: false, handleSIGTERM: false, handleSIGHUP: false })
    } catch (failure) {
      if (found) console.error('Chromium did not start:', (failure as Error).message)
    }
  }
  throw new Refusal(422, 'PDFs need Chromium on the server. Ask your administrator to install it.')
}

function programNamed(...names: string[]): string | undefined {
  const places = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  return names.flatMap((name) => places.map((place) => join(place, name))).find(isProgram)
}

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    return true
  } catch {
    return false
  }
}
