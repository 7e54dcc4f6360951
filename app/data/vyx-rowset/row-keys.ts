import type { Row } from './types'

/** The key of a row by the names of its key fields: "id", or "businessId, id". */
export function rowKeyReader(uniqueKey: string): (row: Row) => string {
  const fields = uniqueKey.replaceAll(' ', '').split(',')
  return (row) => {
    const parts = fields.map((field) => keyPart(row[field]))
    if (!parts.includes(undefined)) return parts.join('$~$~$')
    if (typeof row.clientKey === 'string') return row.clientKey
    console.error('Uniquekey can only be a string or a number', row)
    return ''
  }
}

function keyPart(value: unknown): string | undefined {
  if (value === null) return '0'
  return typeof value === 'string' || typeof value === 'number' ? String(value) : undefined
}

/** Keys come as a list or a text with commas; a row stands for its own key. */
export function keysIn(data: unknown, keyOf: (row: Row) => string): string[] {
  const given = typeof data === 'string' ? data.split(',') : [data].flat()
  return given.map((each) => (typeof each === 'object' && each !== null ? keyOf(each as Row) : String(each)))
}
