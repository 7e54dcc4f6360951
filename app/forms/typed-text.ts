/** What may be typed into a box, and what is stored of it. An empty text is no value. */
export function cleanText(text: string, constraints: string[] = []): { shown: string; stored: string | null } {
  const shown = constraints.reduce((cleaned, name) => limits[name]?.(cleaned) ?? cleaned, text)
  const isEmpty = shown === '' || (constraints.includes('forceNull') && shown.trim() === '')
  return { shown, stored: isEmpty ? null : shown }
}

const limits: Record<string, (text: string) => string> = {
  nowhitespace: (text) => text.replace(/\s/g, ''),
  alphanumeric: (text) => text.replace(/\W/g, '').replace(/^\d+/, ''),
}
