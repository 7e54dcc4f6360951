/** The fields that a business added to its folders, completed from what is stored of them. */
import type { DoctypeArgs, FieldDef, QueryFn, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { perLibrary } from '../per-library'
import { folderRowOf, keptPerSettings, readSettings } from '../settings'
import { writtenText } from '../written-texts'
import { makeDataSource } from './data-sources'
import { migrateDefinition } from './old-definitions'
import { defaultsOfType } from './resource-definitions'

interface CustomFields {
  /** Inputs `doctypeId` and `fieldId`. A new record, empty when the folder has no such field. */
  fieldDef: QueryFn<FieldDef>
  /** The folder's own fields in their order; with `typeList` only those of the named types. */
  getCustomFields: QueryFn<FieldDef[]>
}

export const customFields = perLibrary((vyxDoctypes): CustomFields => {
  const kept = keptPerSettings<FieldDef[]>()

  return {
    fieldDef:
      (args) =>
      ({ doctypeId, fieldId }) =>
        resolveField(vyxDoctypes, args, doctypeId, fieldId as string) ?? {},

    getCustomFields:
      (args) =>
      ({ doctypeId, typeList }) => {
        const fields = kept(args, doctypeId, () => resolveFolder(vyxDoctypes, args, doctypeId))
        const asked = Array.isArray(typeList) ? fields.filter(({ type }) => typeList.includes(type)) : fields
        return asked.map(copyField)
      },
  }
})

/**
 * Leaves out the fields that belong to modules which the business does not use: `fieldsByFolders` names for a field id the
 * folders of which one must be enabled.
 */
export const filterFieldsByActiveModules: QueryFn<FieldDef[]> = (args) => {
  const folders = readSettings<{ enabled?: boolean }>(args, 'folders', 'folder')
  return ({ fields, fieldsByFolders }) => {
    const needed = new Map(Object.entries(fieldsByFolders as Record<string, string[]>))
    const isActive = (id?: string) => needed.get(id ?? '')?.some((folder) => folders[folder]?.enabled === true) ?? true
    return (fields as FieldDef[]).filter(({ id }) => isActive(id))
  }
}

/** Callers write into what they get. Most members are plain values, which need no deep copy. */
function copyField(field: FieldDef): FieldDef {
  const copy = { ...field }
  for (const key in copy) if (typeof copy[key] === 'object') copy[key] = vyxUtility.clone(copy[key])
  return copy
}

function resolveFolder(vyxDoctypes: VyxDoctypes, args: DoctypeArgs, doctypeId: string): FieldDef[] {
  return orderedIds(args, doctypeId)
    .map((id) => resolveField(vyxDoctypes, args, doctypeId, id))
    .filter((field) => field !== undefined)
}

/** By display order. A field without one stands right after the field that is stored before it. */
function orderedIds(args: DoctypeArgs, doctypeId: string): string[] {
  let order = Number.NEGATIVE_INFINITY
  const placed = Object.entries(storedFields(args, doctypeId)).map(([id, stored]) => {
    order = migrateDefinition(args, id, stored)?.displayOrder ?? order
    return { id, order }
  })
  return placed.sort((a, b) => a.order - b.order || 0).map(({ id }) => id)
}

function resolveField(vyxDoctypes: VyxDoctypes, args: DoctypeArgs, doctypeId: string, fieldId: string): FieldDef | undefined {
  const stored = migrateDefinition(args, fieldId, vyxUtility.getObjectValueByKey<FieldDef>(storedFields(args, doctypeId), [fieldId]))
  if (!stored || Object.keys(stored).length === 0) return undefined
  const field = overDefaults(stored, `${doctypeId}.${fieldId}`)
  if (!field) return undefined
  Object.assign(field, { id: fieldId, path: `attributes.customFields.${fieldId}`, label: field.label || inWords(fieldId) })
  // Editors store the usual format along with everything else.
  const isUsual = field.type === 'number' && field.format === defaultsOfType('number')!.format
  if (isUsual && isNumbered(args, doctypeId, fieldId)) field.format = '%d'
  if (field.type === 'recordset') finishColumns(vyxDoctypes, args, field)
  else finishChoice(vyxDoctypes, args, field, doctypeId)
  return field
}

/** Whether a step gives the field the next number of a sequence, which is a whole one. */
function isNumbered(args: DoctypeArgs, doctypeId: string, fieldId: string): boolean {
  const actions = Object.values(folderRowOf(args, doctypeId)?.txn ?? {}).map((txn) => writtenText(txn?.actions) ?? '')
  return actions.some((text) => [...text.matchAll(/(\w+)\s*=\s*(?:seq\.)?nextval\b/gi)].some(([, id]) => id === fieldId))
}

/** "Working Days" for `workingDays`. */
function inWords(id: string): string {
  const words = id.replace(/([a-z\d])([A-Z])/g, '$1 $2').replaceAll('_', ' ')
  return words.charAt(0).toUpperCase() + words.slice(1)
}

/** A copy of the stored definition over the defaults of its type. A type that does not exist leaves the field out. */
function overDefaults(stored: FieldDef, name: string): FieldDef | undefined {
  const defaults = defaultsOfType(stored.type)
  if (!defaults) vyxUtility.log(`field ${name} has the unknown type ${stored.type} and is left out`)
  return defaults && vyxUtility.merge(defaults, vyxUtility.clone(stored))
}

function finishColumns(vyxDoctypes: VyxDoctypes, args: DoctypeArgs, recordset: FieldDef) {
  recordset.recordDef = (recordset.recordDef ?? [])
    .filter((stored) => stored !== null)
    .map((stored) => overDefaults(stored, `${recordset.id}.${stored.id}`))
    .filter((column) => column !== undefined)
  for (const column of recordset.recordDef) finishChoice(vyxDoctypes, args, column)
}

/** Gives selects and document pickers their source. `owner` is the folder that a picker without one picks from. */
function finishChoice(vyxDoctypes: VyxDoctypes, args: DoctypeArgs, field: FieldDef, owner?: string) {
  if (field.type !== 'select' && field.type !== 'docpicker') return
  if (field.datasource) field.source = makeDataSource(vyxDoctypes, args, field.datasource)
  if (field.type === 'select') {
    field.textField = shownOption(field)
    return
  }
  field.doctypeId = field.source ? field.source.doctypeId : owner
  const isShown = Object.values(field.textFields ?? {}).includes(true)
  if (!isShown) field.textFields = { name: true }
}

/** Static options have a label where the records of a folder have a name. */
function shownOption({ source, textField }: FieldDef) {
  const first = Array.isArray(source?.data) ? source.data[0] : undefined
  const isLabelled = first && (first[textField ?? ''] ?? null) === null && first.label
  return isLabelled ? 'label' : textField
}

function storedFields(args: DoctypeArgs, doctypeId: string): Record<string, FieldDef | null> {
  return folderRowOf(args, doctypeId)?.customField ?? {}
}
