import { createRequire } from 'node:module'
import { documentCleaning } from 'core/utils/vyx-template'
import type { Browser, Page } from 'playwright-core'
import { inTime } from './in-time'

const purifier = createRequire(import.meta.url)
  .resolve('dompurify')
  .replace('purify.cjs.js', 'purify.min.js')

/** Pages that wait for the next texts. Each cleans for one document at a time. */
const idle = new WeakMap<Browser, Set<Page>>()

/** The texts without what a document may not have. It takes a page with scripts, of which the texts never become part. */
export async function cleaned(browser: Browser, texts: string[], end: AbortSignal): Promise<string[]> {
  const waiting = idle.get(browser) ?? new Set()
  idle.set(browser, waiting)
  const [page = await openCleaner(browser, waiting)] = waiting
  waiting.delete(page)
  try {
    const clean = await inTime(page.context(), end, () => page.evaluate(cleanAll, { texts, settings: documentCleaning }))
    waiting.add(page)
    return clean
  } catch (failure) {
    await page.context().close()
    throw failure
  }
}

async function openCleaner(browser: Browser, waiting: Set<Page>): Promise<Page> {
  const context = await browser.newContext({ serviceWorkers: 'block' })
  const page = await context.newPage()
  page.once('crash', () => {
    waiting.delete(page)
    context.close().catch(() => {})
  })
  await page.addScriptTag({ path: purifier })
  return page
}

/** Runs in the page. */
function cleanAll({ texts, settings }: { texts: string[]; settings: object }): string[] {
  const { DOMPurify } = globalThis as unknown as { DOMPurify: { sanitize(text: string, settings: object): string } }
  return texts.map((text) => DOMPurify.sanitize(text, settings))
}
