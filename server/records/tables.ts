/** A table that holds the records of folders. */
export interface RecordTable {
  name: string
  /** The business names these records itself. All others are numbered. */
  named?: boolean
  /** Whose `type` is not the folder, but what kind of contact it is. */
  ofContacts?: boolean
  /** Values beside those of the fields that are sent at the top of a record. */
  ownValues?: string[]
  /** Whose screens read the values of a record in its preview. */
  previewed?: boolean
}

const tables: Record<string, RecordTable> = {
  'applications.docs': { name: 'applications.docs' },
  'applications.products': { name: 'applications.products' },
  'applications.media': { name: 'applications.media', ownValues: ['type'] },
  'applications.groups': { name: 'applications.groups', named: true, ownValues: ['systemGroup'] },
  'applications.devices': { name: 'applications.devices', named: true, ownValues: ['type'], previewed: true },
  'applications.addressbook': { name: 'applications.addressbook', ofContacts: true, ownValues: ['type', 'userId', 'contactPerson'] },
}

/** Nothing for doctypes whose rows are no records of a folder. */
export function tableOf(config: { schema: string; table: string } | null): RecordTable | undefined {
  const name = `${config?.schema}.${config?.table}`
  return Object.hasOwn(tables, name) ? tables[name] : undefined
}

/** Whether a row of the table belongs to the folder whose id is the parameter. The database has to know the type of each that it gets. */
export const isOfFolder = ({ ofContacts }: RecordTable, folderId: `$${number}`) =>
  ofContacts ? `${folderId}::text is not null` : `type = ${folderId}`

/** A record's columns, and in `attributes` everything else: picked records by their ids, options by theirs. */
export interface RecordRow {
  id: number | string
  type: string
  name: string | null
  txnDate: string | null
  createdBy: number | null
  creationDate: string
  lastModified: string
  ownerBusinessId: number
  deleted: boolean
  attributes: Attributes
}

/** A row that is to be stored. */
export interface RowChange {
  /** What is stored now. Nothing for a new record. */
  before?: RecordRow
  after: RecordRow
}

export interface Attributes {
  customFields?: Record<string, unknown>
  overrides?: Record<string, unknown>
  [key: string]: unknown
}

/** A moment as records are sent with it. */
export const isoText = (column: string) => `to_char(${column} at time zone 'UTC', 'YYYY-MM-DD"T"HH24:MI:SS.MS"Z"')`

/** What a `RecordRow` is read from. Unqualified, so that conditions of rules can stand in the same query. */
export const recordColumns = `id, type, name, created_by as "createdBy", ${isoText('txn_date')} as "txnDate",
  ${isoText('creation_date')} as "creationDate", ${isoText('last_modified')} as "lastModified",
  owner_business_id as "ownerBusinessId", deleted_at is not null as deleted, attributes`
