import type { Folder } from 'app/data/folder-service'
import { isUnanswered, type RequestError, readTimeout } from 'app/data/http'
import { uploadMedia } from 'app/data/media-files'
import { newReqId } from 'app/data/request-number'
import { withUnanswered } from 'app/data/unanswered-edits'
import type { Row } from 'app/data/vyx-rowset'
import { valueFields } from 'app/forms/field-list'
import { changesAfter, differences, withoutPasswords } from 'app/forms/sent-values'
import { isPhotoFolder } from 'app/shell/photo-attendance'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { setObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { markEmployee, markSites, type SaveInput } from './mark-places'
import { settleWithOthers } from './settle-with-others'

/** What a form must tell to be saved. */
export interface SavedForm {
  /** The transaction: "create", "edit" or another one. */
  readonly context: string
  readonly isNew: boolean
  readonly fields: FieldDef[]
  readonly record: Record<string, unknown>
  /** Of a new record everything, else what changed. */
  changes(): Row
  /** Of a stored record. */
  valuesBefore?(changed: Record<string, unknown>): Record<string, unknown> | undefined
}

/** What has to happen before a record is sent, by folder and transaction. */
const beforeSave: Record<string, Record<string, (input: SaveInput) => Promise<void>>> = {
  recruitment: { create: markEmployee, edit: markEmployee },
  employees: { create: markEmployee, edit: markEmployee },
  partners: { create: markSites, edit: markSites },
}

/**
 * Runs the form's transaction with what was entered. Resolves with the changed rows, which are in the lists by then, or with
 * none when a new record waits on the phone.
 */
export async function saveRecord(folder: Folder, form: SavedForm): Promise<Row[]> {
  const { device, dialogs } = folder.services
  const entered = withSetBack(form)
  if (!mayWait(folder, form)) return send(folder, form, entered)
  if (device.isOnline()) {
    try {
      return await send(folder, form, entered, readTimeout)
    } catch (failure) {
      // Whose session has ended sends it when he is signed in again.
      if (!isUnanswered(failure as RequestError) && (failure as RequestError).status !== 401) throw failure
    }
  }
  await keepOnPhone(folder, form, entered)
  dialogs.showNotice('Saved on this phone. It is sent by itself.')
  return []
}

/** Puts a record, as far as it is written, among those that wait on the phone. False when it may not wait. */
export async function letRecordWait(folder: Folder, form: SavedForm): Promise<boolean> {
  if (!mayWait(folder, form)) return false
  await keepOnPhone(folder, form, form.changes())
  return true
}

async function keepOnPhone({ label, ref, services }: Folder, form: SavedForm, userInput: Record<string, unknown>) {
  const reqId = unanswered.get(form)?.reqId ?? newReqId()
  await services.vyxPendingtxnsService.keep({ folder: ref, folderLabel: label, reqId, userInput })
  unanswered.delete(form)
}

/** A photo proves who is there now, by the server's clock. */
function mayWait({ ref, services, settings }: Folder, { context }: SavedForm): boolean {
  return (
    context === 'create' &&
    services.device.storage !== undefined &&
    settings?.enableOfflineOperation === true &&
    !isPhotoFolder(ref.doctypeId)
  )
}

/** A line can be dead without a word, and nobody looks at "Saving ..." for minutes. The next try goes on where this one ended. */
const longestSilence = 60_000

/**
 * `patience` is how long a record that may wait on the phone is tried, first its files, then itself. Nobody stands there for five
 * photos on a slow line.
 */
async function send(folder: Folder, form: SavedForm, entered: Record<string, unknown>, patience?: number): Promise<Row[]> {
  const { services, ref } = folder
  const signal = patience === undefined ? undefined : AbortSignal.timeout?.(patience)
  const userInput = await uploadMedia(services, entered, { patience: patience ?? longestSilence, signal })
  const prepare = ref.shared ? undefined : beforeSave[ref.doctypeId]?.[form.context]
  await prepare?.({ services, fields: form.fields, record: form.record, userInput })
  if (form.isNew) return createRecord(folder, form, userInput, patience ?? longestSilence)
  const { id } = form.record
  const isForSeveral = Array.isArray(id)
  const known = isForSeveral ? undefined : form.valuesBefore?.(entered)
  const timeout = form.context === 'edit' && !isForSeveral ? longestSilence : undefined
  const txn = { txnId: form.context, id, timeout }
  if (!known && !isForSeveral) return folder.applyTransaction({ ...txn, userInput })
  const unanswered = lostEdits.get(form)
  const before = (known || unanswered) && { ...known, ...(unanswered && { unanswered }) }
  const apply = (sent: Row) => noteLostEdit(form, userInput, folder.applyTransaction({ ...txn, userInput: sent }))
  return apply({ ...userInput, ...(before && { before }) }).catch(async (failure: RequestError) => {
    const settled = known && failure.status === 409 ? await settleWithOthers(folder, form, { ...userInput, before }) : undefined
    if (!settled) throw failure
    return apply(settled)
  })
}

/** What was sent for stored records and never answered. */
const lostEdits = new WeakMap<SavedForm, Row[]>()

/** Waits for the answer to an edit. One that never comes is told with the next edit: what was `entered` may be stored. */
export async function noteLostEdit<Reply>(form: SavedForm, entered: Row, answer: Promise<Reply>): Promise<Reply> {
  try {
    const reply = await answer
    lostEdits.delete(form)
    return reply
  } catch (failure) {
    if (isUnanswered(failure as RequestError))
      lostEdits.set(form, withUnanswered(lostEdits.get(form), withoutPasswords(form.fields, entered)))
    throw failure
  }
}

/** For a form that opens once more after the app has ended: `goOnEditing` lets it tell what it has sent. */
export const lostEditsOf = (form: SavedForm) => lostEdits.get(form)

export function goOnEditing(form: SavedForm, edits?: Row[]) {
  if (edits) lostEdits.set(form, edits)
}

function withSetBack(form: SavedForm): Row {
  const lost = lostEdits.get(form) ?? []
  // Nobody knows what the other fields of several records held before.
  const canBeSetBack = ({ type }: FieldDef) => type === 'recordset' || !Array.isArray(form.record.id)
  const wasSent = (field: FieldDef) => lost.some((sent) => valueOfField(sent, field) !== undefined)
  return changesAfter(
    form,
    valueFields(form.fields)
      .filter((field) => canBeSetBack(field) && wasSent(field))
      .map(fieldPath),
  )
}

export interface Creation {
  reqId: number
  userInput: Record<string, unknown>
}

/** Records whose creation was sent, and of which nobody knows yet whether they are stored. */
const unanswered = new WeakMap<SavedForm, Creation>()

/**
 * After a lost answer the first record is sent again under its number, which the server stores once. What was entered
 * since follows as an edit.
 */
async function createRecord(folder: Folder, form: SavedForm, userInput: Record<string, unknown>, timeout: number): Promise<Row[]> {
  const creation = unanswered.get(form) ?? { reqId: newReqId(), userInput }
  unanswered.set(form, creation)
  const rows = await folder.applyTransaction({ txnId: form.context, ...creation, timeout }).catch((failure: RequestError) => {
    if (!isUnanswered(failure)) unanswered.delete(form)
    throw failure
  })
  const [stored] = rows
  if (!stored) throw new Error('This record is still being saved. Please try again in a moment.')
  const since = differences(userInput, creation.userInput, isAboveValues) as Record<string, unknown> | undefined
  const changed = since
    ? await noteLostEdit(
        form,
        since,
        folder.applyTransaction({ txnId: 'edit', id: stored.id, userInput: withListsBefore(form, creation, since) }),
      )
    : rows
  unanswered.delete(form)
  return changed
}

/** A colleague may have added lines to the new record since. */
function withListsBefore(form: SavedForm, { userInput }: Creation, since: Row): Row {
  const lists = form.fields.filter((field) => field.type === 'recordset' && valueOfField(since, field) !== undefined)
  if (lists.length === 0) return since
  const lost = lostEdits.get(form)
  const before = { ...(lost && { unanswered: lost }) }
  for (const field of lists) setObjectValueByKey(before, fieldPath(field), valueOfField(userInput, field) ?? null)
  return { ...since, before }
}

/** For a form that opens once more after the app has ended: `goOnCreating` keeps it from storing the record twice. */
export function creationOf(form: SavedForm): Creation | undefined {
  const creation = unanswered.get(form)
  return creation && { ...creation, userInput: withoutPasswords(form.fields, creation.userInput) }
}

export function goOnCreating(form: SavedForm, creation?: Creation) {
  if (creation) unanswered.set(form, creation)
}

const isAboveValues = (path: string) => path === 'attributes' || path === 'attributes.customFields'
