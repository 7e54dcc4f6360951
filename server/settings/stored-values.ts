/** What records hold decides how their fields can change: no value gets lost, and none remains that its field cannot read. */
import { folderRowOf } from 'core/brxl/components/settings'
import { askFolder, type DoctypeArgs, deliveredDefinition, type FieldDef, rulesWith, viewsWith } from 'core/lib/vyx-doctypes'
import type { StoredFieldType } from 'core/utils/vyx-utility/records'
import { attributePlace, columnPlace, type Place } from 'server/records/places'
import { knownOptionIds } from 'server/records/select-options'
import { type RecordTable, tableOf } from 'server/records/tables'
import { labelOf, pickedFolder } from 'server/records/values'
import { Refusal } from 'server/refusal'
import type { Change } from './change'
import { folderKey, withEntry, withValueAt } from './tree'

/** The records of one folder while its fields change. */
interface Records {
  change: Change
  /** The settings as they will be. */
  after: DoctypeArgs
  folderId: string
  table: RecordTable
}

/** Refuses changes of fields that the stored values do not stand, and carries the values along where that is possible. */
export async function followFields(change: Change, after: DoctypeArgs, folderIds: string[], sources: string[]) {
  const { before, system } = change
  for (const folderId of folderIds) {
    const [old, now] = [before, after].map((args) => folderRowOf(args, folderId)?.customField)
    const table = tableOf(askFolder(system.doctypes, after, folderId, 'serverConfig'))
    const usesSource = (field?: FieldDef | null) =>
      [field, ...(field?.recordDef ?? [])].some((each) => sources.includes(String(each?.datasource)))
    const changed = Object.keys(now ?? {}).filter((id) => now![id] !== old?.[id] || usesSource(now![id]))
    // A folder that is made together with its fields has no records.
    if (!table || !folderRowOf(before, folderId) || changed.length === 0) continue
    const [fieldsBefore, fields] = [before, after].map((args) => customFields(change, args, folderId))
    for (const id of changed) {
      const field = fields.get(id)
      if (field) await followField({ change, after, folderId, table }, fieldsBefore.get(id), field)
    }
  }
}

function customFields({ system }: Change, args: DoctypeArgs, folderId: string): Map<string, FieldDef> {
  const fields = askFolder<FieldDef[]>(system.doctypes, args, folderId, 'customFields') ?? []
  return new Map(fields.map((field) => [field.id!, field]))
}

async function followField(records: Records, before: FieldDef | undefined, field: FieldDef) {
  if (!before) return refuseUnfitValues(records, field)
  if (before.includeInFilters && !field.includeInFilters) refuseLostFilter(records, field)
  await followType(records, before, field, (param) => attributePlace(param, ['customFields', field.id!]))
  if (before.type !== 'recordset') return
  for (const column of before.recordDef ?? []) {
    const place: PlaceFor = (param) => columnPlace(param, ['customFields', field.id!], column.id!)
    const now = field.recordDef?.find(({ id }) => id === column.id)
    if (now) await followType(records, column, now, place, field.id)
    else await refuseLostColumn(records, field.id!, column, place)
  }
}

function refuseLostFilter({ after, folderId }: Records, field: FieldDef) {
  const [view] = viewsWith(after)(folderId, field.id!)
  if (view) throw new Refusal(422, `"${labelOf(field)}" is needed by "${view.name}" in ${view.folder}.`)
}

type PlaceFor = (param: Place['param']) => Place

async function followType(records: Records, before: FieldDef, field: FieldDef, place: PlaceFor, listId?: string) {
  const [had, has] = [before, field].map(takesSeveral)
  const steps = listId ? [listId, field.id!] : [field.id!]
  const isInTheWay = (condition: (param: Place['param']) => Test) => countRecords(records, (param) => place(param).is(condition(param)))
  const refuse = (count: number, what: string) => {
    if (count) throw new Refusal(422, `${recordsHave(count)} ${what} in "${labelOf(before)}". Add a new field instead.`)
  }
  if (meaningOf(before) !== meaningOf(field)) return refuse(await isInTheWay(() => holdsValue), 'a value')
  if (offersOthers(before, field)) refuse(await isInTheWay((param) => isNoneOf(param(knownOptionIds(field)))), 'a value')
  if (had && !has) refuse(await isInTheWay(() => holdsSeveral), 'several values')
  if (field.type !== 'select' || had === has) return
  if (has) refuseRules(records, field, steps)
  await rewriteValues(records, steps, has ? intoList : outOfList)
}

