import { documentCleaning } from 'core/utils/vyx-template/document-cleaning'
import DOMPurify from 'dompurify'

/** Layouts show photos without saying so. */
DOMPurify.addHook('afterSanitizeAttributes', (element) => {
  if (element.tagName === 'IMG' && !element.hasAttribute('alt')) element.setAttribute('alt', 'Photo')
})

/** Stored and composed markup passes here once, before it enters the page. Values in it are escaped before that. */
export const cleanMarkup = (markup: string) => DOMPurify.sanitize(markup, { USE_PROFILES: { html: true } })

/** Anybody may save the layout of a row for his colleagues: it must not look like the app asking them for something. */
export const cleanRowMarkup = (markup: string) => DOMPurify.sanitize(markup, { USE_PROFILES: { html: true }, FORBID_TAGS: askingTags })

const askingTags = ['form', 'fieldset', 'input', 'textarea', 'select', 'option', 'optgroup', 'datalist', 'button', 'dialog', 'style']

/** The same for the layout of a saved view. */
export function cleanRowOfView(markup: string): string {
  const row = document.createElement('template')
  row.innerHTML = cleanRowMarkup(markup)
  closeWaysOut(row.content)
  return row.innerHTML
}

/** Anybody may save a view for his colleagues. The address of a link to another site could carry off what they alone see. */
export function closeWaysOut(markup: ParentNode) {
  for (const link of markup.querySelectorAll('a[href], area[href]')) {
    if (leadsOut(link.getAttribute('href')!)) link.removeAttribute('href')
  }
}

/** What is no address, such as "https://" without a site, leads nowhere. */
function leadsOut(address: string): boolean {
  try {
    const { protocol, origin } = new URL(address, location.href)
    return origin !== location.origin && !['tel:', 'mailto:', 'sms:'].includes(protocol)
  } catch {
    return true
  }
}

/** Layouts of whole documents, which bring styles of their own: for `stored-markup.vue`. */
export const cleanDocument = (markup: string) => DOMPurify.sanitize(markup, documentCleaning)
