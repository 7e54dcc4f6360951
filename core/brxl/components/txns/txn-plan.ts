/** What a folder's settings say about one of its transactions, read once per version of the settings. */
import { askFolder } from 'core/brxl/components/ask-folder'
import type { ClientConfig, DoctypeArgs, FieldDef, TxnDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { type ExprNode, literalNumber, literalText, parse, processNodes, quotedText, toExprString } from 'expressions/parse'
import { keptPerSettings } from '../settings'
import { isWritten, writtenText } from '../written-texts'

interface Folder {
  args: DoctypeArgs
  id: string
}

type Row = { attributes?: object }

export interface TxnPlan {
  txnId: string
  label: string
  /** Built-in transactions, and those that open the record's form, take its fields; others take what their actions ask for. */
  takesForm: boolean
  /** The assignments to run on the record. What the user is asked for is read from `userInput`. */
  actions?: string
  assigned: Assignment[]
  /** Moves the record on: it stores what it assigns and the input that it asks for, and computes nothing anew. */
  isStep: boolean
  /** It does more than its actions tell, such as making an employee of an applicant. */
  doesMore: boolean
  /** Why its assignments cannot be read. It cannot run then, and stands in nobody's way. */
  fault?: string
}

interface Assignment {
  fieldId: string
  isAsked: boolean
  /** A loop changes the lines of the list, which others may change as well. */
  inLines?: boolean
  /** Where the value is written in the text. */
  constant?: unknown
  /** The next one of a sequence, whatever was entered. */
  isNumber?: boolean
}

const forms = ['create', 'edit']
const askedNames = ['userInput', 'setVal']

const kept = keptPerSettings<Map<string, TxnPlan>>()
const keptComputed = keptPerSettings<ReadonlySet<string>>()

/** Nothing for a transaction that the folder does not have. */
export function txnPlan(doctypes: VyxDoctypes, folder: Folder, txnId: string): TxnPlan | undefined {
  return txnPlans(doctypes, folder).get(txnId)
}

function txnPlans(doctypes: VyxDoctypes, { args, id }: Folder): Map<string, TxnPlan> {
  return kept(args, id, () => {
    const ask = doctypes.queryDoctype(args)
    const txns = ask<TxnDef[]>(id, [{ txns: 1 }]) ?? []
    const form = ask<ClientConfig>(id, [{ clientConfig: 1 }])?.partials.edit
    return new Map(txns.map((txn) => [txn.id, planOf(txn, id, form)]))
  })
}

/** These store the record, and nothing else. */
const storing = ['vyx_apply_txn_batchexpr', 'vyx_docs_txn_edit', 'vyx_tracking_txn_edit']

function planOf(txn: TxnDef, folderId: string, form?: string): TxnPlan {
  const { id: txnId, label, system, txnClientHandler, txnServerHandler, actions: stored } = txn
  const text = writtenText(stored)
  const { actions, assigned, fault } = isWritten(text) ? readActions(text, folderId) : { assigned: [] }
  const isStep = !forms.includes(txnId) && assigned.some(({ isAsked }) => !isAsked)
  const takesForm = system === true || (form !== undefined && txnClientHandler === form)
  const doesMore = Boolean(txnServerHandler) && !storing.includes(txnServerHandler!)
  return { txnId, label: label || txnId, takesForm, actions, assigned, isStep, doesMore, fault }
}

function readActions(text: string, folderId: string): Pick<TxnPlan, 'actions' | 'assigned' | 'fault'> {
  try {
    return writeOut(parse(text), folderId)
  } catch (failure) {
    return { assigned: [], fault: (failure as Error).message }
  }
}

/** The words that stand for input and numbers are written out, so that the text can run as one. */
function writeOut(statements: ExprNode[], folderId: string): Pick<TxnPlan, 'actions' | 'assigned'> {
  const assigned = statements.flatMap((statement): Assignment[] => {
    if (statement.type !== 'AssignmentOperator') return changedLists(statement)
    const field = statement.left.value
    const { right } = statement
    const isAsked = right.type === 'Identifier' && askedNames.includes(right.value)
    if (isAsked) right.value = `userInput.${field}`
    if (right.type === 'Identifier' && right.value === 'nextVal') {
      statement.right = parse(`seq.nextval(${quotedText(`${folderId}.${field}`)})`)[0]
    }
    const isNumber = statement.right.type === 'Function' && statement.right.value === 'seq.nextval'
    return [{ fieldId: firstName(field), isAsked, isNumber, ...(right.type === 'Operand' && { constant: constantOf(right) }) }]
  })
  return { actions: toExprString(statements), assigned }
}

/** The lists of which a statement changes lines: `map(lines, [line], line.serial = 1)`. */
function changedLists(statement: ExprNode): Assignment[] {
  const found: Assignment[] = []
  processNodes([statement], (node, enclosing) => {
    if (node.type !== 'AssignmentOperator') return
    let name = firstName(node.left.value)
    for (const { right } of enclosing) {
      const [list, names] = right.value as [ExprNode, ExprNode[]]
      if (Array.isArray(names) && names.some(({ value }) => value === name)) name = listName(list)
    }
    found.push({ fieldId: name, isAsked: false, inLines: true })
  })
  return found
}

/** A filtered list has the lines of the whole one. */
function listName(list: ExprNode): string {
  if (list.type === 'Function' && list.value === 'filter') return listName(list.right.value[0] as ExprNode)
  return list.type === 'Identifier' ? firstName(list.value) : ''
}

const firstName = (path: string) => path.split(/[.[]/)[0]

function constantOf({ value = '' }: ExprNode): unknown {
  const literal = String(value)
  if (literal.startsWith('"')) return literalText(literal)
  return { true: true, false: false, null: null }[literal] ?? literalNumber(literal)
}

interface Step extends Pick<TxnPlan, 'txnId' | 'label' | 'doesMore'> {
  constant?: unknown
}

/** The steps that assign the field. It changes only through them. */
export function stepsOfField(doctypes: VyxDoctypes, folder: Folder, id: string): Step[] {
  return [...txnPlans(doctypes, folder).values()]
    .filter(({ isStep }) => isStep)
    .flatMap(({ txnId, label, doesMore, assigned }) =>
      assigned
        .filter((each) => !each.isAsked && !each.inLines && each.fieldId === id)
        .map(({ constant }) => ({ txnId, label, doesMore, constant })),
    )
}

/** The fields to which the actions of any transaction give a value. */
export const fieldsOfActions =
  (doctypes: VyxDoctypes, args: DoctypeArgs) =>
  (id: string): ReadonlySet<string> =>
    new Set([...txnPlans(doctypes, { args, id }).values()].flatMap(({ assigned }) => assigned.map(({ fieldId }) => fieldId)))

/** A new record may begin where a mere step of its maker would take it: administrators enter approved leaves. */
export function mayBeginAhead(steps: Step[], permitted: ReadonlySet<string>, leadsThere: (constant: unknown) => boolean = () => true) {
  return steps.some(
    ({ txnId, doesMore, constant }) => permitted.has(txnId) && !doesMore && (constant === undefined || leadsThere(constant)),
  )
}

const keptClosed = keptPerSettings<{ field: FieldDef; steps: Step[] }[]>()

/**
 * The paths of the fields that the form of a record keeps closed, because only steps change them or its transaction numbers them. A
 * new record is asked with the values with which it was opened.
 */
export function closedBySteps(doctypes: VyxDoctypes, args: DoctypeArgs) {
  return (id: string, txnId: 'create' | 'edit', row: Row, opened: Row): Set<string> => {
    const closed = keptClosed(args, `${id}/${txnId}`, () => fieldsOfSteps(doctypes, { args, id }, txnId))
    const isClosed = ({ field, steps }: (typeof closed)[number]) => {
      if (txnId === 'edit') return true
      const { id: fieldId = '' } = field
      const customFields = { ...valuesOf(row), [fieldId]: valuesOf(opened)[fieldId] }
      const beginning = { ...row, attributes: { ...row.attributes, customFields } }
      const permitted = askFolder<TxnDef[]>(doctypes, args, id, 'permittedTxns', { row: beginning }) ?? []
      return !mayBeginAhead(steps, new Set(permitted.map((txn) => txn.id)))
    }
    return new Set(closed.filter(isClosed).map(({ field }) => fieldPath(field)))
  }
}

/** Without those that the folder computes, or that the transaction assigns itself, but for the numbers that it gives. */
function fieldsOfSteps(doctypes: VyxDoctypes, folder: Folder, txnId: string) {
  const fields = askFolder<FieldDef[]>(doctypes, folder.args, folder.id, 'fields', { selTxn: 'view' }) ?? []
  const computed = computedFields({ ...folder, fields })
  const own = new Map(txnPlan(doctypes, folder, txnId)?.assigned.map(({ fieldId, isNumber }) => [fieldId, isNumber]))
  return fields.flatMap((field): { field: FieldDef; steps: Step[] }[] => {
    const { id = '' } = field
    if (own.get(id)) return [{ field, steps: [] }]
    if (computed.has(id) || own.has(id)) return []
    const steps = stepsOfField(doctypes, folder, id)
    return steps.length ? [{ field, steps }] : []
  })
}

/** The fields that the folder's own texts compute. */
export function computedFields({ args, id, fields }: Folder & { fields: FieldDef[] }): ReadonlySet<string> {
  return keptComputed(args, id, () => new Set(fields.flatMap(assignedByField)))
}

function assignedByField(field: FieldDef): string[] {
  if (!isWritten(field.expr)) return []
  const assigned = [field.id ?? '']
  processNodes(parse(field.expr), (node) => {
    if (node.type === 'AssignmentOperator') assigned.push(firstName(node.left.value))
  })
  return assigned
}
