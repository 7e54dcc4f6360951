/** The texts that definitions of fields and transactions hold. */

/** Older definitions hold a text in `data`. */
export const writtenText = (stored: string | { data?: string | null } | null | undefined): string | null | undefined =>
  typeof stored === 'string' ? stored : stored?.data

export function isWritten(text: unknown): text is string {
  return typeof text === 'string' && text.trim() !== ''
}
