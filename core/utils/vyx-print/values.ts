export type Values = Record<string, unknown>

/** A record as the server answers it: options whole, picked records in lists. */
export interface PrintedRecord {
  id: unknown
  type?: string
  name?: string | null
  txnDate?: string | null
  creationDate?: string
  attributes?: { customFields: Values; [key: string]: unknown }
  /** Of a customer: the site that is billed. */
  address1?: unknown
  city?: unknown
  zipcode?: unknown
}

export const numberOf = (value: unknown): number => Number(value) || 0

export const sumOf = (lines: Values[], key: string): number => lines.reduce((sum, line) => sum + numberOf(line[key]), 0)
