/** The folder that a picker picks from, and what it shows of each record. */

import { inFolder, listName } from 'app/data/folder-ref'
import { type Folder, folderService } from 'app/data/folder-service'
import type { Services } from 'app/services'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { shownFieldIds } from 'core/utils/vyx-template/display-text'
import { optionKey } from 'core/utils/vyx-template/options'
import { vyxUtility } from 'core/utils/vyx-utility'
import { completeFields } from './field-list'
import { fillFilter, filterRecord, folderOf, type SourceForm } from './option-sources'
import type { Row } from './record-form'

/** Nothing for a picker without a folder, and for one of a business whose settings are not there. */
export function pickedFolder(services: Services, field: FieldDef, form?: SourceForm): Folder | undefined {
  const ref = folderOf(field, form)
  if (!ref) return undefined
  try {
    return folderService(services, ref)
  } catch {
    return undefined
  }
}

/** The definitions of the shown fields. Those that the folder lacks are left out; without any the name is shown. */
export function shownFields(folder: Folder | undefined, field: FieldDef): FieldDef[] {
  const all = folder?.ask<FieldDef[]>('fields') ?? []
  const shown = shownFieldIds(field)
    .map((id) => all.find((each) => each.id === id))
    .filter((each) => each !== undefined)
  return completeFields(shown.length > 0 ? shown : [{ id: 'name', label: 'Name', type: 'text' }])
}

/** What the list of the picker is narrowed to. Values of the form's record stand where the filter has braces. */
export function pickerFilters(field: FieldDef, form?: SourceForm): Record<string, unknown> {
  const { doctypeId, targetBusinessId, data, ...filters } = filterRecord(field.source?.filters)
  return typeof filters.brixel === 'string' ? { ...filters, brixel: fillFilter(filters.brixel, form) } : filters
}

export const pickedKey = (field: FieldDef, picked: unknown) =>
  String(vyxUtility.isObject(picked) ? optionKey(field, picked as Row) : picked)

/** Records deep inside of others have an id and nothing else. */
export const isFetched = (picked: unknown) => vyxUtility.isObject(picked) && Object.keys(picked as Row).length > 1

/** Filters, links and saved views hold ids alone. Their records come with one request; what is gone stays as it is. */
export async function fetchPicked(
  services: Services,
  folder: Folder,
  field: FieldDef,
  picked: (Row | string | number)[],
): Promise<unknown[]> {
  const ids = picked.filter((each) => !isFetched(each)).map((each) => (vyxUtility.isObject(each) ? (each as Row).id : each))
  const name = `${listName(folder.ref)}__ids${ids.join('x')}`
  await services.vyxRowset.load(folder.rowsetParams(name), { ...inFolder(folder.ref), id: ids })
  const rows = (services.vyxRowset.arr(name) ?? []).filter((row) => row !== null)
  services.vyxRowset.clearRowsets(name)
  return picked.map((each) => rows.find((row) => pickedKey(field, row) === pickedKey(field, each)) ?? each)
}
