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

/** Layouts of whole documents, which bring styles of their own: for `stored-markup.vue`. */
export const cleanDocument = (markup: string) => DOMPurify.sanitize(markup, documentCleaning)