/** Rules and steps were written for one choice. */
function refuseRules({ change, after, folderId }: Records, field: FieldDef, [fieldId, columnId]: string[]) {
  const user = rulesWith(change.system.doctypes, after)(folderId, fieldId, columnId).find(({ takesSeveral }) => !takesSeveral)
  if (user) throw new Refusal(422, `"${labelOf(field)}" is needed by "${user.name}" in ${user.folder}, which expects one choice.`)
}

/** Another list of options, which may lack what records have. */
const offersOthers = (before: FieldDef, field: FieldDef) =>
  field.type === 'select' && field.datasource !== before.datasource && !field.dataExpr && !pickedFolder(field)

/** Another meaning makes the stored values unreadable. */
const meaningOf = (field: FieldDef) => [field.type, field.type === 'range' && (field.rangeType ?? 'number'), pickedFolder(field)].join()

const takesSeveral = ({ type, allowMultiple, allowMultipleSelection }: FieldDef) =>
  Boolean(type === 'select' ? allowMultiple : type === 'docpicker' && allowMultipleSelection)

async function refuseLostColumn(records: Records, fieldId: string, column: FieldDef, place: PlaceFor) {
  const count = await countRecords(records, (param) => place(param).is(holdsValue))
  if (count) throw new Refusal(422, `${recordsHave(count)} a value in "${labelOf(column)}". Hide the column instead.`)
  const delivered = deliveredDefinition(records.folderId, 'field', fieldId) as FieldDef | undefined
  if (delivered?.recordDef?.some(({ id }) => id === column.id)) {
    throw new Refusal(422, `"${labelOf(column)}" came with the folder. Hide the column instead.`)
  }
  const [user] = rulesWithLostColumn(records, fieldId, column)
  if (user) throw new Refusal(422, `"${labelOf(column)}" is needed by "${user.name}" in ${user.folder}.`)
}

/** Those that will stand, read as if the column were still there. */
function rulesWithLostColumn({ change, after, folderId }: Records, fieldId: string, column: FieldDef) {
  const row = folderRowOf(after, folderId)!
  const columns = [...(row.customField![fieldId]!.recordDef ?? []), column]
  const complete = withValueAt(row, ['customField', fieldId, 'recordDef'], columns)
  const bsettings = withEntry(after.bsettings!, folderKey(change.businessId, folderId), complete)
  return rulesWith(change.system.doctypes, { ...after, bsettings })(folderId, fieldId, column.id)
}

/** A deleted field leaves its values, and whoever adds it again has them back. */
async function refuseUnfitValues(records: Records, field: FieldDef) {
  const fits = shapes[field.type as StoredFieldType](field)
  const count = await countRecords(records, (param) =>
    attributePlace(param, ['customFields', field.id!]).is((value) => `(${holdsValue(value)} and (${fits(value)}) is not true)`),
  )
  if (count) throw new Refusal(422, `${recordsHave(count, 'still')} values of a deleted field "${field.id}". Choose another name.`)
}

type Test = (value: string) => string

const holdsValue: Test = (value) => `coalesce(${value}, 'null') not in ('null'::jsonb, '""'::jsonb, '[]'::jsonb)`
const holdsSeveral: Test = (value) => `case jsonb_typeof(${value}) when 'array' then jsonb_array_length(${value}) > 1 end`
const elementsOf: Test = (value) =>
  `jsonb_array_elements_text(case jsonb_typeof(${value}) when 'array' then ${value} else jsonb_build_array(${value}) end)`
const isNoneOf =
  (ids: string): Test =>
  (value) =>
    `${holdsValue(value)} and exists (select from ${elementsOf(value)} as chosen (id) where chosen.id <> all(${ids}::text[]))`
const isA =
  (...types: string[]): Test =>
  (value) =>
    `jsonb_typeof(${value}) in (${types.map((type) => `'${type}'`).join()})`
const isListOf =
  (...types: string[]): Test =>
  (value) =>
    `jsonb_typeof(${value}) = 'array' and ${isA(...types)(`${value} -> 0`)}`
