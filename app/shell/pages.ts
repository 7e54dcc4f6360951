import { loadCode } from 'app/data/load-code'
import type { Component } from 'vue'

type PageFiles = Record<string, () => Promise<{ default: Component }>>

const files: PageFiles = {
  ...import.meta.glob<{ default: Component }>('../*/pages/*.vue'),
  ...(import.meta.env.DEV && import.meta.glob<{ default: Component }>('../*/dev-pages/*.vue')),
}
const pages = new Map(Object.entries(files).map(([file, load]) => [addressOf(file), load]))

/** The page behind an address such as "partials/start.html"; nothing when no file provides it. */
export async function loadPage(address: string): Promise<Component | undefined> {
  const load = pages.get(address)
  return load && (await loadCode(load)).default
}

/** Entries that lead to a page which no file provides yet are hidden. */
export const hasPage = (address: string) => pages.has(address)

/** "settings.html" is the page "partials/settings.html"; pages of the documentation keep their names. */
export const fullPagePath = (name: string) => (name.includes('docs/') || name.startsWith('partials/') ? name : `partials/${name}`)

/** "../shell/pages/start.vue" is the page "partials/start.html". */
function addressOf(file: string): string {
  return `partials/${file.slice(file.lastIndexOf('/') + 1, -'.vue'.length)}.html`
}
