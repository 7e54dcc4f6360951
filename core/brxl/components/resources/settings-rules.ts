/** Who needs a field or an option: the rules, filters and links in the settings of a business that name it. */
import type { DataSourceDef, DoctypeArgs, FieldDef, FolderRow, TxnDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import type { ListReportConfig } from 'core/utils/vyx-reports-core'
import { isPlainObject, isPresent } from 'core/utils/vyx-utility/members'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { type ExprNode, listItems, literalText, parse, processNodes } from 'expressions/parse'
import { outsideCalls } from 'expressions/run/outside-calls'
import { folderRowOf, readSettings } from '../settings'
import { isWritten, writtenText } from '../written-texts'
import { elementNames, type FieldPlaces, type NamedField, namedFields, placesOf } from './named-fields'
import type { SavedFilter } from './saved-filters'

/** Labels, as a sentence says them: "Approve" in Leaves. */
export interface NamedRule {
  folder: string
  name: string
  /** It only shows or finds the values of a field, one choice as well as several. */
  takesSeveral?: true
}

interface Rule extends NamedRule {
  text: string
  /** The folder whose fields it names. */
  about: string
  /** The field that has the rule. */
  fieldId?: string
  /** Of a column that has the rule: its list. Rules of columns name those beside them as they are. */
  list?: FieldDef
  columnId?: string
  /** Of a link: the folder whose record is filled by the assignments. */
  fills?: string
}

/** Where definitions hold their rules. */
const fieldTexts = ['expr', 'dataExpr', 'readonlyExpr', 'visibleExpr', 'validExpr', 'overrideExpr', 'aggExpr', 'conditions']
const linkTexts = ['inputs', 'filters']
const txnTexts = ['conditions', 'permissions', 'sharedPermissions', 'actions']

/** The rules that a field or transaction holds itself, by their keys. */
export function rulesIn(definition: FieldDef | TxnDef): Record<string, string> {
  const keys = new Set([...fieldTexts, ...linkTexts, ...txnTexts])
  const texts = Object.entries(definition).map(([key, value]) => [key, keys.has(key) ? writtenText(value as string) : undefined])
  return Object.fromEntries(texts.filter(([, text]) => isWritten(text)))
}

/** The rules, filters and links that name a field, or one column of a list, also through a picker. Its own do not count. */
export function rulesWith(vyxDoctypes: VyxDoctypes, args: DoctypeArgs) {
  return (doctypeId: string, fieldId: string, columnId?: string): NamedRule[] => {
    const places = placesOf(vyxDoctypes, args)
    const isOwn = (rule: Rule) => rule.about === doctypeId && rule.fieldId === fieldId && (!columnId || rule.columnId === columnId)
    const isMeant = ({ folderId, field, column }: NamedField) =>
      folderId === doctypeId && field.id === fieldId && (!columnId || column?.id === columnId)
    const isUnique = ({ about, text }: Rule) => !columnId && about === doctypeId && uniqueFields(text).includes(fieldId)
    const rules = rulesOf(args)
      .filter((rule) => rule.text.includes(columnId ?? fieldId) && !isOwn(rule))
      .filter((rule) => read(places, rule).named.some(isMeant) || isUnique(rule))
    return columnId ? rules : [...rules, ...viewsWith(args)(doctypeId, fieldId)]
  }
}

/** The saved filters that ask for a value of a field. Without it they would find every record. */
export const viewsWith =
  (args: DoctypeArgs) =>
  (doctypeId: string, fieldId: string): NamedRule[] => {
    const views = Object.entries(readSettings<SavedFilter>(args, 'resources', 'filter'))
    const folder = folderRowOf(args, doctypeId)?.label ?? doctypeId
    return views
      .filter(([, view]) => view.doctypeId === doctypeId && holdsValue(valuesOf(view)[fieldId]))
      .map(([id, { title }]) => ({ folder, name: title || id, takesSeveral: true }))
  }

/** A saved view also keeps what was left empty. */
function holdsValue(value: unknown): boolean {
  return isPlainObject(value) ? Object.values(value).some(holdsValue) : isPresent(value) && String(value) !== ''
}

/**
 * The rules that compare a field of a data source with one of its options, or give it this option; fields that begin with it; and
 * what is shared with the partners of that group.
 */
export function rulesWithOption(vyxDoctypes: VyxDoctypes, args: DoctypeArgs) {
  return (sourceId: string, option: string): NamedRule[] => {
    const places = placesOf(vyxDoctypes, args)
    const isOffered = ({ datasource }: FieldDef) => datasource === sourceId
    const needs = (rule: Rule) => {
      const { named, statements } = read(places, rule)
      const offered = named.filter(({ field, column }) => isOffered(column ?? field) || (!column && field.recordDef?.some(isOffered)))
      return offered.length > 0 && literalsBeside(new Set(offered.map(({ node }) => node)), statements).has(option)
    }
    return [
      ...definitionsOf(args).filter(({ definition }) => isOffered(definition) && [definition.defaults].flat().includes(option)),
      ...(sourceId === 'partnerGroups' ? sharedWith(args, option) : []),
      ...rulesOf(args).filter((rule) => rule.text.includes(option) && needs(rule)),
    ]
  }
}

function sharedWith(args: DoctypeArgs, group: string): NamedRule[] {
  return Object.entries(readSettings<FolderRow>(args, 'folders', 'folder')).flatMap(([id, { label: folder = id, txn }]) =>
    Object.values(txn ?? {}).flatMap((each) => (each?.sharedGroups?.includes(group) ? { folder, name: each.label || each.id! } : [])),
  )
}

/** The rules that ask whether somebody belongs to a group. */
export function rulesWithGroup(args: DoctypeArgs) {
  return (group: string): NamedRule[] =>
    rulesOf(args).filter(({ text }) => {
      if (!text.includes(group)) return false
      const statements = parsed(withoutBraces(text))
      return literalsBeside(groupNames(statements), statements).has(group)
    })
}

/** The lists of groups in a text, and what loops call one of their entries. */
export function groupNames(statements: ExprNode[], lists = /(^|\.)(groups|envGroups)$/): Set<ExprNode> {
  const isList = (node?: ExprNode | ExprNode[]) => !Array.isArray(node) && node?.type === 'Identifier' && lists.test(node.value)
  const names = new Set<ExprNode>()
  processNodes(statements, (node, enclosing) => {
    if (node.type !== 'Identifier') return
    const loop = enclosing.find((each) => elementNames(each).includes(node.value.split('.')[0]))
    if (isList(node) || isList(loop?.right.value[0])) names.add(node)
  })
  return names
}

const withoutBraces = (text: string) => text.replaceAll(/\{[^{}]*\}/g, 'null')

function read(places: FieldPlaces, { text, about, list, fills }: Rule): { named: NamedField[]; statements: ExprNode[] } {
  // What stands in braces is filled in before the text is run.
  const statements = parsed(withoutBraces(text))
  const columns = columnsOf(list)
  const besideColumns: FieldPlaces = {
    ...places,
    fieldsOf: (id) => (id === about ? [...columns, ...places.fieldsOf(id)] : places.fieldsOf(id)),
  }
  const namedBeside = (nodes: ExprNode[]) =>
    namedFields(besideColumns, about, nodes).map((each) =>
      list && columns.includes(each.field) ? { ...each, field: list, column: each.field } : each,
    )
  if (fills === undefined) return { named: namedBeside(statements), statements }
  const [targets, values] = [statements.map(({ left }) => left), statements.map((each) => each.right ?? each)]
  const filled = targets.filter((target) => target !== undefined)
  return { named: [...namedBeside(values), ...namedFields(places, fills, filled)], statements }
}

const columnsOf = (list?: FieldDef): FieldDef[] => (list?.recordDef ?? []).filter(Boolean)

/** A text that cannot be read needs nothing. */
function parsed(text: string): ExprNode[] {
  try {
    return text.trim() ? parse(text) : []
  } catch {
    return []
  }
}

/** Constraints name their fields in quotes. */
function uniqueFields(text: string): unknown[] {
  if (!text.includes('cons.unique')) return []
  return outsideCalls(text).flatMap(({ name, args }) => (name === 'cons.unique' ? args : []))
}

/** The texts and numbers with which one of the names is compared, or which it gets. */
function literalsBeside(names: Set<ExprNode>, statements: ExprNode[]): Set<string> {
  const found = new Set<string>()
  processNodes(statements, (node) => {
    if (!node.left || node.value === 'and' || node.value === 'or') return
    const leaves: ExprNode[] = []
    processNodes([node], (leaf) => void leaves.push(leaf))
    if (!leaves.some((leaf) => names.has(leaf))) return
    for (const { type, value } of leaves) if (type === 'Operand') for (const each of textsOfLiteral(String(value))) found.add(each)
  })
  return found
}

function textsOfLiteral(literal: string): string[] {
  if (literal.startsWith('[')) return listItems(literal).map(String)
  return [literal.startsWith('"') ? literalText(literal) : literal]
}

function rulesOf(args: DoctypeArgs): Rule[] {
  const folders = readSettings<FolderRow>(args, 'folders', 'folder')
  const sources = readSettings<DataSourceDef>(args, 'resources', 'datasource')
  const views = readSettings<SavedFilter>(args, 'resources', 'filter')
  const reports = readSettings<ListReportConfig>(args, 'resources', 'report')
  return [
    ...Object.entries(folders).flatMap(([about, { label: folder = about, txn, constraints }]) => [
      ...Object.entries(txn ?? {}).flatMap(([id, each]) => textsIn(each, txnTexts, { about, folder, name: each?.label || id })),
      ...textsIn({ constraints }, ['constraints'], { about, folder, name: 'Constraints' }),
    ]),
    ...definitionsOf(args).flatMap(({ definition, ...place }) => [
      ...textsIn(definition, fieldTexts, place),
      ...textsIn(definition, linkTexts, { ...place, fills: definition.dest ?? '' }),
      // The filter of a data source is filled from the record that has the field.
      ...bracesIn(sources[String(definition.datasource)]?.filters).map((text) => ({ ...place, text })),
    ]),
    ...Object.entries(sources).flatMap(([id, source]) =>
      textsIn(source, ['filters'], { about: source.doctypeId ?? '', folder: 'Data sources', name: source.label || id }),
    ),
    ...Object.entries(views).flatMap(([id, view]) => {
      const about = view.doctypeId ?? ''
      return textsIn(view, ['brixel'], { about, folder: folders[about]?.label ?? about, name: view.title || id })
    }),
    ...Object.entries(reports).flatMap(([id, report]) =>
      [report, ...[report.config ?? []].flat()].flatMap((part) => {
        const place = { about: part.dataSource ?? '', folder: 'Reports', name: report.title || id }
        const shown = (part.projections?.cols ?? []).flatMap((column) => textsIn(column, ['expr'], { ...place, takesSeveral: true }))
        return [...textsIn(part, ['filters'], place), ...shown]
      }),
    ),
  ]
}

/** The fields that folders hold themselves, and the columns of their lists. */
function definitionsOf(args: DoctypeArgs): (Omit<Rule, 'text'> & { definition: FieldDef })[] {
  return Object.entries(readSettings<FolderRow>(args, 'folders', 'folder')).flatMap(([about, { label: folder = about, customField }]) =>
    Object.entries(customField ?? {}).flatMap(([fieldId, field]) => {
      if (!field) return []
      const place = { about, folder, fieldId, name: field.label || fieldId }
      const columns = columnsOf(field).map((definition) => {
        const { id: columnId, label = columnId } = definition
        // Stored lists may lack their ids.
        return { ...place, name: `${place.name}: ${label}`, list: { ...field, id: fieldId }, columnId, definition }
      })
      return [{ ...place, definition: field }, ...columns]
    }),
  )
}

function textsIn(definition: object | null, keys: string[], place: Omit<Rule, 'text'>): Rule[] {
  const texts = keys.map((key) => writtenText((definition as Record<string, string> | null)?.[key]))
  return texts.filter(isWritten).map((text) => ({ ...place, text }))
}

const bracesIn = (text?: string | null): string[] => [...(text ?? '').matchAll(/\{([^{}]+)\}/g)].map(([, name]) => name!)
