/** The filter values of a list as conditions over the folder's table. */
import { askFolder, type FieldDef, reasonOf, type VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { fieldPath } from 'core/utils/vyx-utility/records'
import type { FieldRead } from 'expressions/compile/sql'
import type { FolderWork } from 'server/folders/folder-work'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { startOfDay, toInstant } from './dates'
import type { Folder } from './folder'
import { fieldId, folderPlan, isCustom } from './folder-plan'
import { computesUnseen, hiddenFields } from './hidden-fields'
import { type ListedRows, ofCaller } from './listed-rows'
import { attributePlace, columnPlace, type Place } from './places'
import { readCondition } from './rights'
import { optionIds } from './select-options'
import { fieldTypeOf, isEmpty, labelOf, pickedFolder, pickedId } from './values'

export type Filters = Record<string, unknown>

type Param = Place['param']

/** What the conditions of a list are made with. */
interface ListContext {
  doctypes: VyxDoctypes
  views: NonNullable<FolderWork['views']>
  folder: Folder
  param: Param
  rows: ListedRows
  /** By which the list can be filtered and ordered, and the lists of lines themselves, which know months. */
  fields: FieldDef[]
  isHidden: ReturnType<typeof hiddenFields>
}

export function listContext({ doctypes, workOf }: System, folder: Folder, param: Param, rows: ListedRows): ListContext {
  const { views = {} } = workOf(folder)
  const isHidden = hiddenFields(doctypes, folder.args)
  return { doctypes, views, folder, param, rows, fields: filterFields(doctypes, folder), isHidden }
}

export function filterConditions(context: ListContext, filters: Filters): string[] {
  const { folder, rows, fields, isHidden } = context
  const given = fields
    .map((field): [FieldDef, unknown] => [field, givenValue(filters, field)])
    .filter(([field, value]) => !isEmpty(value) && (isCustom(field) || !Object.hasOwn(specialFilters, fieldId(field))))
  return [
    ...given.flatMap(([field, value]) =>
      fieldCondition(context, field, value).map((condition) =>
        isHidden(folder.id, field) ? `((${rows.mayView()}) and ${condition})` : condition,
      ),
    ),
    ...Object.entries(specialFilters).flatMap(([name, condition]) => {
      const value = filters[name]
      return isEmpty(value) ? [] : (condition(context, value) ?? [])
    }),
  ]
}

function filterFields(doctypes: VyxDoctypes, { id, args, fields }: Folder): FieldDef[] {
  const offered = askFolder<FieldDef[]>(doctypes, args, id, 'filterFields', { selTxn: 'filter' }) ?? []
  return [
    ...offered,
    ...fields.filter((field) => field.type === 'recordset' || (field.id === 'status' && !offered.some(({ id }) => id === 'status'))),
  ]
}

/** These say what is listed and how. "Upload Data" has a field `doctypeId`, and a firm's own one may be called `title`. */
const ofRequest = ['doctypeId', 'targetBusinessId', 'queryName', 'title', 'orderBy', 'orderDir']

/** Clients name a field by id or path, nested or with dots. */
function givenValue(filters: Filters, field: FieldDef): unknown {
  const path = fieldPath(field)
  const names = new Set([fieldId(field), path, path.replace('attributes.customFields.', '')].filter((name) => !ofRequest.includes(name)))
  for (const name of names) {
    const value = Object.hasOwn(filters, name) ? filters[name] : vyxUtility.getObjectValueByKey(filters, name)
    if (!isEmpty(value)) return value
  }
  return undefined
}

function fieldCondition({ folder, param }: ListContext, field: FieldDef, given: unknown): string[] {
  const { match } = fieldTypeOf(field)
  const column = isCustom(field) ? undefined : columnFilters[fieldId(field)]
  if (column) return [column(param, given, field, folder)]
  const value = fieldId(field) === 'status' ? chosenStates(given) : given
  return match ? [match(placeOf(field, param), value, field, folder.values)] : []
}

/** States also come as a map of switches: `{ accepted: true, departed: true }`. */
function chosenStates(given: unknown): unknown {
  if (!isPlainObject(given) || given.id !== undefined) return given
  return Object.keys(given).filter((state) => given[state] === true)
}

function placeOf(field: FieldDef, param: Param): Place {
  const path = vyxUtility.getPathTokens(fieldPath(field))
  if (!isCustom(field)) return attributePlace(param, path[0] === 'attributes' ? path.slice(1) : path)
  // The column of a list stands alone here, under the path of its list.
  return field.recordsetId ? columnPlace(param, path.slice(1, -1), path[path.length - 1]) : attributePlace(param, path.slice(1))
}

const columnFilters: Record<string, (param: Param, value: unknown, field: FieldDef, folder: Folder) => string> = {
  name: (param, value, field) => (typeof value === 'object' ? refuse(field) : `strpos(lower(name), lower(${param(String(value))})) > 0`),
  txnDate(param, value, field, { values: { timezone } }) {
    const { min, max } = isPlainObject(value) ? value : { min: startOfDay(value, timezone) ?? refuse(field), max: undefined }
    const at = (moment: unknown) => param(toInstant(moment, timezone) ?? refuse(field))
    if (!isPlainObject(value)) return `(txn_date >= ${at(min)} and txn_date < ${at(min)}::timestamptz + interval '24 hours')`
    const ends = [!isEmpty(min) && `txn_date >= ${at(min)}`, !isEmpty(max) && `txn_date <= ${at(max)}`].filter(Boolean)
    return `(${ends.join(' and ') || 'true'})`
  },
}

const specialFilters: Record<string, (context: ListContext, value: unknown) => string | undefined> = {
  id: ({ folder, param }, value) => {
    const { named } = folder.table
    return `id = any(${param(idsIn(value, named))}::${named ? 'text' : 'bigint'}[])`
  },
  createdBy: ({ param }, value) => `created_by = any(${param(idsIn(value))}::bigint[])`,
  brixel: conditionOf,
  // Everywhere else it is no more than the name of a saved view.
  title: ({ views, folder, param }, value) => (Object.hasOwn(views, String(value)) ? views[String(value)](folder, param) : undefined),
}

/** In letters. Everybody waits while a longer one is read. */
export const longestFilter = 50_000

function conditionOf({ doctypes, folder, rows, isHidden }: ListContext, text: unknown): string | undefined {
  if (typeof text !== 'string') throw new Refusal(422, 'This filter cannot be read.')
  if (!text.trim()) return undefined
  if (text.length > longestFilter) throw new Refusal(422, 'This filter is too long. Please search for less at once.')
  const { args, id } = folder
  let condition: string
  let reads: FieldRead[]
  try {
    ;({ condition, reads } = readCondition(doctypes, args, id, text))
  } catch (failure) {
    const reason = failure instanceof RangeError ? 'It has too many brackets inside each other.' : reasonOf(failure, text)
    throw new Refusal(422, `This filter cannot be read. ${reason}`)
  }
  const hidden = reads.filter(({ doctypeId, field }) => isHidden(doctypeId, field))
  // The record that picked another one may be his own.
  if (hidden.some(({ reach }) => reach !== 'row') || computesUnseen(doctypes, args, reads)) throw new Refusal(422, unusableFilter)
  return ofCaller(rows, condition, hidden.length > 0)
}

export const unusableFilter = 'This filter cannot be used here.'

/** Newest first, unless a field of the filters is named. Missing values come last. */
export function listOrder(context: ListContext, { orderBy, orderDir }: Filters): string {
  const { folder, rows, fields } = context
  if (isEmpty(orderBy)) return folder.table.named ? 'creation_date desc, id' : 'id desc'
  const field = fields.find((each) => [fieldId(each), fieldPath(each)].includes(String(orderBy)))
  if (!field) throw new Refusal(422, `This list cannot be ordered by ${typeof orderBy === 'object' ? 'a record' : `"${orderBy}"`}.`)
  const direction = orderDir === 'desc' ? 'desc' : 'asc'
  if (fieldId(field) === 'id') return `id ${direction}`
  const place = (!isCustom(field) && columnOrders[fieldId(field)]) || storedOrder(context, field)
  return `${context.isHidden(folder.id, field) ? `case when ${rows.mayView()} then ${place} end` : place} ${direction} nulls last, id`
}

/** The name by which people know the record whose id stands in the list's own row. */
const nameOf = (id: string, table: string) => `(
  select lower(coalesce(named.attributes #>> '{customFields,employeeName}', named.name))
  from (select ${id} as id) as wanted join ${table} as named on named.id = wanted.id)`

const columnOrders: Record<string, string> = {
  name: 'lower(name)',
  txnDate: 'txn_date',
  createdBy: nameOf('created_by', 'applications.docs'),
}

/** Of a list the first line counts, of a range its begin, of several choices the first. Options stand as in their list. */
function storedOrder({ doctypes, folder, param }: ListContext, field: FieldDef): string {
  const path = vyxUtility.getPathTokens(fieldPath(field))
  if (path[0] === 'attributes') path.shift()
  if (field.recordsetId) path.splice(-1, 0, '0')
  if (field.type === 'range') path.push('min')
  if (field.type === 'docpicker' || field.allowMultiple) path.push('0')
  const place = `${param(path)}::text[]`
  const text = `attributes #>> ${place}`
  const picked = pickedFolder(field) && folderPlan(doctypes, folder.args, pickedFolder(field))?.table
  if (picked && !picked.named) return nameOf(`vyx_number(${text})::bigint`, picked.name)
  const options = field.type === 'select' ? optionIds(field) : []
  if (options.length) return `array_position(${param(options)}::text[], ${text})`
  return field.type === 'number' || field.type === 'range' ? `(attributes #> ${place})` : `lower(${text})`
}

/** One id or a list, as numbers, digits or records. */
function idsIn(value: unknown, named = false): (number | string)[] {
  return [value].flat().map((each) => {
    const id = pickedId(each, named)
    if (id === undefined) throw new Refusal(422, 'This id is not a number.')
    return id
  })
}

function refuse(field: FieldDef): never {
  throw new Refusal(422, `${labelOf(field)} cannot be compared with this value.`)
}
