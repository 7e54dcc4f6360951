import type { Folder } from 'app/data/folder-service'
import { seesTeam } from 'app/data/sees-team'
import { hasPage } from 'app/shell/pages'
import { type AppMenuEntry, type TxnDef, writtenText } from 'core/lib/vyx-doctypes'

/** An entry of a folder's menu: it opens a page, or runs a transaction. */
export interface MenuEntry {
  name: string
  /** "filter" for saved views and what belongs to them. */
  type?: string
  path?: string
  params: MenuParams
}

/** What takes records away for good. */
export const isDelete = ({ id, params }: { id?: string; params?: MenuParams }) => (id ?? params?.txnId) === 'delete'

export interface MenuParams {
  id?: string
  txnId?: string
  label?: string
  doctypeId?: string
  /** The values of a saved view. */
  filterParams?: Record<string, unknown>
  [key: string]: unknown
}

/** Saved views that the menu shows itself; the others follow behind "more...". */
const shownViews = 3

/** What one can do in a folder. Entries whose page does not exist yet are left out. */
export function folderMenu(folder: Folder, label = folder.label): MenuEntry[] {
  const entries = folder.getAppMenu().filter(({ path }) => !path || (hasPage(`partials/${path}`) && isUsable(folder, path)))
  const hasViews = entries.some(({ type }) => type === 'filter')
  return withFewViews(
    entries.filter((entry) => hasViews || !isDefaultView(entry)).map((entry) => completeEntry(folder, label, entry)),
    folder,
    label,
  )
}

function isUsable({ ref, services }: Folder, path: string): boolean {
  if (path === 'addressbook-import-contacts.html') return services.device.contacts.isThere
  // Charts of contacts tell where people went.
  return ref.doctypeId !== 'addressbook' || !['report-config.html', 'report.html'].includes(path) || seesTeam(services)
}

/** It leads back from a saved view. */
const isDefaultView = ({ params }: AppMenuEntry) => params?.type === 'customFilter' && !params.filterParams

/** What one can do with all selected records at once. */
export function selectionMenu(folder: Folder, txns: TxnDef[], label = folder.label): MenuEntry[] {
  return deleteLast(withGroupsOnce(txns))
    .filter((txn) => !neverOnSeveral.includes(txn.id) && isReachable(folder, txn))
    .map((txn) => completeEntry(folder, label, { name: txn.label ?? txn.id, params: { txnId: txn.id, ...txn } }))
}

/** The steps that a record page offers beside the one it was opened for. A new record, and several at once, have none. */
export function recordMenu(folder: Folder, row: Record<string, unknown>, currentTxn: string): TxnDef[] {
  if ((row.id ?? null) === null || Array.isArray(row.id)) return []
  return deleteLast(withGroupsOnce(folder.permittedTxns(row))).filter(
    (txn) => txn.id !== currentTxn && !neverOnRecords.includes(txn.id) && isReachable(folder, txn),
  )
}

const neverOnRecords = ['create', 'view', 'list', 'generatePayroll', 'generateInvoice', 'uploadData', 'downloadTemplate', 'payslipRegister']
const neverOnSeveral = [...neverOnRecords, 'attendanceSummary', 'addGroup']

/** The transactions that every record permits, each as its last record defines it. */
export function transactionsForAll(rights: TxnDef[][]): TxnDef[] {
  let common = rights[0] ?? []
  for (const txns of rights) if (txns !== common) common = common.flatMap(({ id }) => txns.find((txn) => txn.id === id) ?? [])
  return common
}

/** Into a group and out of it leads one page. */
const withGroupsOnce = (txns: TxnDef[]) =>
  txns.filter(({ id }) => id !== 'deleteGroup').map((txn) => (txn.id === 'addGroup' ? { ...txn, label: 'Groups' } : txn))

/** What takes a record away stands last, where nobody hits it by mistake. */
const deleteLast = (txns: TxnDef[]) => [...txns.filter(({ id }) => id !== 'delete'), ...txns.filter(({ id }) => id === 'delete')]

/**
 * A transaction whose page does not exist yet cannot be run, and one that neither asks nor does anything is no step. Copied
 * folders name no functions, and their records can be deleted all the same.
 */
function isReachable(folder: Folder, { id, actions, txnServerHandler }: TxnDef): boolean {
  const screen = folder.screenOf(id)
  return screen ? hasPage(screen) : Boolean(txnServerHandler || writtenText(actions)?.trim()) || id === 'delete'
}

function completeEntry(
  folder: Folder,
  label: string,
  { name, type, path, params }: Pick<AppMenuEntry, 'name' | 'type' | 'path' | 'params'>,
): MenuEntry {
  return { name, type, path, params: { ...params, doctypeId: folder.ref.doctypeId, label: (params?.label as string) ?? label } }
}

/** The views stand as one block; "more..." takes the place of the fourth and all later ones. */
function withFewViews(entries: MenuEntry[], folder: Folder, label: string): MenuEntry[] {
  const views = entries.filter(({ params }) => params.filterParams)
  if (views.length <= shownViews || !hasPage('partials/saved-queries.html')) return entries
  const more: MenuEntry = {
    name: 'more...',
    type: 'filter',
    path: 'saved-queries.html',
    params: { action: 'list', label, doctypeId: folder.ref.doctypeId },
  }
  const hidden = views.slice(shownViews)
  return entries.flatMap((entry) => (entry === hidden[0] ? more : hidden.includes(entry) ? [] : entry))
}
