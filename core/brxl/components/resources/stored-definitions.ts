/** Checks and rules for field and transaction definitions on their way into the settings. */
import { askFolder } from 'core/brxl/components/ask-folder'
import type { DoctypeArgs, FieldDef, TxnDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { forbiddenKeys } from 'core/utils/vyx-utility/members'
import { recordMembers } from 'core/utils/vyx-utility/records'
import { parseFault } from 'expressions/parse'
import { reservedWords } from 'expressions/parse/grammar'
import { undeclaredValues } from '../../templates/folders/starter-folders/undeclared-values'
import { expressionsOf } from '../per-library'
import { folderRowOf } from '../settings'
import { txnPostValue } from '../txns/txn-editor'
import { isWritten, writtenText } from '../written-texts'
import { getDataSources } from './data-sources'
import { storedKeys } from './field-storing'
import { defaultsOfType } from './resource-definitions'

export type SettingType = 'field' | 'txn'
type Definition = FieldDef | TxnDef
type Problem = string | null

/** Names that no text could read as a field. */
export const unreadableNames = new Set<unknown>([...reservedWords, ...forbiddenKeys, 'env', 'envGroups', 'envAddressbookId'])

const fieldTexts = {
  expr: 'The text that computes the value',
  dataExpr: 'The text that gives the options',
  readonlyExpr: 'The read-only rule',
  visibleExpr: 'The visibility rule',
  validExpr: 'The validity rule',
  aggExpr: 'The text of the total',
  overrideExpr: 'The override rule',
  inputs: 'The text of the inputs',
  filters: 'The filter',
  conditions: 'The text of the conditions',
}

/** No form offers them, so a form that does not send them leaves them alone. */
const withoutForm = ['aggExpr']

/** The same for what only some forms offer. */
const decidedWhenSent = [...withoutForm, 'template']

const txnTexts = {
  conditions: 'The text of the conditions',
  permissions: 'The text of the permissions',
  sharedPermissions: 'The text of the shared permissions',
  actions: 'The text of the actions',
}

/** A sentence for the user about the first thing that is wrong with a definition, or null. One bad text would stop its whole folder. */
export function definitionProblem(vyxDoctypes: VyxDoctypes, args: DoctypeArgs) {
  return (doctypeId: string, settingType: SettingType, definition: Definition): Problem => {
    const checks = definitionChecks(vyxDoctypes, args, doctypeId)
    const { customField, txn } = folderRowOf(args, doctypeId) ?? {}
    if (settingType === 'txn') return checks.name(definition, txn) ?? checks.texts(definition, txnTexts)
    const stored = vyxUtility.getObjectValueByKey<FieldDef>(customField, [definition.id ?? ''])
    return (
      checks.name(definition, customField) ?? (stored ? null : checks.taken(definition)) ?? checks.field(definition as FieldDef, stored)
    )
  }
}

/**
 * The definition to store. What an editor of this kind decides comes from `posted` alone, everything else stays as it is
 * stored: a seeded field keeps its options when it is only moved.
 */
export function keepUnlistedKeys<Kind extends Definition>(settingType: SettingType, stored: Kind | null | undefined, posted: Kind): Kind {
  const listed = new Set(settingType === 'txn' ? txnKeys() : storedKeys((posted as FieldDef).type))
  const isDecided = (key: string) => listed.has(key) || (decidedWhenSent.includes(key) && Object.hasOwn(posted, key))
  const decided = Object.entries(posted).filter(([key]) => isDecided(key))
  const kept = Object.entries(stored ?? {}).filter(([key]) => !isDecided(key))
  return Object.fromEntries([...decided, ...kept]) as Kind
}

/** What is stored of a transaction always has all keys. */
function txnKeys(): string[] {
  return Object.keys(txnPostValue({})({ doctypeId: '' }))
}

function definitionChecks(vyxDoctypes: VyxDoctypes, args: DoctypeArgs, doctypeId: string) {
  const fields = askFolder<FieldDef[]>(vyxDoctypes, args, doctypeId, 'fields', { selTxn: 'brixel' }) ?? []
  const transpile = expressionsOf(vyxDoctypes).transpile({ doctypeId, fields }, args)

  const texts = (definition: Definition, names: Record<string, string>): Problem =>
    firstProblem(Object.entries(names), ([key, name]) =>
      textProblem(name, writtenText((definition as Record<string, string>)[key]), transpile),
    )

  const field = (definition: FieldDef, stored: FieldDef | null | undefined): Problem =>
    typeProblem(definition) ??
    sourceProblem(args, definition) ??
    texts(definition, pickKeys(fieldTexts, [...storedKeys(definition.type), ...withoutForm])) ??
    firstProblem(definition.recordDef ?? [], (column) => {
      const before = stored?.recordDef?.find((each) => each?.id === column.id)
      const problem = nameProblem(column, before) ?? field(column, before)
      return problem && `Column "${column.label || column.id || ''}": ${problem}`
    })

  const name = (definition: Definition, known?: Record<string, unknown>) =>
    nameProblem(definition, vyxUtility.getObjectValueByKey(known, [definition.id ?? '']))

  /** Of a new field: the folder has a value of this name already, which rules would then mean. */
  const taken = ({ id = '' }: Definition): Problem => {
    const undeclared = (undeclaredValues[doctypeId] ?? []).map((path) => path.split(/[.[]/)[2])
    const isTaken = [...recordMembers, 'status', ...undeclared].includes(id) || fields.some((each) => each.id === id)
    return isTaken ? `"${id}" is taken. Choose another name.` : null
  }

  return { name, taken, field, texts }
}

/** Only the texts that a field of this type has. */
function pickKeys(names: Record<string, string>, keys: string[]): Record<string, string> {
  return Object.fromEntries(Object.entries(names).filter(([key]) => keys.includes(key)))
}

/** A sentence for the user when nothing new can have this name, or null. */
export const malformedName = (id: string): Problem =>
  /^[A-Za-z_]\w*$/.test(id) ? null : `"${id}" cannot be a name. Use letters, digits and "_", and no digit first.`

function nameProblem({ id, label }: Definition, stored: unknown): Problem {
  if (!id) return 'The name is missing.'
  // Names that are stored already stay usable, whatever they are.
  const malformed = stored ? null : malformedName(id)
  if (malformed) return malformed
  if (!stored && unreadableNames.has(id)) return `"${id}" has a meaning of its own in rules. Choose another name.`
  return label?.trim() ? null : `The display name of "${id}" is missing.`
}

function typeProblem({ type }: FieldDef): Problem {
  return defaultsOfType(type) ? null : `There is no field type "${type ?? ''}".`
}

function sourceProblem(args: DoctypeArgs, { datasource }: FieldDef): Problem {
  if (typeof datasource !== 'string' || datasource === '') return null
  return Object.hasOwn(getDataSources(args), datasource) ? null : `There is no data source "${datasource}".`
}

function textProblem(name: string, text: unknown, transpile: (params: { expr: string }) => unknown): Problem {
  if (!isWritten(text)) return null
  try {
    transpile({ expr: text })
    return null
  } catch (failure) {
    return `${name} cannot be read. ${reasonOf(failure, text)}`
  }
}

/** Why a text cannot be used, for who wrote it. */
export function reasonOf(failure: unknown, text = ''): string {
  const message = String((failure as Error)?.message ?? failure)
  return parseFault(message, text) ?? message
}

function firstProblem<Element>(list: Element[], problemOf: (element: Element) => Problem): Problem {
  for (const element of list) {
    const problem = problemOf(element)
    if (problem) return problem
  }
  return null
}
