/** Edits of what folders share: option lists, number sequences, saved views, reports, and the profile of the business. */
import { readSettings } from 'core/brxl/components/settings'
import { capitalised, writtenOptions } from 'core/brxl/templates/resources/choices'
import {
  askFolder,
  type DataSourceDef,
  type DoctypeArgs,
  type FolderRow,
  malformedName,
  reasonOf,
  rulesWithOption,
  type SequenceDef,
} from 'core/lib/vyx-doctypes'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { recordIn } from 'server/body'
import type { Db } from 'server/db'
import { shownTypes } from 'server/files'
import { namedFiles } from 'server/records/file-fields'
import { ownFolder } from 'server/records/folder'
import { fieldId, isCustom } from 'server/records/folder-plan'
import { readCondition } from 'server/records/rights'
import { storedValue } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { withLinesOfOthers } from 'server/txns/lines-of-others'
import type { Edit } from './edits'
import { fieldsOf } from './shared-folders'
import { type Place, refuseLostSites } from './site-codes'
import { foldersOf } from './tree'
import { refuseLongRule, refuseTemplate, refuseUnreadableFilter, refuseUnusableFilter, refuseWrongText } from './trial'

type Json = Record<string, any>

const labelIn = (label: unknown) => (typeof label === 'string' && label.trim() ? label : undefined)

/** A fixed list, or the records of a folder. Where the options are fetched stays as it is stored. */
export function writeSource(edit: Edit): DataSourceDef {
  const { key, stored } = edit
  const { label, data: posted, doctypeId, forceServerFetch, filters } = recordIn(edit.posted) as Json
  const source: DataSourceDef = { ...stored, id: nameIn(edit), label: labelIn(label) ?? capitalised(key.id) }
  const data = writtenOptions(posted)
  if (data.length > 0) {
    refuseWrongIds(data.map((option) => recordIn(option).id))
    const { doctypeId: _, forceServerFetch: _fetch, filters: _filters, retired: _retired, ...list } = source
    const retired = retiredOptions(edit, data)
    return { ...list, data, ...(retired.length > 0 && { retired }) }
  }
  refuseUnknownFolder(edit, doctypeId, filters)
  const { data: _, retired: _retired, ...fromFolder } = source
  return { ...fromFolder, doctypeId, forceServerFetch: forceServerFetch === true, filters: filters || null }
}

function refuseWrongIds(ids: unknown[]) {
  if (ids.some((id) => typeof id !== 'number' && (typeof id !== 'string' || !id.trim()))) {
    throw new Refusal(422, 'Each option needs an id.')
  }
  const texts = ids.map(String)
  const twice = texts.find((id, at) => texts.indexOf(id) < at)
  if (twice !== undefined) throw new Refusal(422, `Two options have the id "${twice}". Each needs one of its own.`)
}

/** Records may have options that are not offered any more, and still show their labels. */
function retiredOptions({ change, key, stored }: Edit, data: Json[]): Json[] {
  const offered = new Set(data.map(({ id }) => String(id)))
  const isGone = ({ id }: Json) => !offered.has(String(id))
  const { data: before = [], retired = [] } = (stored ?? {}) as { data?: Json[]; retired?: Json[] }
  const gone = before.filter(isGone)
  for (const { id, label } of gone) {
    const [user] = rulesWithOption(change.system.doctypes, change.before)(key.id, String(id))
    if (user) throw new Refusal(422, `"${label ?? id}" is needed by "${user.name}" in ${user.folder}.`)
  }
  const newest = new Set(gone.map(({ id }) => String(id)))
  return [...retired.filter((each) => isGone(each) && !newest.has(String(each.id))), ...gone]
}

function refuseUnknownFolder({ change: { system, before }, stored }: Edit, doctypeId: unknown, filters: unknown) {
  if (typeof doctypeId !== 'string' || !doctypeId) throw new Refusal(422, 'Specify Data or pick Folder')
  if (!askFolder(system.doctypes, before, doctypeId, 'serverConfig')) {
    throw new Refusal(422, `There is no folder "${doctypeId}".`)
  }
  if (typeof filters !== 'string' || !filters.trim()) return
  refuseUnreadableFilter(filters)
  if (filters !== stored?.filters) {
    refuseWrongText(system.doctypes, before, [doctypeId], filters, { stored: stored?.filters, use: 'search' })
  }
  refuseUnusableFilter(system.doctypes, before, doctypeId, filters)
}

export function deleteSource({ change, key }: Edit) {
  const user = foldersBefore(change).find((folder) => fieldsOf(folder).some(({ datasource }) => datasource === key.id))
  if (user) throw new Refusal(422, `"${key.id}" is used in the folder "${user.label}".`)
}

/**
 * The running number lives apart. It moves when another value was entered than the page showed as the last number, never by a
 * new label.
 */
export function writeSequence(edit: Edit): SequenceDef {
  const { change, key, stored } = edit
  const { label, value: posted, last = stored?.value } = recordIn(edit.posted)
  const value = posted === null || posted === undefined || posted === '' ? Number(last ?? 0) : Number(posted)
  if (!Number.isSafeInteger(value) || value < 0) throw new Refusal(422, 'The value of a sequence is a whole number, 0 or more.')
  if (value !== last) {
    change.afterwards(() =>
      change.db.rows(
        `insert into applications.sequences (owner_business_id, id, value) values ($1, $2, $3)
         on conflict (owner_business_id, id) do update set value = excluded.value`,
        [change.businessId, key.id, value],
      ),
    )
  }
  return { id: nameIn(edit), label: labelIn(label) ?? capitalised(key.id), value }
}

