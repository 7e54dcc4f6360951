import type { BusinessDoctypes } from 'app/data/business-doctypes'
import type { Services } from 'app/services'
import type { ClientConfig, UserEnv } from 'core/lib/vyx-doctypes'
import type { ViewState } from './view-states'

/** A tile: a container, a folder, or a link to a folder with a fixed filter. */
export interface FolderEntry {
  /** For the container of another business, that business's number. */
  id: string | number
  label?: string
  type?: 'folderContainer' | 'folder' | 'folderLink'
  enabled?: boolean
  /** Icon file name; shared entries hold the whole path. */
  iconPath?: string
  /** The business that shares it. */
  targetBusinessId?: number
  source?: { doctypeId?: string; filters?: string | Record<string, unknown> }
}

/** Finds folders and what lies in them, in the user's business and in those that share with it. */
export interface FolderEntries {
  getFolderById(folderId: string | number, targetBusinessId?: number): FolderEntry | undefined
  getFolderIconPath(folderId: string | number, targetBusinessId?: number): string
  getSharedFoldersContainers(businessId?: number): FolderEntry[]
  getSharedFolders(businessIds: number | number[]): FolderEntry[]
  /** The neighbours of a folder, for its "More" list. */
  getAvailablePageLinks(folderId: string | number): FolderEntry[]
  /** The tiles of the home screen before anything is opened. */
  getRootEntries(): FolderEntry[]
  /** The tiles of a container. */
  getEntriesIn(containerId: string | number, targetBusinessId?: number): FolderEntry[]
  /** Address of the page that lists a doctype. */
  getListPage(doctypeId: string, targetBusinessId?: number): string | undefined
}

const iconFolder = 'img/new-icons/'
const customFolders: FolderEntry = { id: 'customFoldersContainer', label: 'Custom Folders', type: 'folderContainer', enabled: true }

/** The services are asked late: the shell that carries these members is one of them. */
export function createFolderEntries(services: Services): FolderEntries {
  return {
    getFolderById,
    getFolderIconPath,
    getSharedFoldersContainers,
    getSharedFolders,
    getAvailablePageLinks,
    getRootEntries,
    getEntriesIn,
    getListPage,
  }

  function getFolderById(folderId: string | number, targetBusinessId?: number): FolderEntry | undefined {
    if (folderId === customFolders.id) return customFolders
    if (targetBusinessId && typeof folderId === 'number') return getSharedFoldersContainers(targetBusinessId)[0]
    return ask<FolderEntry>('getFolderConf', { folderId }, targetBusinessId) ?? undefined
  }

  function getFolderIconPath(folderId: string | number, targetBusinessId?: number): string {
    const iconPath = getFolderById(folderId, targetBusinessId)?.iconPath || `${folderId}.png`
    return iconPath.startsWith(iconFolder) ? iconPath : iconFolder + iconPath
  }

  function getSharedFoldersContainers(businessId?: number): FolderEntry[] {
    return sharingBusinesses()
      .filter((id) => businessId === undefined || id === businessId)
      .map((id) => ({
        id,
        label: services.vyxShell.getProfileData(id)?.name,
        type: 'folderContainer',
        enabled: true,
        iconPath: `${iconFolder}default.png`,
        targetBusinessId: id,
      }))
  }

  function getSharedFolders(businessIds: number | number[]): FolderEntry[] {
    return [businessIds].flat().flatMap((targetBusinessId) =>
      Object.keys(foldersByBusiness()[targetBusinessId] ?? {}).flatMap((id) => {
        const folder = getFolderById(id, targetBusinessId)
        return folder ? [{ ...folder, id, iconPath: getFolderIconPath(id, targetBusinessId), targetBusinessId }] : []
      }),
    )
  }

  function getAvailablePageLinks(folderId: string | number): FolderEntry[] {
    const container = services.navigator.viewStates.findLast((state) => entryOf(state)?.type === 'folderContainer')
    if (container?.folderId === undefined) return []
    return neighboursIn(container.folderId, entryOf(container)?.targetBusinessId).filter(({ id }) => id !== folderId)
  }

  function getRootEntries(): FolderEntry[] {
    const isBuyer = userEnv().role?.includes('buyer')
    return [...rootFolders(), ...(isBuyer ? getSharedFoldersContainers() : [])]
  }

  function getEntriesIn(containerId: string | number, targetBusinessId?: number): FolderEntry[] {
    const isRoot = !targetBusinessId && rootFolders().some(({ id }) => id === containerId)
    return [
      ...neighboursIn(containerId, targetBusinessId),
      ...(isRoot && getCustomFolders().length > 0 ? [customFolders] : []),
      ...(containerId === 'partnersContainer' ? getSharedFoldersContainers() : []),
    ]
  }

  function getListPage(doctypeId: string, targetBusinessId?: number): string | undefined {
    const config = doctypesOf(targetBusinessId).ask<ClientConfig>(doctypeId, 'clientConfig')
    return config?.partials?.list && `partials/${config.partials.list}`
  }

  /** What belongs into a container itself, without the containers that its tiles add. */
  function neighboursIn(containerId: string | number, targetBusinessId?: number): FolderEntry[] {
    if (containerId === customFolders.id) return getCustomFolders()
    if (targetBusinessId) return getSharedFolders(targetBusinessId)
    return ask<FolderEntry[]>('availableSubFolders', { folderId: containerId }) ?? []
  }

  /** Folders that the business made itself. */
  function getCustomFolders(): FolderEntry[] {
    const isOfSystem = (folderId: string | number) =>
      ['blank', 'addressbook'].includes(String(folderId)) || ask('getFolderConf', { folderId, isSignup: true })
    return (ask<FolderEntry[]>('availableFoldersOfAllTypes') ?? []).filter(({ id }) => !isOfSystem(id))
  }

  function rootFolders(): FolderEntry[] {
    return ask<FolderEntry[]>('availableRootFolders') ?? []
  }

  function ask<Answer>(query: string, inputs?: Record<string, unknown>, targetBusinessId?: number): Answer | null {
    return doctypesOf(targetBusinessId).ask<Answer>('folders', query, inputs)
  }

  function entryOf({ folderId, pageOptions }: ViewState): FolderEntry | undefined {
    return folderId === undefined ? undefined : getFolderById(folderId, pageOptions.targetBusinessId)
  }

  function userEnv(): UserEnv {
    return services.vyxShell.getEnv()
  }

  function doctypesOf(targetBusinessId?: number): BusinessDoctypes {
    return services.vyxDoctypeService.forBusiness(targetBusinessId || userEnv().businessId)
  }

  /** The user's own folders under his business, and those that others share under theirs. */
  function foldersByBusiness(): Record<string, unknown> {
    return services.vyxShell.getBsettings().folders?.folder ?? {}
  }

  function sharingBusinesses(): number[] {
    const own = userEnv().businessId
    return Object.keys(foldersByBusiness())
      .filter((key) => /^\d+$/.test(key) && Number(key) !== own)
      .map(Number)
      .sort((one, other) => one - other)
  }
}
