import type { FieldDef } from 'core/lib/vyx-doctypes'

/** What may be typed into a box, and what is stored of it. An empty text is no value. */
export function cleanText(text: string, constraints: string[] = []): { shown: string; stored: string | null } {
  const shown = constraints.reduce((cleaned, name) => limits[name]?.(cleaned) ?? cleaned, text)
  const isEmpty = shown === '' || (constraints.includes('forceNull') && shown.trim() === '')
  return { shown, stored: isEmpty ? null : shown }
}

/** The number of a phone, as it is dialled. Many folders keep one as a plain text. */
export function dialledNumber({ id, type }: FieldDef, value: unknown): string {
  const isPhone = type === 'tel' || /^(mobile|phone|telephone)$/i.test(id ?? '')
  return isPhone ? String(value ?? '').replace(/[^\d+]/g, '') : ''
}

const limits: Record<string, (text: string) => string> = {
  nowhitespace: (text) => text.replace(/\s/g, ''),
  alphanumeric: (text) => text.replace(/\W/g, '').replace(/^\d+/, ''),
}
