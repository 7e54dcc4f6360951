/** Edits of a folder: its row, its switches, its fields and transactions, and what partners get of it. */
import {
  askFolder,
  definitionProblem,
  deliveredDefinition,
  type FieldDef,
  type FolderRow,
  folderIdProblem,
  folderSwitchEdits,
  isDeliveredFolder,
  keepUnlistedKeys,
  rulesIn,
  rulesWith,
  type SettingType,
  serverFunctions,
  type TxnDef,
} from 'core/lib/vyx-doctypes'
import { recordIn } from 'server/body'
import { Refusal, unreadable } from 'server/refusal'
import type { Change } from './change'
import { followConstraints } from './constraints'
import type { Edit } from './edits'
import { applySwitches } from './modules'
import { announceSharing, announceSwitch } from './offers'
import { foldersOf, withValueAt } from './tree'
import { refuseLongRule, refuseTemplate } from './trial'

const settingKeys = { field: 'customField', txn: 'txn' } as const

/** What a new folder takes over from the row that was copied. The server finds the references by itself. */
const copiedKeys = [
  'templateId',
  'folderType',
  'enabled',
  'copyFrom',
  'allowOfflineOperation',
  'enableOfflineOperation',
  'disableTxnDateSelection',
  'appPath',
  'iconPath',
  'customField',
  'txn',
] as const

/** Only these are edited as the folder's properties, however old the posted row is. */
const properties = ['label', 'constraints', 'printPreviewTemplate', 'rowTemplate'] as const

export function writeFolder(edit: Edit): FolderRow {
  const posted = recordIn(edit.posted) as FolderRow
  const stored = edit.stored as FolderRow | undefined
  const texts = Object.fromEntries(properties.map((key) => [key, textOrNothing(posted[key])]).filter(([, text]) => text !== undefined))
  if (!texts.label?.trim()) throw new Refusal(422, 'The display name is missing.')
  refuseLongRule(texts.constraints)
  refuseTemplate('The print preview template', 'print', texts.printPreviewTemplate)
  refuseTemplate('The row template', 'row', texts.rowTemplate)
  if (!stored) return { ...newFolder(edit, posted), ...texts }
  if ((texts.constraints ?? '') !== (stored.constraints ?? '')) followConstraints(edit.change, edit.key.id, texts.constraints)
  const kept = Object.entries(stored).filter(([key]) => !(properties as readonly string[]).includes(key))
  return { ...Object.fromEntries(kept), ...texts }
}

function newFolder({ change, key }: Edit, posted: FolderRow): FolderRow {
  const { system, before } = change
  const problem = folderIdProblem(system.doctypes, before)(key.id)
  if (problem) throw new Refusal(422, problem)
  const folders = Object.values(foldersOf(before.bsettings!, change.businessId))
  // A catalogue of products has no folder yet from which it could be copied.
  const kinds = ['products', ...folders.filter(({ id, copyFrom }) => copyFrom || id === 'blank').map(({ templateId }) => templateId)]
  if (!kinds.includes(posted.templateId)) throw new Refusal(422, 'No folder of this kind can be made.')
  for (const txn of Object.values(posted.txn ?? {})) refuseUnknownFunctions(txn)
  const copied = copiedKeys.filter((name) => posted[name] !== undefined).map((name) => [name, posted[name]])
  return { ...Object.fromEntries(copied), id: key.id, canDisable: true, canShare: true }
}

const handlers = ['txnServerHandler', 'txnWorkerHandler', 'txnPostHandler'] as const

function refuseUnknownFunctions(txn: TxnDef) {
  const unknown = handlers.map((handler) => txn?.[handler]).find((name) => name && !(serverFunctions as readonly string[]).includes(name))
  if (unknown) throw new Refusal(422, `The server has no function "${unknown}".`)
}

/** A switch of the folder's settings page, where the folder has it. */
export const writeSwitch =
  (key: 'enabled' | 'enableOfflineOperation', allowedBy: 'canDisable' | 'allowOfflineOperation') =>
  ({ change, key: { id }, stored, posted }: Edit): FolderRow => {
    if (!stored) throw new Refusal(422, 'This folder does not exist.')
    if (!stored[allowedBy]) throw new Refusal(422, `This cannot be switched for the folder "${stored.label}".`)
    const switched = { ...stored, [key]: posted === true }
    if (key === 'enabled') {
      applySwitches(change, folderSwitchEdits(change.before)(id, posted === true))
      change.afterwards(() => announceSwitch(change, stored, switched))
    }
    return switched
  }

/** Only the place in the list: whoever moves an entry has read its rules a while ago. A built-in transaction gets an entry for it. */
export function writePlace({ change, key, stored, below: [member, id], posted }: Edit): FolderRow {
  const known = stored?.[member]?.[id]
  if (!known && !(member === 'txn' && isBuiltIn(change, key.id, id))) throw new Refusal(422, `"${id}" does not exist any more.`)
  return withValueAt(stored, [member, id], { ...(known ?? { id }), displayOrder: orderIn(posted) })
}

