import { askFolder } from 'core/brxl/components/ask-folder'
import { folderFinder, shouldEnableFolder } from 'core/brxl/templates/folders/folder-lists'
import { type FolderNode, foldersTree } from 'core/brxl/templates/folders/folders-tree'
import { getDataSources, getSequences } from 'core/brxl/templates/folders/resources'
import { otherFolders, starterFolders } from 'core/brxl/templates/folders/starter-folders'
import { byId, type ReportConfigValues, type SeedRecord } from 'core/brxl/templates/folders/starter-folders/starter-folder'
import type { SystemGroup } from 'core/brxl/templates/groups/groups-doctype'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { BusinessSettings, DoctypeArgs, FolderRow, VyxDoctypes } from '../types'
import { folderReferences } from './folder-references'
import { type ModuleChoice, modulesWith } from './modules'
import { yearSources } from './year-sources'

export interface NewBusiness {
  /** Ready to be used as the settings of the business. */
  settings: BusinessSettings
  groups: SystemGroup[]
  /** First records by folder. The server adds ids, dates, creator and folder. */
  records: Record<string, SeedRecord[]>
  /** Chart settings by folder. */
  charts: Record<string, ReportConfigValues[]>
}

/** Groups that menus and permissions name, and that a business may still delete. */
const ordinaryGroups = { guards: 'Guards', 'sales-manager': 'Sales Manager' }

/** All that a new business receives. Lists of years reach up to `untilYear`. */
export function newBusiness(doctypes: VyxDoctypes, args: DoctypeArgs) {
  return ({ name, modules, untilYear }: { name: string; modules?: ModuleChoice; untilYear: number }): NewBusiness => {
    const starters = starterFolders()
    const chosen = modulesWith(modules)
    const find = folderFinder(args, true)
    const folder = byId([...starters, ...otherFolders()].map(({ config }) => inTree(config)))
    const resources = {
      filter: valuesById(starters.flatMap(({ filters }) => filters)),
      report: valuesById(starters.flatMap(({ listReportsConfig }) => listReportsConfig)),
      datasource: byId(getDataSources(args)({ doctypeId: 'folders' })),
      sequence: byId(getSequences(args)({ doctypeId: 'folders' })),
      profile: { profile: { name } },
    }
    const folders = {
      folder,
      folderContainer: byId(
        nodes('folderContainer').map((node) => ({ ...node, enabled: node.id in chosen ? chosen[node.id] === true : node.enabled })),
      ),
      folderLink: byId(nodes('folderLink')),
    }
    const settings = { folders: ofBusiness(folders), resources: ofBusiness(resources) }
    const ownArgs = { ...args, bsettings: settings }
    Object.assign(resources.datasource, byId(yearSources(ownArgs)(untilYear)))
    for (const [id, references] of Object.entries(folderReferences(doctypes, ownArgs))) Object.assign(folder[id], references)

    return {
      settings,
      groups: groupsOf(doctypes, args),
      records: keepFilled(starters.map(({ doctypeId, records }) => [doctypeId, records])),
      charts: keepFilled(starters.map(({ doctypeId, reports }) => [doctypeId, reports])),
    }

    /** Whether one of the chosen modules leads to the folder, unless it begins switched off, and the icon where the row has none. */
    function inTree(row: FolderRow): FolderRow {
      const iconPath = row.iconPath ?? find(row.id ?? '')?.iconPath
      return {
        ...row,
        enabled: row.enabled === true && shouldEnableFolder(find, row.id ?? '', chosen),
        ...(iconPath !== undefined && { iconPath }),
      }
    }

    function ofBusiness(types: Record<string, unknown>): Record<string, Record<string, unknown>> {
      return Object.fromEntries(Object.entries(types).map(([type, entries]) => [type, { [String(args.businessId)]: entries }]))
    }
  }
}

function groupsOf(doctypes: VyxDoctypes, args: DoctypeArgs): SystemGroup[] {
  const builtIn = askFolder<SystemGroup[]>(doctypes, args, 'groups', 'systemGroups') ?? []
  const ordinary = Object.entries(ordinaryGroups).map(([id, name]) => ({ ...builtIn[0], id, name, system_group: false }))
  return [...builtIn, ...ordinary]
}

/** Copies, since the settings belong to the business. */
const nodes = (type: FolderNode['type']) => vyxUtility.clone(foldersTree.filter((node) => node.type === type))

function valuesById(seeds: { id: string; value: unknown }[]): Record<string, unknown> {
  return Object.fromEntries(seeds.map(({ id, value }) => [id, value]))
}

function keepFilled<Entry>(lists: [string, Entry[]][]): Record<string, Entry[]> {
  return Object.fromEntries(lists.filter(([, entries]) => entries.length > 0))
}
