import { readFile } from 'node:fs/promises'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { documentCleaning } from 'core/utils/vyx-template'
import type { Browser, BrowserContext, Route } from 'playwright-core'
import { Refusal } from 'server/refusal'
import { atMost } from 'server/threads'
import { withBrowser } from './browser'
import { type PageOptions, pageStyle, printedWidth } from './page-style'

export interface Picture {
  type: string
  content: Uint8Array
}

interface PdfOptions extends PageOptions {
  /** A line below each page with its number. */
  footer?: boolean
  /** The type shrinks until the widest line fits on the sheet. */
  fitsWidth?: boolean
  /** Gives the files that "/media/" addresses name. */
  picture?: (id: number) => Promise<Picture | undefined>
}

const longestWait = 2 * 60_000
const inTurn = atMost(2)
const installed = createRequire(import.meta.url)

/** A PDF of stored markup. Several texts begin on a sheet each. Scripts do not run, and nothing but the given pictures is loaded. */
export function pdfOf(html: string | string[], options: PdfOptions = {}): Promise<Uint8Array> {
  return inTurn(() =>
    withBrowser(async (browser) => {
      const texts = await cleaned(browser, [html].flat())
      return print(browser, documentOf(texts, options), options)
    }),
  )
}

/** The cleaner needs a page with scripts. The texts never become part of it. */
async function cleaned(browser: Browser, texts: string[]): Promise<string[]> {
  return inContext(browser, { javaScriptEnabled: true }, async (context) => {
    const page = await context.newPage()
    await page.addScriptTag({ path: installed.resolve('dompurify').replace('purify.cjs.js', 'purify.min.js') })
    return page.evaluate(
      ({ texts, settings }) => {
        const { DOMPurify } = globalThis as unknown as { DOMPurify: { sanitize(text: string, settings: object): string } }
        return texts.map((text) => DOMPurify.sanitize(text, settings))
      },
      { texts, settings: documentCleaning },
    )
  })
}

/** What is scrolled on the screen would be cut off on paper. */
const unrolled = '<style>* { overflow: visible !important }</style>'

/** Each text stands for itself, so that the styles of one layout do not reach the next. */
function documentOf(texts: string[], { fitsWidth, ...options }: PdfOptions): string {
  const sheets = texts.map((text) => `<section><template shadowrootmode="open">${fitsWidth ? unrolled : ''}${text}</template></section>`)
  return `<!doctype html><html><head><meta charset="utf-8"><style>${pageStyle(options)}</style></head><body>${sheets.join('\n')}</body></html>`
}

const origin = 'http://document.invalid'

async function print(browser: Browser, document: string, options: PdfOptions): Promise<Uint8Array> {
  const { footer, picture, fitsWidth } = options
  return inContext(browser, { javaScriptEnabled: false }, async (context) => {
    await context.route('**/*', (route) => answer(route, document, picture).catch(() => route.abort().catch(() => {})))
    const page = await context.newPage()
    if (fitsWidth) await page.setViewportSize({ width: printedWidth(options), height: 1000 })
    await page.goto(`${origin}/`, { waitUntil: 'load', timeout: longestWait })
    if (fitsWidth) await page.evaluate(shrinkSections)
    return page.pdf({
      preferCSSPageSize: true,
      printBackground: true,
      displayHeaderFooter: footer === true,
      headerTemplate: '<span></span>',
      footerTemplate: footer ? await pageLine() : '<span></span>',
    })
  })
}

/** Runs in the page, where it is the only script. */
function shrinkSections() {
  interface Section {
    clientWidth: number
    scrollWidth: number
    style: { zoom: string }
  }
  const { document } = globalThis as unknown as { document: { querySelectorAll(name: string): Iterable<Section> } }
  for (const section of document.querySelectorAll('section')) {
    const { clientWidth, scrollWidth } = section
    if (scrollWidth > clientWidth) section.style.zoom = String(Math.floor((clientWidth / scrollWidth) * 1000) / 1000)
  }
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

async function inContext<Result>(
  browser: Browser,
  options: { javaScriptEnabled: boolean },
  work: (context: BrowserContext) => Promise<Result>,
): Promise<Result> {
  const context = await browser.newContext({ ...options, serviceWorkers: 'block' })
  let isLate = false
  const end = setTimeout(() => {
    isLate = true
    context.close().catch(() => {})
  }, longestWait)
  try {
    return await work(context)
  } catch (failure) {
    if (isLate) throw new Refusal(422, 'This document takes too long to print.')
    throw failure
  } finally {
    clearTimeout(end)
    await context.close().catch(() => {})
  }
}
