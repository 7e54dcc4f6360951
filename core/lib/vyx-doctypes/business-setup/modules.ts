/** The modules that a business chooses. */
import { readSettings } from 'core/brxl/components/settings'
import { folderFinder, type Modules, shouldEnableFolder } from 'core/brxl/templates/folders/folder-lists'
import { type FolderNode, foldersTree } from 'core/brxl/templates/folders/folders-tree'
import type { DoctypeArgs, FolderRow } from '../types'

const offeredModules = ['erp', 'fieldAutomation'] as const

/** A module that is not named stays as it is; in a new business, as the product ships it. */
export type ModuleChoice = Partial<Record<(typeof offeredModules)[number], boolean>>

/** The switches of all modules once the chosen ones have moved. */
export function modulesWith(choice: ModuleChoice = {}, present: Modules = shippedModules()): Modules {
  return { ...present, ...Object.fromEntries(offeredModules.map((id) => [id, choice[id] ?? present[id]])) }
}

/**
 * The settings to change when modules are switched on or off, by their paths. A folder changes only with the last module that
 * leads to it: a new module does not open empty, and a folder that was switched off in another one stays off.
 */
export function moduleEdits(args: DoctypeArgs) {
  return (choice: ModuleChoice): Record<string, boolean> => {
    const containers = readSettings<FolderNode>(args, 'folders', 'folderContainer')
    const before = switchesOf(Object.values(containers))
    const after = modulesWith(choice, before)
    const find = folderFinder(args, true)
    const path = (type: string, id: string) => `folders.${type}.${args.businessId}.${id}.enabled`

    const switched = offeredModules.filter((id) => choice[id] !== undefined && Object.hasOwn(containers, id))
    const moved = Object.keys(readSettings<FolderRow>(args, 'folders', 'folder')).filter(
      (id) => shouldEnableFolder(find, id, before) !== shouldEnableFolder(find, id, after),
    )
    return Object.fromEntries([
      ...switched.map((id) => [path('folderContainer', id), after[id] === true]),
      ...moved.map((id) => [path('folder', id), shouldEnableFolder(find, id, after)]),
    ])
  }
}

/**
 * The modules that follow when a folder is switched, by their paths: one goes on when no other leads to the folder, and off
 * when nothing is left that only it leads to. The last one stays on.
 */
export function folderSwitchEdits(args: DoctypeArgs) {
  return (folderId: string, enabled: boolean): Record<string, boolean> => {
    const modules = switchesOf(Object.values(readSettings<FolderNode>(args, 'folders', 'folderContainer')))
    const find = folderFinder(args, true)
    const leadsTo = (id: string, to = folderId) => shouldEnableFolder(find, to, { [id]: true })
    const path = (id: string) => `folders.folderContainer.${args.businessId}.${id}.enabled`
    if (!find(folderId)) return {}

    const leading = Object.keys(modules).filter((id) => leadsTo(id))
    const on = Object.keys(modules).filter((id) => modules[id] === true)
    if (enabled) return leading.some((id) => on.includes(id)) || !leading[0] ? {} : { [path(leading[0])]: true }

    const folders = Object.entries(readSettings<FolderRow>(args, 'folders', 'folder'))
    const left = folders.filter(([id, row]) => row.enabled && id !== folderId && find(id)).map(([id]) => id)
    const isEmpty = (module: string) =>
      !left.some((id) => leadsTo(module, id) && !on.some((other) => other !== module && leadsTo(other, id)))
    const empty = leading.find((id) => on.includes(id) && isEmpty(id))
    return empty && on.length > 1 ? { [path(empty)]: false } : {}
  }
}

const shippedModules = () => switchesOf(foldersTree)

/** Only modules have a place of their own in the order. */
function switchesOf(containers: FolderNode[]): Modules {
  return Object.fromEntries(containers.filter(({ displayOrder }) => displayOrder !== undefined).map(({ id, enabled }) => [id, enabled]))
}
