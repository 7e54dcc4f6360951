/** The records of folders, by the folder's id. */
export type FolderId = string

/** A record as it is found, with those that it picked. */
export type RecordOf<_Id extends FolderId> = {
  id: number | string
  name?: string | null
  attributes: { customFields: Record<string, unknown>; [key: string]: unknown }
  [key: string]: unknown
}

/** What can be entered, by the ids of the fields. */
export type FieldsOf<_Id extends FolderId> = Record<string, unknown>