/** A place in a list. */
export function orderIn(value: unknown): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) throw new Refusal(400, 'A place in an order is a number.')
  return value
}

/** Whether every folder of this kind has the transaction. */
export function isBuiltIn({ system, before }: Change, folderId: string, txnId: string): boolean {
  const kind = system.doctypes.getDocTemplateId(before)(folderId)
  return (askFolder<TxnDef[]>(system.doctypes, before, kind, 'txns') ?? []).some(({ id }) => id === txnId)
}

export const writeDefinition =
  (type: SettingType) =>
  ({ change, key, below, stored, posted }: Edit): FolderRow => {
    if (!stored) throw new Refusal(422, 'This folder does not exist.')
    const id = below[1]
    const known = stored[settingKeys[type]]?.[id]
    const definition = { ...definitionIn(posted), id }
    const problem = definitionProblem(change.system.doctypes, change.before)(key.id, type, definition)
    if (problem) throw new Refusal(422, problem)
    if (type === 'field') refuseTemplate('The cell template', 'field', (definition as FieldDef).cellTemplate)
    const kept = keepUnlistedKeys<FieldDef | TxnDef>(type, known, definition as FieldDef | TxnDef)
    return withValueAt(stored, below, type === 'txn' ? withStoredFunctions(kept as TxnDef, known) : kept)
  }

/** Columns, where there are any, are a list of fields. */
function definitionIn(posted: unknown): Record<string, unknown> {
  const definition = recordIn(posted)
  const columns = definition.recordDef ?? []
  if (!Array.isArray(columns)) throw unreadable()
  for (const each of [definition, ...columns.map(recordIn)]) Object.values(rulesIn(each)).forEach(refuseLongRule)
  return definition
}

/** Which function runs is decided by who wrote the transaction for the system. */
function withStoredFunctions(txn: TxnDef, stored?: TxnDef): TxnDef {
  return { ...txn, ...Object.fromEntries(handlers.map((handler) => [handler, stored?.[handler] ?? null])) }
}

/**
 * What came with the folder is as it came, in its place: without its entry the rule of the kind would open the folder. What a
 * business added is gone, unless somebody needs it.
 */
export const deleteDefinition =
  (type: SettingType) =>
  ({ change, key, stored, below }: Edit): FolderRow => {
    const [member, id] = below
    const { label = id, displayOrder }: FieldDef | TxnDef = stored[member]?.[id] ?? {}
    const place = { ...(displayOrder !== undefined && { displayOrder }) }
    const original = deliveredDefinition(key.id, type, id)
    if (original) return withValueAt(stored, below, { ...original, ...place })
    if (type === 'txn' && isBuiltIn(change, key.id, id)) {
      if (!isDeliveredFolder(key.id)) {
        throw new Refusal(422, `"${label}" belongs to every folder. Change who may run it instead.`)
      }
      return withValueAt(stored, below, displayOrder === undefined ? undefined : { id, displayOrder })
    }
    const [user] = type === 'field' ? rulesWith(change.system.doctypes, change.before)(key.id, id) : []
    if (user) throw new Refusal(422, `"${label}" is needed by "${user.name}" in ${user.folder}.`)
    return withValueAt(stored, below, undefined)
  }

/** The sharing page sends all transactions back. Only who gets them is taken from it. */
export function writeSharing({ change, key, stored, posted }: Edit): FolderRow {
  if (!stored) throw new Refusal(422, 'This folder does not exist.')
  if (!stored.canShare) throw new Refusal(422, `The folder "${stored.label}" cannot be shared.`)
  const { doctypes } = change.system
  const shareable = askFolder<TxnDef[]>(doctypes, change.before, key.id, 'shareableTxns') ?? []
  const txn = { ...stored.txn }
  for (const [id, value] of Object.entries(recordIn(posted))) {
    if (!txn[id] && !shareable.some((each) => each.id === id)) continue
    const { sharedGroups, sharedPermissions } = recordIn(value)
    txn[id] = { ...(txn[id] ?? { id }), sharedGroups: groupsIn(sharedGroups), sharedPermissions: textOrNothing(sharedPermissions) || null }
    const problem = definitionProblem(doctypes, change.before)(key.id, 'txn', { ...txn[id], label: txn[id].label || id })
    if (problem) throw new Refusal(422, problem)
  }
  const shared = { ...stored, txn }
  change.afterwards(() => announceSharing(change, stored, shared))
  return shared
}

function groupsIn(value: unknown): string[] | null {
  if (value === null || value === undefined) return null
  if (!Array.isArray(value) || value.some((group) => typeof group !== 'string')) throw new Refusal(400, 'Groups are a list of their ids.')
  return value
}

function textOrNothing(value: unknown): string | undefined {
  if (value === undefined || value === null) return undefined
  if (typeof value !== 'string') throw new Refusal(400, 'This setting must be a text.')
  return value
}
