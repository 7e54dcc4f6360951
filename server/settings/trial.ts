/** Settings are tried before they are stored: one text that cannot be read would close its folder for everybody. */
import { expressionsOf } from 'core/brxl/components/per-library'
import {
  askFolder,
  compiledFolder,
  type DoctypeArgs,
  expressionProblem,
  type FieldDef,
  type FolderRow,
  reasonOf,
  rulesIn,
  type TextUse,
  type TxnDef,
  useOfText,
  type VyxDoctypes,
  writtenText,
} from 'core/lib/vyx-doctypes'
import { fillFilterText } from 'core/utils/vyx-expression/placeholders'
import { checkTemplate, type TemplateKind } from 'core/utils/vyx-template'
import { parse } from 'expressions/parse'
import { outsideCalls } from 'expressions/run/outside-calls'
import { longestFilter } from 'server/records/filters'
import { readCondition } from 'server/records/rights'
import { Refusal } from 'server/refusal'
import { entryOf, folderKey } from './tree'

/** Composes the folder, compiles its texts and asks for its transactions, with a record and without one, for its owner and for partners. */
export function refuseBrokenFolder(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string) {
  const { label, constraints, txn } = entryOf<FolderRow>(args.bsettings ?? {}, folderKey(args.businessId!, folderId)) ?? {}
  try {
    for (const selTxn of ['create', 'edit', 'filter']) compiledFolder(doctypes, args)(folderId, selTxn)
    for (const shared of [false, true]) {
      for (const row of [null, { id: 1, attributes: { customFields: {} } }]) {
        askFolder(doctypes, { ...args, shared }, folderId, 'permittedTxns', { row })
      }
    }
    const actions = Object.values(txn ?? {}).map((each) => writtenText(each?.actions))
    for (const text of [constraints, ...actions]) refuseUnreadable(doctypes, args, folderId, text)
  } catch (failure) {
    throw new Refusal(422, `The folder "${label ?? folderId}" could not be opened any more. ${reasonOf(failure)}`)
  }
}

/**
 * Refuses new rules that write, or name what there is not: they would be wrong for every record, and nobody would know why. What
 * is copied into a new folder was looked at where it came from.
 */
export function refuseUnknownNames(doctypes: VyxDoctypes, before: DoctypeArgs, after: DoctypeArgs, folderId: string) {
  const [old, row] = [before, after].map((args) => entryOf<FolderRow>(args.bsettings ?? {}, folderKey(args.businessId!, folderId)))
  if (!old || !row) return
  for (const key of ['customField', 'txn'] as const) {
    for (const [id, definition] of Object.entries(row[key] ?? {})) {
      const stored = old[key]?.[id]
      if (!definition || definition === stored) continue
      refuseNamesIn(definition, stored)
      const { recordDef: columns = [] } = definition as FieldDef
      const beside = (columns ?? []).map((column) => column.id!)
      for (const column of columns ?? []) {
        refuseNamesIn(
          column,
          (stored as FieldDef | null)?.recordDef?.find((each) => each.id === column.id),
          beside,
        )
      }
    }
  }

  function refuseNamesIn(definition: FieldDef | TxnDef, stored: FieldDef | TxnDef | null | undefined, beside: string[] = []) {
    const known = rulesIn(stored ?? {})
    const folders = [folderId, (definition as FieldDef).dest ?? ''].filter(Boolean)
    for (const [key, text] of Object.entries(rulesIn(definition))) {
      // The columns of a list name each other as they are, and a total adds up the folder's list.
      const names = key === 'aggExpr' ? [...beside, `${folderId}List`] : beside
      if (text !== known[key]) refuseWrongText(doctypes, after, folders, text, { stored: known[key], use: useOfText(key), names })
    }
  }
}

/** What the stored text names stays allowed. */
export function refuseWrongText(
  doctypes: VyxDoctypes,
  args: DoctypeArgs,
  folderIds: string[],
  text: string,
  { stored, ...purpose }: { stored?: string; use: TextUse; names?: string[] },
) {
  const problem = expressionProblem(doctypes, args)(folderIds, text, stored, purpose)
  if (!problem) return
  const [, name] = /^Invalid field name: '(.*)'$/.exec(problem) ?? []
  const { label = folderIds[0] } = entryOf<FolderRow>(args.bsettings ?? {}, folderKey(args.businessId!, folderIds[0])) ?? {}
  throw new Refusal(422, name ? `There is no "${name}"${name.startsWith('env.') ? '' : ` in ${label}`}.` : problem)
}

/** Everybody waits while it is read, and again whenever its folder opens. */
export function refuseLongRule(text: unknown) {
  if (typeof text === 'string' && text.length > longestFilter)
    throw new Refusal(422, `A rule may have up to ${longestFilter.toLocaleString('en')} letters.`)
}

/** A text with a half sentence, such as "name ==". */
export function refuseUnreadableFilter(filter: string) {
  refuseLongRule(filter)
  try {
    parse(fillFilterText(filter, () => 1))
  } catch (failure) {
    throw new Refusal(422, `The filter cannot be read. ${reasonOf(failure, filter)}`)
  }
}

/** What a record may put in the place of braces: by the type of the field that is named there. */
const samples = [1, 'x', [1], ['x'], true]
const mostTrials = 1000
/** In letters, over all trials. */
const mostTried = 1_000_000

/** Tries the filter of a data source as a condition of the database. Its pickers fill the braces from the open record. */
export function refuseUnusableFilter(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, filter: string) {
  const names = [...new Set([...filter.matchAll(/\{([^{}\n]+)\}/g)].map(([, name]) => name.trim()))]
  const trials = samples.length ** names.length
  const tried = Math.min(trials, mostTrials, Math.ceil(mostTried / filter.length))
  let reason = ''
  for (let trial = 0; trial < tried; trial++) {
    const sampleOf = (name: string) => samples[Math.floor(trial / samples.length ** names.indexOf(name.trim())) % samples.length]
    try {
      readCondition(doctypes, args, folderId, fillFilterText(filter, sampleOf))
      return
    } catch (failure) {
      reason ||= reasonOf(failure, filter)
    }
  }
  // So many braces cannot all be tried: what is left may fit.
  if (trials === tried) throw new Refusal(422, `The filter cannot be used. ${reason}`)
}

/** Refuses a text that has no meaning in the folder. */
function refuseUnreadable(doctypes: VyxDoctypes, args: DoctypeArgs, doctypeId: string, text: unknown) {
  if (typeof text !== 'string' || text.trim() === '') return
  const fields = askFolder<FieldDef[]>(doctypes, args, doctypeId, 'fields', { selTxn: 'brixel' }) ?? []
  expressionsOf(doctypes).transpile({ doctypeId, fields }, args)({ expr: text })
  for (const { name, args: values } of outsideCalls(text)) {
    // The check of a number is a text of its own.
    if (name === 'seq.nextval') refuseUnreadable(doctypes, args, doctypeId, values[1])
  }
}

export function refuseTemplate(name: string, kind: TemplateKind, text: unknown) {
  if (text === undefined || text === null) return
  if (typeof text !== 'string') throw new Refusal(400, `${name} must be a text.`)
  const fault = checkTemplate(kind, text)
  if (fault) throw new Refusal(422, `${name} cannot be shown. Line ${fault.line}: ${fault.message}`)
}
