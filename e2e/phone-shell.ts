import { existsSync, readFileSync } from 'node:fs'
import { extname, join } from 'node:path'
import type { Browser, BrowserContext, Page } from '@playwright/test'
import type { Services } from 'app/services'
import { test as base, type RunningSystem } from './system'

/** The shell shows the app from an origin of its own. */
const origin = 'https://localhost'
const types: Record<string, string> = { '.html': 'text/html', '.js': 'text/javascript', '.css': 'text/css', '.svg': 'image/svg+xml' }
const android = 'Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0.0.0 Mobile Safari/537.36'

/** What plugins answer that have no web version, by plugin and method. */
type Plugins = Record<string, Record<string, unknown>>

export interface Phone {
  context: BrowserContext
  /** Opens the app. Closing the page ends it. */
  start(): Promise<Page>
  flightMode(isOn: boolean): Promise<void>
}

/** The plugin of the shell itself: it tells of Back, of links, and of the app going and coming. */
const shellPlugin = { App: { getLaunchUrl: {} } }

export const test = base.extend<{ phone: Phone }, object>({
  launchOptions: [
    // Else the page may not call this machine, and the phone has no camera.
    async ({ launchOptions }, use) =>
      use({ ...launchOptions, args: ['--disable-features=LocalNetworkAccessChecks', '--use-fake-device-for-media-stream'] }),
    { scope: 'worker' },
  ],
  phone: async ({ browser, system }, use) => {
    const phone = await takePhone(browser, system)
    await use(phone)
    await phone.context.close()
  },
})

export { expect } from '@playwright/test'

/**
 * Chromium as a phone with the app on it: the built files lie beside the page, and the plugins' own web versions play files
 * and connection. Others answer what `plugins` says. `settings` stand in the shell's `phone.json`.
 */
export async function takePhone(
  browser: Browser,
  { url }: Pick<RunningSystem, 'url'>,
  { plugins = {}, settings = {} }: { plugins?: Plugins; settings?: object } = {},
): Promise<Phone> {
  const context = await browser.newContext({ viewport: upright, hasTouch: true, isMobile: true, userAgent: android })
  await context.addInitScript(playShell, { ...shellPlugin, ...plugins })
  await context.route(`${origin}/**`, (route) => {
    const { pathname } = new URL(route.request().url())
    if (pathname === '/phone.json') return route.fulfill({ json: { webServerBaseUrl: url, ...settings } })
    const file = join('dist/app', pathname === '/' ? 'index.html' : pathname)
    if (!existsSync(file)) return route.fulfill({ status: 404 })
    if (pathname === '/') return route.fulfill({ body: pageOfPhones(file), contentType: 'text/html' })
    return route.fulfill({ body: readFileSync(file), contentType: types[extname(file)] ?? 'application/octet-stream' })
  })
  return {
    context,
    async start() {
      const page = await context.newPage()
      await page.goto(origin)
      return page
    },
    flightMode: (isOn) => context.setOffline(isOn),
  }
}

/** As `npm run phone` packs it: the server's settings do not lie beside the app. */
const pageOfPhones = (file: string) => readFileSync(file, 'utf8').replace(/ *<link rel="preload"[^>]*config\.json[^>]*>\n/, '')

const upright = { width: 390, height: 844 }

/** How a phone is held, and what its notch and its own bars take of the screen, in pixels. */
export const held = {
  upright: { size: upright, insets: { top: 47, right: 0, bottom: 34, left: 0 } },
  onItsSide: { size: { width: upright.height, height: upright.width }, insets: { top: 0, right: 47, bottom: 21, left: 47 } },
}

export async function hold(page: Page, { size, insets }: (typeof held)['upright']) {
  await page.setViewportSize(size)
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setSafeAreaInsetsOverride', { insets })
}

/** The app's own services, for more work than hands can do. */
export const servicesOf = (page: Page) =>
  page.evaluateHandle((): Services => {
    const { provides } = (document.querySelector('#app') as any).__vue_app__._context
    return provides[Object.getOwnPropertySymbols(provides).find(({ description }) => description === 'services')!]
  })

/** A plugin announces something, such as "backButton". */
export async function announce(page: Page, plugin: string, event: string, data: object = {}) {
  await page.evaluate(([name, detail]) => dispatchEvent(new CustomEvent(name, { detail })), [`${plugin}.${event}`, data] as const)
}

/** The key below the screen. */
export const pressBack = (page: Page) => page.evaluate(() => document.dispatchEvent(new Event('backbutton')))

/** The texts that lie on the phone, by the names of their files. The shell's web version keeps its folder here, and moves files in two steps. */
export const readFiles = (page: Page, kind: string) =>
  page.evaluate(
    (kind) =>
      new Promise<Record<string, string>>((resolve) => {
        const opening = indexedDB.open('Disc')
        opening.onsuccess = () => {
          const asking = opening.result.transaction('FileStorage').objectStore('FileStorage').getAll()
          const files = () => asking.result.filter(({ path }) => path.includes(kind) && !path.includes('/writing-'))
          asking.onsuccess = () =>
            resolve(Object.fromEntries(files().map(({ path, content }) => [path.replace(/.*\//, ''), atob(content)])))
        }
      }),
    kind,
  )

export const filesOf = async (page: Page, kind = 'Pending') => Object.keys(await readFiles(page, kind)).sort()

/** Runs in the page, before the app. */
function playShell(plugins: Plugins) {
  const headers = Object.entries(plugins).map(([name, answers]) => ({
    name,
    methods: [
      { name: 'addListener', rtype: 'callback' },
      { name: 'removeListener', rtype: 'callback' },
      ...Object.keys(answers).map((method) => ({ name: method, rtype: 'promise' })),
    ],
  }))
  Object.assign(window, {
    CapacitorCustomPlatform: { name: 'android' },
    Capacitor: {
      isNativePlatform: () => true,
      getPlatform: () => 'android',
      isPluginAvailable: (plugin: string) => Object.hasOwn(plugins, plugin),
      PluginHeaders: headers,
      nativePromise: async (plugin: string, method: string) => plugins[plugin]![method],
      nativeCallback(plugin: string, method: string, { eventName }: { eventName: string }, callback: (data: unknown) => void) {
        if (method === 'addListener') addEventListener(`${plugin}.${eventName}`, (event) => callback((event as CustomEvent).detail))
        return Promise.resolve('listener')
      },
    },
  })
}
