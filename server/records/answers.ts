/** The last step of every answer: each record keeps the fields that its reader may see. */
import { toldOfPicks } from 'core/brxl/templates/folders/told-of-picks'
import type { VyxDoctypes } from 'core/lib/vyx-doctypes'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { fileFields, filePreview } from './file-fields'
import type { Folder } from './folder'
import { type FolderPlan, fieldId } from './folder-plan'
import type { Origin, Records } from './records'
import { mayOnAll, rightOn } from './rights'
import { shownFields } from './shown-fields'
import type { StoredRecord } from './stored-record'
import { pickedFolder } from './values'

type Allowed = ReadonlySet<string> | 'all'

/** Columns, which everybody sees who sees the record at all. */
const alwaysSent = new Set(['id', 'type', 'name', 'txnDate', 'creationDate', 'lastModified', 'ownerBusinessId', 'createdByUserName'])

/** What the server notes for its next run. It tells whom an invoice was for before somebody corrected it. */
const neverSent = new Set(['billedItems', 'firstParties'])

const withoutNotes = (attributes: object) => Object.fromEntries(Object.entries(attributes).filter(([key]) => !neverSent.has(key)))

/** Makes answers for one caller. `mayView` may be known already, from the query that found the record. */
export function createAnswers(doctypes: VyxDoctypes, { args, id: listed }: Folder, records: Records) {
  const rights = new Map<string, { mayView: (record: StoredRecord) => boolean; inRow: Allowed; inPick: Allowed }>()
  const cut = new Map<StoredRecord, StoredRecord>()

  return (record: StoredRecord, mayView?: boolean): StoredRecord => {
    const origin = records.originOf(record)
    if (!origin) return record
    const answer = keepAllowed(record, origin, allowedFields(record, origin, mayView, true))
    return origin.folder.table.previewed ? withPreview(answer) : withFiles(answer, origin)
  }

  /** Whoever lists the folder sees its rows; a picked record shows no more than that. */
  function allowedFields(record: StoredRecord, { folder, row }: Origin, mayView: boolean | undefined, isRow = false): Allowed {
    if (row.deleted) return shownFields(doctypes, args, folder).inPickers
    const { mayView: viewed, inRow, inPick } = rightsIn(folder)
    if (mayView ?? viewed(record)) return 'all'
    return isRow ? inRow : inPick
  }

  function rightsIn(folder: FolderPlan) {
    const { id } = folder
    const known = rights.get(id)
    if (known) return known
    const { inList, inPickers } = shownFields(doctypes, args, folder)
    const shown = mayOnAll(doctypes, args, id, 'list') ? inList : inPickers
    const told: Record<string, readonly string[] | undefined> = toldOfPicks[listed] ?? {}
    const inPick: Allowed = shown === 'all' ? shown : new Set([...shown, ...(told[id] ?? [])])
    // Who has made a record may find it in no list. A contact shows its person what he answers.
    const inRow = folder.table.ofContacts ? inList : shown
    const found = { mayView: rightOn(doctypes, args, id, 'view'), inRow, inPick }
    rights.set(id, found)
    return found
  }

  function keepAllowed(record: StoredRecord, { folder }: Origin, allowed: Allowed): StoredRecord {
    const isAllowed = (id: string) => allowed === 'all' || allowed.has(id)
    const { attributes, createdBy, ...own } = record
    const { customFields = {}, ...others } = attributes ?? {}
    const kept = Object.fromEntries(Object.entries(own).filter(([key]) => alwaysSent.has(key) || isAllowed(key))) as StoredRecord
    const values = Object.fromEntries(Object.entries(customFields).filter(([id]) => isAllowed(id)))
    const customer = args.shared ? idOf(customFields.customerId) : undefined
    for (const field of folder.converted) {
      const id = fieldId(field)
      const value = values[id]
      if (value === undefined) continue
      if (field.type !== 'recordset') values[id] = answerPicked(value, customer)
      else if (field.recordDef?.some(pickedFolder)) values[id] = (value as object[]).map(answerLine)
    }
    return {
      ...kept,
      createdBy: createdBy?.map(answerOnce),
      attributes: { ...(allowed === 'all' && withoutNotes(others)), customFields: values },
    }
  }

  function answerLine(line: object): object {
    return Object.fromEntries(Object.entries(line).map(([id, value]) => [id, answerPicked(value)]))
  }

  /**
   * Everything that is no record of a folder stays as it is. To another firm, what belongs to a third one has no name, since it may be
   * called after that firm: an invoice that was corrected to another `customer` keeps its contract.
   */
  function answerPicked(value: unknown, customer?: unknown): unknown {
    if (Array.isArray(value)) return value.map((each) => answerPicked(each, customer))
    if (typeof value !== 'object' || !value) return value
    const answer = answerOnce(value as StoredRecord)
    const owner = customer && idOf(valuesOf(value).customerId)
    return owner && owner !== customer ? { ...answer, name: undefined } : answer
  }

  function withPreview({ attributes, ...record }: StoredRecord): StoredRecord {
    const { customFields = {} } = attributes ?? {}
    return { ...record, attributes: { ...attributes, customFields, preview: { attributes: { customFields } } } }
  }

  function withFiles(answer: StoredRecord, { folder }: Origin): StoredRecord {
    const attributes = answer.attributes!
    const preview = filePreview(fileFields(doctypes, args, folder), attributes.customFields, records.files)
    return preview ? { ...answer, attributes: { ...attributes, preview } } : answer
  }

  function answerOnce(record: StoredRecord): StoredRecord {
    const known = cut.get(record)
    if (known) return known
    const origin = records.originOf(record)
    const answer = origin ? keepAllowed(record, origin, allowedFields(record, origin, undefined)) : record
    cut.set(record, answer)
    return answer
  }
}
