/** A folder of the user's own business, or one that another business shares. */
export interface FolderRef {
  doctypeId: string
  /** The business that shares the folder; absent for the user's own. */
  businessId?: number
  shared: boolean
}

/** Reads "allocation" with 12, and "allocation__12", as the folder that business 12 shares. */
export function folderRef(doctypeId: string, targetBusinessId?: number | string | null): FolderRef {
  const [, plainId, suffix] = /^(.+)__(\d+)$/.exec(doctypeId) ?? [undefined, doctypeId, undefined]
  const businessId = targetBusinessId || suffix
  return businessId ? { doctypeId: plainId!, businessId: Number(businessId), shared: true } : { doctypeId: plainId!, shared: false }
}

/** How requests and pages name a folder. */
export const inFolder = ({ doctypeId, businessId }: Pick<FolderRef, 'doctypeId' | 'businessId'>) => ({
  doctypeId,
  ...(businessId && { targetBusinessId: businessId }),
})

/**
 * Name of the rowset that holds the folder's list: "allocationList", or "allocation__12List" for that of business 12. Where a folder
 * has several, each ends with the type of its records: "addressbookList_team".
 */
export const listName = ({ doctypeId, businessId }: FolderRef, type?: string) =>
  `${doctypeId}${businessId ? `__${businessId}` : ''}List${type ? `_${type}` : ''}`

let ownLists = 0

/** For a page that closes its list when it goes: another one may show the same. Changes of the list `name` reach it. */
export const ownListName = (name: string) => `${name}__own${++ownLists}`
