/** What can be written in the settings of a business, and by whom. */
import { isAdmin } from 'server/accounts/sessions'
import { idIn } from 'server/body'
import { Refusal } from 'server/refusal'
import type { Change } from './change'
import { deleteDefinition, isBuiltIn, orderIn, writeDefinition, writeFolder, writePlace, writeSharing, writeSwitch } from './folder-edits'
import { deleteSequence, deleteSource, writeFilter, writeProfile, writeReport, writeSequence, writeSource } from './resource-edits'
import { settingsPath } from './settings-path'
import { type EntryKey, folderKey } from './tree'

/** One edit of an entry. Its function answers the whole new entry. */
export interface Edit {
  change: Change
  key: EntryKey
  /** The steps below the entry. */
  below: string[]
  stored: any
  posted: unknown
}

interface Place {
  /** A star stands for an id. The third step is the caller's own business. */
  path: string
  write?: (edit: Edit) => unknown
  /** Answers the entry without what was deleted; nothing when it goes altogether. */
  remove?: (edit: Edit) => unknown
  /** Other places are for administrators. */
  everybody?: boolean
  /** Its name is chosen once: creating it again would replace it. */
  named?: boolean
}

const places: Place[] = [
  { path: 'folders.folder.*.*', write: writeFolder, named: true },
  { path: 'folders.folder.*.*.enabled', write: writeSwitch('enabled', 'canDisable') },
  { path: 'folders.folder.*.*.enableOfflineOperation', write: writeSwitch('enableOfflineOperation', 'allowOfflineOperation') },
  { path: 'folders.folder.*.*.customField.*', write: writeDefinition('field'), remove: deleteDefinition('field'), named: true },
  { path: 'folders.folder.*.*.txn.*', write: writeDefinition('txn'), remove: deleteDefinition('txn'), named: true },
  { path: 'folders.folder.*.*.customField.*.displayOrder', write: writePlace },
  { path: 'folders.folder.*.*.txn.*.displayOrder', write: writePlace },
  { path: 'folders.folder.*.*.txn', write: writeSharing },
  { path: 'resources.datasource.*.*', write: writeSource, remove: deleteSource, named: true },
  { path: 'resources.sequence.*.*', write: writeSequence, remove: deleteSequence, named: true },
  { path: 'resources.filter.*.*', write: writeFilter, remove: () => undefined, everybody: true },
  { path: 'resources.report.*.*', write: writeReport, remove: () => undefined },
  { path: 'resources.profile.*.profile', write: writeProfile },
]

/** Whether a new entry comes again under its number, because the answer was lost. What exists by its name is then the caller's own. */
export async function hasArrived({ db, session }: Change, reqId: unknown): Promise<boolean> {
  const number = idIn(reqId)
  if (number === undefined) return false
  const noted = await db.rows(
    `insert into applications.offline_requests (user_id, doctype_id, req_id) values ($1, 'settings', $2)
     on conflict do nothing returning req_id`,
    [session.userId, String(number)],
  )
  return noted.length === 0
}

/** Writes all edits. `creating` refuses to replace what exists. */
export function applyEdits(change: Change, edits: Record<string, unknown>, creating: boolean) {
  const paths = Object.keys(edits)
  for (const path of paths) {
    const steps = settingsPath(path)
    const place = placeOf(steps)
    if (writeTaken(change, steps, edits[path])) continue
    const edit = editAt(change, place, steps, edits[path])
    if (!place?.write) throw notWritable(path)
    // A list that is put in order writes what exists, in whatever context its screen was left.
    if (creating && paths.length === 1 && place.named && exists(edit)) throw new Refusal(422, `"${steps.at(-1)}" already exists.`)
    change.write(edit.key, place.write(edit))
  }
}

export function applyDelete(change: Change, path: string) {
  const steps = settingsPath(path)
  const place = placeOf(steps)
  const edit = editAt(change, place, steps, undefined)
  if (!place?.remove) throw notWritable(path)
  if (exists(edit)) change.write(edit.key, place.remove(edit))
}

/** Places of the folders in the administrator's list. */
export function applyDisplayOrder(change: Change, order: Record<string, unknown>) {
  refuseStranger(change)
  for (const [id, displayOrder] of Object.entries(order)) {
    const key = folderKey(change.businessId, id)
    const row = change.read<object>(key)
    if (!row) throw new Refusal(422, `There is no folder "${id}".`)
    change.write(key, { ...row, displayOrder: orderIn(displayOrder) })
  }
}

function placeOf(steps: string[]): Place | undefined {
  return places.find(({ path }) => {
    const pattern = path.split('.')
    return pattern.length === steps.length && pattern.every((step, at) => step === '*' || step === steps[at])
  })
}

function editAt(change: Change, place: Place | undefined, [application, type, business, id, ...below]: string[], posted: unknown): Edit {
  if (!place?.everybody) refuseStranger(change)
  if (Number(business) !== change.businessId) throw new Refusal(403, 'Settings of another business cannot be changed.')
  const key = { application, type, businessId: change.businessId, id }
  return { change, key, below, stored: change.read(key), posted }
}

function exists({ change, key, stored, below: [member, id] }: Edit): boolean {
  if (id === undefined) return stored !== undefined
  return Object.hasOwn(stored?.[member] ?? {}, id) || (member === 'txn' && isBuiltIn(change, key.id, id))
}

/** A folder of another business can be hidden and moved; everything else is its owner's. */
function writeTaken(change: Change, [application, type, business, id, member, ...further]: string[], value: unknown): boolean {
  const owner = Number(business)
  const isSwitch = ['enabled', 'displayOrder'].includes(member) && further.length === 0
  if (application !== 'folders' || type !== 'folder' || owner === change.businessId || !isSwitch) return false
  refuseStranger(change)
  const taken = change.read<{ enabled?: boolean; displayOrder?: number }>(folderKey(owner, id))
  if (!taken) return false
  const { enabled, displayOrder } = taken
  change.writeTaken(owner, id, { enabled, displayOrder, [member]: member === 'enabled' ? value === true : orderIn(value) })
  return true
}

function refuseStranger({ session }: Change) {
  if (!isAdmin(session)) throw new Refusal(403, 'Only administrators can change these settings.')
}

const notWritable = (path: string) => new Refusal(422, `"${path.slice(0, 100)}" cannot be changed here.`)