/** The number that each sequence gave last. */
export async function lastNumbers(db: Db, args: DoctypeArgs): Promise<Record<string, number>> {
  const sequences = readSettings<SequenceDef>(args, 'resources', 'sequence')
  const running = await db.rows<{ id: string; value: number }>(
    'select id, value from applications.sequences where owner_business_id = $1',
    [args.businessId],
  )
  const given = new Map(running.map(({ id, value }) => [id, value]))
  return Object.fromEntries(Object.entries(sequences).map(([id, { value = 0 }]) => [id, given.get(id) ?? value]))
}

export function deleteSequence({ change, key }: Edit) {
  const isNamed = (text: string) => text.includes('seq.') && text.includes(`"${key.id}"`)
  const user = foldersBefore(change).find((folder) => allTexts(folder).some(isNamed))
  if (user) throw new Refusal(422, `"${key.id}" is used in the folder "${user.label}".`)
  change.afterwards(() =>
    change.db.rows('delete from applications.sequences where owner_business_id = $1 and id = $2', [change.businessId, key.id]),
  )
}

export function writeFilter(edit: Edit): Json {
  const filter = recordIn(edit.posted) as Json
  nameIn(edit)
  refuseWrongCondition(edit, filter)
  refuseTemplate('The row template', 'row', filter.previewTemplate)
  return filter
}

/** A view may be the one with which its folder opens, for everybody. */
function refuseWrongCondition({ change: { system, before }, stored }: Edit, { doctypeId, brixel }: Json) {
  if (typeof brixel !== 'string' || !brixel.trim()) return
  refuseLongRule(brixel)
  try {
    refuseWrongText(system.doctypes, before, [String(doctypeId)], brixel, { stored: stored?.brixel, use: 'search' })
    readCondition(system.doctypes, before, String(doctypeId), brixel)
  } catch (failure) {
    throw new Refusal(422, `The condition cannot be used. ${reasonOf(failure, brixel)}`)
  }
}

export function writeReport(edit: Edit): Json {
  const report = recordIn(edit.posted) as Json
  nameIn(edit)
  const { header, footer, bodyTemplate } = recordIn(report.displayProperties ?? {})
  for (const [name, text] of Object.entries({ header, footer, 'body template': bodyTemplate })) {
    refuseTemplate(`The ${name} of the report`, 'report', text)
  }
  return report
}

/**
 * The profile is a record like those of the partners. Its handle belongs to the business and changes elsewhere. Lists come whole, with
 * what they were like under `before`.
 */
export function writeProfile({ change: { system, db, businessId, before, afterwards }, stored = {}, posted }: Edit): Json {
  const values = recordIn(posted)
  const folder = ownFolder(system.doctypes, before, 'partners')
  const known = (folder?.fields ?? []).filter((field) => isCustom(field) && Object.hasOwn(values, fieldId(field)))
  const customFields = Object.fromEntries(
    known.map((field) => [fieldId(field), storedValue(field, values[fieldId(field)], folder!.values)]),
  )
  const { name = stored.name } = values
  if (typeof name !== 'string' || !name.trim()) throw new Refusal(422, 'Enter the name of the business.')
  const changes = { attributes: { customFields }, posted: new Set(Object.keys(customFields)) }
  // Nobody notes when it was changed, so its lists are always compared.
  const row = { lastModified: 'now', attributes: { customFields: stored } }
  const joined = folder ? withLinesOfOthers({ folder, input: values }, row, known, changes) : changes
  const profile: Json = { ...stored, ...valuesOf(joined), name, bxhandle: stored.bxhandle }
  afterwards(() => refuseOtherLogo(db, businessId, Number(idOf(profile.logo))))
  afterwards(() => refuseLostSites(db, businessId, { before: stored, after: profile, uses: invoicesFrom }))
  return profile
}

/** An invoice prints the address and the GSTIN of the office that it comes from. */
const invoicesFrom = ({ locationCode, shiftCode }: Place): Record<string, Json> =>
  shiftCode ? {} : { invoices: { businessLocationId: locationCode } }

/** A logo stands on everything that the business prints. */
async function refuseOtherLogo(db: Db, businessId: number, id: number) {
  const [file] = await namedFiles(db, businessId, Number.isSafeInteger(id) ? [id] : [])
  if (!file || shownTypes.includes(file.type)) return
  throw new Refusal(422, `"${file.name}" cannot be printed as the logo. Choose a picture of the type JPEG, PNG, WebP or GIF.`)
}

/** Of a new entry; names that are stored already stay usable. */
function nameIn({ key: { id }, stored }: Edit): string {
  const problem = stored ? null : malformedName(id)
  if (problem) throw new Refusal(422, problem)
  return id
}

const foldersBefore = ({ before, businessId }: Edit['change']): FolderRow[] => Object.values(foldersOf(before.bsettings!, businessId))

function allTexts(value: unknown): string[] {
  if (typeof value === 'string') return [value]
  return typeof value === 'object' && value !== null ? Object.values(value).flatMap(allTexts) : []
}
