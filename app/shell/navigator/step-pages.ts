import type { Services } from 'app/services'
import { fullPagePath, hasPage } from '../pages'
import type { FolderEntry } from './folder-entries'
import type { OpenPage, PageOptions } from './page-stack'
import type { ViewState } from './view-states'

type EntryOf = (step: ViewState) => FolderEntry | undefined

/** Which page a step of the way opens. A list that cannot be opened is told to the user. */
export function createStepPages({ dialogs, vyxShell }: Pick<Services, 'dialogs' | 'vyxShell'>, entryOf: EntryOf) {
  return { listPageOf, pageOf }

  function listPageOf(entry: FolderEntry, folderId: string | number, options: PageOptions): OpenPage | undefined {
    const { targetBusinessId } = options as { targetBusinessId?: number }
    const isLink = entry.type === 'folderLink'
    const doctypeId = isLink ? entry.source?.doctypeId : String(folderId)
    if (!doctypeId) {
      dialogs.showAlert({ message: `Invalid doctypeId: "${doctypeId}" in folderLink's source.` })
      return undefined
    }
    const address = vyxShell.getListPage(doctypeId, targetBusinessId)
    if (!address || !hasPage(address)) {
      dialogs.showNotice('This page is not available yet.')
      return undefined
    }
    const filters = entry.source?.filters
    const listOptions = {
      doctypeId,
      label: entry.label,
      ...(isLink && { origDoctypeId: folderId, filterParams: typeof filters === 'object' ? filters : { brixel: filters } }),
      ...(targetBusinessId && { targetBusinessId }),
    }
    return { address, options: listOptions, viewState: { folderId, pageOptions: { ...options, ...listOptions } } }
  }

  /** The page as it was left. A container has none. */
  function pageOf(step: ViewState): OpenPage | undefined {
    if (step.folderId === undefined) {
      const address = fullPagePath(step.path!)
      return hasPage(address) ? { address, options: { ...step.pageOptions, ...step.kept }, viewState: step } : undefined
    }
    const entry = entryOf(step)!
    if (entry.type === 'folderContainer') return undefined
    const page = listPageOf(entry, step.folderId, step.pageOptions)
    return page && { ...page, options: { ...page.options, ...step.kept }, viewState: step }
  }
}
