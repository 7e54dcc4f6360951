/** Filters that were saved for a folder, by the business and by the user, also as entries of the folder's menu. */
import type { AppMenuEntry, DoctypeArgs, QueryFn, QueryInputs } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { readSettings } from '../settings'
import { reportPath } from './saved-reports'

/** Filter values with a name. */
export type SavedFilter = {
  title?: string
  doctypeId?: string
  /** The folder's list applies it when it opens. */
  default?: boolean
  /** The report whose settings these are. */
  reportingModel?: string
  [key: string]: unknown
}

export interface SavedFilterEntry {
  filterId: string
  queryName?: string
  filterParams: SavedFilter
}

const listPages: Record<string, string> = {
  addressbook: 'addressbook-list.html',
  products: 'products-list.html',
  devices: 'devices-list.html',
  groups: 'groups-list.html',
  media: 'media-list.html',
}

export const enumFilters: QueryFn<SavedFilterEntry[]> =
  (args) =>
  ({ doctypeId }) =>
    doctypeId ? filtersOf(doctypeId, readSettings<SavedFilter>(args, 'resources', 'filter')) : []

/** Those of all `saved` filters that belong to the folder. */
export function filtersOf(doctypeId: string, saved: Record<string, SavedFilter>): SavedFilterEntry[] {
  return Object.entries(saved)
    .filter(([, filter]) => filter.doctypeId === doctypeId)
    .map(([filterId, filter]) => ({ filterId, queryName: filter.title, filterParams: filter }))
}

/** The filters of the business in the menu of the folder, whose list is the page `path`. Those of a report open it. */
export function savedViews(args: DoctypeArgs, inputs: QueryInputs, path = ''): AppMenuEntry[] {
  return enumFilters(args)(inputs).map((saved) => ({
    name: saved.filterParams.title ?? '',
    path: saved.filterParams.reportingModel ? reportPath(saved.filterParams) : path,
    params: saved.filterParams.reportingModel ? { reportParams: saved.filterParams } : { ...saved },
    type: 'filter',
    check: true,
  }))
}

export const customFilters: QueryFn<AppMenuEntry[]> =
  ({ usettings }) =>
  ({ doctypeId }) => {
    const saved = vyxUtility.getObjectValueByKey<Record<string, SavedFilter>>(usettings, [doctypeId, 'customFilter']) ?? {}
    const path = listPages[doctypeId] ?? 'tracking-list.html'
    return [
      { name: 'Default', path: 'tracking-list.html', params: { type: 'customFilter' }, check: true },
      ...Object.entries(saved).map(([name, filter]) => ({
        name,
        path,
        params: { filterParams: filter, doctypeId: filter.doctypeId, type: 'customFilter' },
        check: true,
      })),
    ]
  }
