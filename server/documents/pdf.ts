import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import type { Browser, Route } from 'playwright-core'
import { type Asker, atMost, fairTurns } from 'server/at-most'
import { withBrowser } from './browser'
import { cleaned } from './cleaner'
import { inTime } from './in-time'
import { type PageOptions, pageStyle, printedWidth } from './page-style'

interface Picture {
  type: string
  content: Uint8Array
}

interface PdfOptions extends PageOptions {
  asker: Asker
  /** How many stand in a single text. */
  records?: number
  /** A line below each page with its number. */
  footer?: boolean
  /** The type shrinks until the widest line fits on the sheet. */
  fitsWidth?: boolean
  /** Gives the files that "/media/" addresses name. */
  picture?: (id: number) => Promise<Picture | undefined>
}

/** A layout that takes longer for so few records never ends. */
const fewRecords = 20
const longestWait = { few: 30_000, many: 2 * 60_000 }

const inFairTurn = fairTurns()
const inTurn = atMost(2)
const installed = createRequire(import.meta.url)

/**
 * A PDF of stored markup. Several texts begin on a sheet each. Scripts do not run, and nothing but the given pictures is loaded.
 * A firm has one document made at a time, and each of its people in turn, so that slow ones keep nobody else waiting for long.
 */
export function pdfOf(html: string | string[], options: PdfOptions): Promise<Uint8Array> {
  const texts = [html].flat()
  const { asker, records = texts.length } = options
  const make = async (browser: Browser) => {
    const end = AbortSignal.timeout(records > fewRecords ? longestWait.many : longestWait.few)
    return print(browser, documentOf(await cleaned(browser, texts, end), options), options, end)
  }
  return inFairTurn(asker, () => inTurn(() => withBrowser(make)))
}

/** What is scrolled on the screen would be cut off on paper. */
const unrolled = '<style>* { overflow: visible !important }</style>'

/** Each text stands for itself, so that the styles of one layout do not reach the next. */
function documentOf(texts: string[], { fitsWidth, ...options }: PdfOptions): string {
  const sheets = texts.map((text) => `<section><template shadowrootmode="open">${fitsWidth ? unrolled : ''}${text}</template></section>`)
  return `<!doctype html><html><head><meta charset="utf-8"><style>${pageStyle(options)}</style></head><body>${sheets.join('\n')}</body></html>`
}

const origin = 'http://document.invalid'

/** Each document has a page of its own, without scripts. */
async function print(browser: Browser, document: string, options: PdfOptions, end: AbortSignal): Promise<Uint8Array> {
  const { footer, picture, fitsWidth } = options
  const context = await browser.newContext({ javaScriptEnabled: false, serviceWorkers: 'block' })
  const work = async () => {
    await context.route('**/*', (route) => answer(route, document, picture).catch(() => route.abort().catch(() => {})))
    const page = await context.newPage()
    if (fitsWidth) await page.setViewportSize({ width: printedWidth(options), height: 1000 })
    await page.goto(`${origin}/`, { waitUntil: 'load', timeout: longestWait.many })
    if (fitsWidth) await page.evaluate(shrinkSections)
    return page.pdf({
      preferCSSPageSize: true,
      printBackground: true,
      displayHeaderFooter: footer === true,
      headerTemplate: '<span></span>',
      footerTemplate: footer ? await pageLine() : '<span></span>',
    })
  }
  try {
    return await inTime(context, end, work)
  } finally {
    await context.close().catch(() => {})
  }
}

/** Runs in the page, where it is the only script. */
function shrinkSections() {
  interface Section {
    clientWidth: number
    scrollWidth: number
    style: { zoom: string }
  }
  const { document, getComputedStyle } = globalThis as unknown as {
    document: { querySelectorAll(name: string): Iterable<Section> }
    getComputedStyle(section: Section): { zoom: string }
  }
  // All are measured before the first one changes: else the whole document is laid out anew for each.
  const wide = [...document.querySelectorAll('section')].flatMap((section) => {
    const { clientWidth, scrollWidth } = section
    const zoom = Number(getComputedStyle(section).zoom) || 1
    // Small letters are a little wider than the same ones shrunk, and half of a table's border lies outside of it.
    const wanted = scrollWidth * 1.01
    return scrollWidth > clientWidth ? [{ section, zoom: Math.floor(((zoom * clientWidth) / wanted) * 1000) / 1000 }] : []
  })
  for (const { section, zoom } of wide) section.style.zoom = String(zoom)
}

/** The same line as in partials/wkhtmltopdf-footer.html. A footer can load nothing, so the logo goes in as data. */
async function pageLine(): Promise<string> {
  const logo = await readFile(join(process.cwd(), import.meta.env.PROD ? 'dist/app' : 'app/public', 'img/Brixholm-logo.jpg'))
  return `<div style="display: flex; align-items: center; justify-content: space-between; width: 100%; margin: 0 10mm; font: 10px Arial, sans-serif">
    <img src="data:image/jpeg;base64,${logo.toString('base64')}" width="20" height="20">
    <span>Page <span class="pageNumber"></span> of <span class="totalPages"></span></span>
  </div>`
}

const policy = "default-src 'none'; style-src 'unsafe-inline'; img-src 'self' data:; font-src 'self'"

async function answer(route: Route, document: string, picture: PdfOptions['picture']) {
  const { origin: asked, pathname } = new URL(route.request().url())
  const [, kind, name = ''] = /^\/(media|fonts)\/(\d+|[\w-]+\.woff2)$/.exec(pathname) ?? []
  if (asked !== origin) return route.abort()
  if (pathname === '/') return route.fulfill({ contentType: 'text/html', headers: { 'content-security-policy': policy }, body: document })
  if (kind === 'fonts') return route.fulfill({ contentType: 'font/woff2', body: await readFile(installed.resolve(`${fonts}/${name}`)) })
  const found = kind === 'media' ? await picture?.(Number(name)) : undefined
  return found ? route.fulfill({ contentType: found.type, body: Buffer.from(found.content) }) : route.abort()
}

/** Many servers have no font for Hindi. */
const fonts = '@fontsource/noto-sans-devanagari/files'
