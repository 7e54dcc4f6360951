import DOMPurify from 'dompurify'

/** Stored and composed markup passes here once, before it enters the page. Values in it are escaped before that. */
export const cleanMarkup = (markup: string) => DOMPurify.sanitize(markup, { USE_PROFILES: { html: true } })
