/**
 * The folders of a business as lists: what exists, what a user may open, and how the containers lead to it. All of them follow
 * the order of keys in the settings.
 */
import type { DoctypeArgs, FolderRow } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { keptPerSettings, readSettings } from '../../components/settings'
import { type FolderNode, foldersTree } from './folders-tree'

/** A folder, a container or a link. */
export type FolderEntry = (FolderRow | FolderNode) & { subFolders?: string[] }

/** Switches by the ids of modules. */
export type Modules = Record<string, unknown>

interface FolderIndex {
  entries: FolderEntry[]
  /** The first entry of each id, enabled or not. */
  byId: Map<string, FolderEntry>
  available: FolderEntry[]
  availableById: Map<string, FolderEntry>
}

const buyerRoots = ['employees', 'partners', 'reports', 'photoevidence']
const guardRoots = ['AV', 'photoevidence']

const neverOpened = ['blank', 'folders', 'resources']
const withoutSettings = ['blank', 'folders', 'notifications', 'pendingtxns']

const keptIndex = keptPerSettings<FolderIndex>()
const keptRoots = keptPerSettings<FolderEntry[]>()

export function enumFolders(args: DoctypeArgs): FolderRow[] {
  return Object.values(readSettings<FolderRow>(args, 'folders', 'folder'))
}

export function availableFolders(args: DoctypeArgs): FolderRow[] {
  const ofUser = vyxUtility.getObjectValueByKey<Record<string, FolderRow | null>>(args.usettings, 'folders.folder') ?? {}
  const isHidden = (id = '') => Object.hasOwn(ofUser, id) && ['false', false].includes(ofUser[id]?.enabled as boolean | string)
  return enumFolders(args).filter(({ id, enabled }) => enabled && !isHidden(id) && !neverOpened.includes(id ?? ''))
}

export function availableFoldersForCopy(args: DoctypeArgs): FolderRow[] {
  return availableFolders(args).filter(({ copyFrom, folderType }) => copyFrom && folderType !== 'remote')
}

export function availableFoldersForShare(args: DoctypeArgs): FolderRow[] {
  return availableFolders(args).filter(({ canShare, folderType }) => canShare && folderType !== 'remote')
}

export function availableFoldersForSettings(args: DoctypeArgs): FolderRow[] {
  return enumFolders(args).filter(({ id, templateId }) => templateId !== 'resources' && !withoutSettings.includes(id ?? ''))
}

/** Folders, containers, links and whatever else is kept under "folders", or one `type` of them. */
export function enumFoldersOfAllTypes(args: DoctypeArgs, type?: string): FolderEntry[] {
  return [...indexOf(args, type).entries]
}

export function availableFoldersOfAllTypes(args: DoctypeArgs, type?: string): FolderEntry[] {
  return [...indexOf(args, type).available]
}

/** Where the user's navigation starts: office staff in the modules, buyers and guards in folders of their own. */
export function availableRootFolders(args: DoctypeArgs, type?: string): FolderEntry[] {
  const isOne = (role: string) => args.env?.role?.includes(role) ?? false
  if (isOne('supplier') || !(isOne('buyer') || isOne('guard'))) return [...keptRoots(args, 'roots', () => enabledModules(args))]
  const { availableById } = indexOf(args, type)
  const ids = isOne('buyer') ? buyerRoots : guardRoots
  return pick(availableById, [...ids].sort())
}

export function availableSubFolders(args: DoctypeArgs, folderId: string, type?: string): FolderEntry[] {
  const { availableById } = indexOf(args, type)
  return pick(availableById, availableById.get(folderId)?.subFolders ?? [])
}

/** The modules that are on. */
export function modulesConfig(args: DoctypeArgs, type?: string): Record<string, true> {
  const enabled = availableRootFolders(args, type).filter(({ enabled }) => enabled === true)
  return Object.fromEntries(enabled.map(({ id }) => [id, true]))
}

/** Looks a folder up among those of the business or, while the business is being set up, in the tree that the product ships. */
export function folderFinder(args: DoctypeArgs, isSignup?: unknown, type?: string): (folderId: string) => FolderEntry | undefined {
  if (isSignup === true) return (folderId) => treeIndex().get(folderId)
  return (folderId) => indexOf(args, type).byId.get(folderId)
}

/** Whether one of the chosen modules leads to the folder. Folders outside the tree belong to no module and are always on. */
export function shouldEnableFolder(find: (folderId: string) => FolderEntry | undefined, folderId: string, modules: Modules = {}): boolean {
  if (!find(folderId)) return true
  const chosen = Object.keys(modules).filter((id) => modules[id] === true)
  return chosen.some((id) => leadsTo(find, id, folderId, new Set()))
}

function leadsTo(find: (folderId: string) => FolderEntry | undefined, from: string, folderId: string, visited: Set<string>): boolean {
  if (from === folderId) return true
  if (visited.has(from)) return false
  visited.add(from)
  return find(from)?.subFolders?.some((child) => leadsTo(find, child, folderId, visited)) ?? false
}

/** Containers that no other container holds. Those without an order come last. */
function enabledModules(args: DoctypeArgs): FolderEntry[] {
  const containers = readSettings<FolderNode>(args, 'folders', 'folderContainer')
  const held = new Set(Object.values(containers).flatMap(({ subFolders }) => subFolders ?? []))
  const order = ({ displayOrder }: FolderNode) => displayOrder ?? Number.MAX_VALUE
  return Object.entries(containers)
    .filter(([id, { enabled }]) => enabled === true && !held.has(id))
    .map(([, container]) => container)
    .sort((a, b) => order(a) - order(b))
}

function indexOf(args: DoctypeArgs, type?: string): FolderIndex {
  return keptIndex(args, type ?? '', () => {
    const types = Object.keys(args.bsettings?.folders ?? {}).filter((each) => !type || each === type)
    const entries = types.flatMap((each) => Object.values(readSettings<FolderEntry>(args, 'folders', each)))
    const available = entries.filter(({ enabled }) => enabled === true)
    return { entries, byId: byFirstId(entries), available, availableById: byFirstId(available) }
  })
}

function byFirstId(entries: FolderEntry[]): Map<string, FolderEntry> {
  return new Map(entries.toReversed().map((entry) => [entry.id ?? '', entry]))
}

function pick(entries: Map<string, FolderEntry>, ids: string[]): FolderEntry[] {
  return ids.map((id) => entries.get(id)).filter((entry) => entry !== undefined)
}

let treeById: Map<string, FolderEntry> | undefined

function treeIndex(): Map<string, FolderEntry> {
  treeById ??= byFirstId(foldersTree)
  return treeById
}