const isDate: Test = (value) => `${value} #>> '{}' ~ '^\\d{4}-\\d\\d-\\d\\dT'`
const hasEnds =
  (test: Test): Test =>
  (value) =>
    `jsonb_typeof(${value}) = 'object' and ${['min', 'max'].map((end) => `(${value} ->> '${end}' is null or ${test(`(${value} -> '${end}')`)})`).join(' and ')}`
const anything: Test = () => 'true'

/** By type of field: what its stored values look like. */
const shapes: Record<StoredFieldType, (field: FieldDef) => Test> = {
  text: () => isA('string'),
  tel: () => isA('string'),
  textarea: () => isA('string'),
  // No text that was written for everybody's eyes can be a password.
  password: () => () => 'false',
  number: () => isA('number'),
  switch: () => isA('boolean'),
  date: () => isDate,
  range: ({ rangeType = 'number' }) => hasEnds({ number: isA('number'), time: isA('string', 'number') }[rangeType] ?? isDate),
  select(field) {
    const types = pickedFolder(field) ? ['number'] : ['string', 'number', 'boolean']
    return field.allowMultiple ? isListOf(...types) : isA(...types)
  },
  categories: () => (value) => `${isA('string')(value)} or ${isListOf('string')(value)}`,
  docpicker: () => isListOf('number', 'string'),
  recordset: () => isListOf('object'),
  media: () => isListOf('number'),
  location: () => (value) => `${value} ? 'latitude'`,
  'map-marker': () => (value) => `${value} ? 'features'`,
  link: () => anything,
  mapRoute: () => anything,
}

const countedUpTo = 1000

async function countRecords({ change, folderId, table }: Records, condition: (param: Place['param']) => string): Promise<number> {
  const { values, param, scope } = scopeOf(change, folderId, table)
  const [{ count }] = await change.db.rows<{ count: number }>(
    `select count(*)::integer as count from
       (select 1 from ${table.name} where ${scope} and deleted_at is null and ${condition(param)} limit ${countedUpTo + 1}) as found`,
    values,
  )
  return count
}

function recordsHave(count: number, still = ''): string {
  const verb = [still, count === 1 ? 'has' : 'have'].filter(Boolean).join(' ')
  if (count > countedUpTo) return `More than ${countedUpTo.toLocaleString('en')} records ${verb}`
  return `${count} ${count === 1 ? 'record' : 'records'} ${verb}`
}

function scopeOf({ businessId }: Change, folderId: string, { ofContacts }: RecordTable) {
  const values: unknown[] = [businessId]
  const param = (value: unknown) => `$${values.push(value)}`
  return { values, param, scope: ofContacts ? 'owner_business_id = $1' : `owner_business_id = $1 and type = ${param(folderId)}` }
}

/** How one choice becomes a list of one, and back. */
interface Rewriting {
  isMeant: Test
  changed: Test
}

const intoList: Rewriting = {
  isMeant: (value) => `${holdsValue(value)} and jsonb_typeof(${value}) <> 'array'`,
  changed: (value) => `jsonb_build_array(${value})`,
}
const outOfList: Rewriting = { isMeant: isA('array'), changed: (value) => `coalesce(${value} -> 0, 'null')` }

/** In the records, or in the lines of a list. */
async function rewriteValues({ change, folderId, table }: Records, [fieldId, column]: string[], { isMeant, changed }: Rewriting) {
  const { values, param, scope } = scopeOf(change, folderId, table)
  const path = `${param(['customFields', fieldId])}::text[]`
  const value = `(attributes #> ${path})`
  const key = column && `${param(column)}::text`
  const inLine = `(line -> ${key})`
  const rewritten = key
    ? `(select jsonb_agg(case when ${isMeant(inLine)} then jsonb_set(line, array[${key}], ${changed(inLine)}) else line end order by n)
        from jsonb_array_elements(${value}) with ordinality as lines (line, n))`
    : changed(value)
  const isRewritten = key ? `jsonb_typeof(${value}) = 'array' and ${value} <> '[]'` : isMeant(value)
  await change.db.rows(
    `update ${table.name} set attributes = jsonb_set(attributes, ${path}, ${rewritten}) where ${scope} and ${isRewritten}`,
    values,
  )
}
