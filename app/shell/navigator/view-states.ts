import type { PageOptions } from './page-stack'

/** One recorded step of the way: a container, a folder, or a page opened by path. */
export interface ViewState {
  /** A number for the container of another business. */
  folderId?: string | number
  /** File name such as "settings.html". */
  path?: string
  /** What the step is opened with again. */
  pageOptions: PageOptions & { label?: string; targetBusinessId?: number }
  /** What the page has noted since, such as the filter of a list. */
  kept?: PageOptions
}

type FolderType = (state: ViewState) => string | undefined

/** Containers first, then the topmost folder above them and the pages opened from it. */
export function breadcrumbsOf(stack: ViewState[], typeOf: FolderType): ViewState[] {
  const types = stack.map(typeOf)
  const container = types.lastIndexOf('folderContainer')
  const folder = Math.max(types.lastIndexOf('folder'), types.lastIndexOf('folderLink'))
  return [...stack.slice(0, container + 1), ...stack.slice(Math.max(folder, container + 1))]
}

export const labelOf = ({ pageOptions, kept, folderId, path }: ViewState) =>
  kept?.heading ?? pageOptions.label ?? folderId ?? path?.replace('.html', '')

/** The same folder of two businesses counts as two. */
export function isSamePlace(one: ViewState, other: ViewState): boolean {
  return (
    one.folderId === other.folderId && one.path === other.path && one.pageOptions.targetBusinessId === other.pageOptions.targetBusinessId
  )
}

/** The steps of an earlier visit. A damaged text reads as none. */
export function readViewStates(text: string | undefined): ViewState[] {
  try {
    const stored: unknown = JSON.parse(text || '[]')
    return Array.isArray(stored) ? stored.filter(isViewState).map((state) => ({ ...state, pageOptions: state.pageOptions ?? {} })) : []
  } catch {
    return []
  }
}

function isViewState(stored: ViewState | null): boolean {
  return typeof stored === 'object' && stored !== null && (stored.folderId ?? stored.path) !== undefined
}
