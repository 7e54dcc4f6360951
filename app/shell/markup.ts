import DOMPurify from 'dompurify'

/** Stored and composed markup passes here once, before it enters the page. */
export const cleanMarkup = (markup: string) => DOMPurify.sanitize(markup, { USE_PROFILES: { html: true } })

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }

/** For a value that is put into a text with markup. */
export const escapeMarkup = (value: unknown) => String(value ?? '').replace(/[&<>"']/g, (character) => entities[character]!)
