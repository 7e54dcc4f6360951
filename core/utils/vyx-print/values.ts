import { isPlainObject } from 'core/utils/vyx-utility/members'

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

export const linesOf = (value: unknown): Values[] => (Array.isArray(value) ? value.filter(isPlainObject) : [])

/** The id of an option or a picked record, also where only the id is there. */
export const idOf = (value: unknown): unknown => (isPlainObject(value) ? value.id : value)

export const numberOf = (value: unknown): number => Number(value) || 0

export const fieldsOf = (record: unknown): Values => {
  const { attributes } = (record ?? {}) as PrintedRecord
  return attributes?.customFields ?? {}
}

export const firstPicked = (value: unknown): PrintedRecord | undefined => linesOf(value)[0] as unknown as PrintedRecord | undefined

export const sumOf = (lines: Values[], key: string): number => lines.reduce((sum, line) => sum + numberOf(line[key]), 0)
