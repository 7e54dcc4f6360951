/** A record as rules, screens and other records see it: whole, with the records that it picked. */
export type StoredRecord = {
  id: number | string
  /** The folder; of a contact "accounts" or "team". */
  type?: string
  name?: string | null
  txnDate?: string | null
  creationDate?: string
  lastModified?: string
  createdBy?: StoredRecord[]
  createdByUserName?: string
  ownerBusinessId?: number
  attributes?: {
    customFields: Record<string, unknown>
    [key: string]: unknown
  }
  /** Values of its kind of folder, such as the status of a contact. */
  [key: string]: unknown
}
