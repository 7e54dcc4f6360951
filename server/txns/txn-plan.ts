/** What a folder's settings say about one of its transactions, read once per version of the settings. */
import { keptPerSettings } from 'core/brxl/components/settings'
import { isWritten } from 'core/brxl/components/written-texts'
import { type ClientConfig, type FieldDef, type TxnDef, type VyxDoctypes, writtenText } from 'core/lib/vyx-doctypes'
import { type ExprNode, literalNumber, literalText, parse, processNodes, quotedText, toExprString } from 'expressions/parse'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'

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
    return [{ fieldId: firstName(field), isAsked, ...(right.type === 'Operand' && { constant: constantOf(right) }) }]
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

interface Step extends Pick<TxnPlan, 'txnId' | 'doesMore'> {
  constant?: unknown
}

/** The steps that assign the field. It changes only through them. */
export function stepsOfField(doctypes: VyxDoctypes, folder: Folder, id: string): Step[] {
  return [...txnPlans(doctypes, folder).values()]
    .filter(({ isStep }) => isStep)
    .flatMap(({ txnId, doesMore, assigned }) =>
      assigned
        .filter((each) => !each.isAsked && !each.inLines && each.fieldId === id)
        .map(({ constant }) => ({ txnId, doesMore, constant })),
    )
}

/** The fields that the folder's own texts compute. */
export function computedFields({ args, id, fields }: Folder): ReadonlySet<string> {
  return keptComputed(args, id, () => new Set(fields.flatMap(assignedByField)))
}

function assignedByField(field: FieldDef): string[] {
  if (!isWritten(field.expr)) return []
  const assigned = [fieldId(field)]
  processNodes(parse(field.expr), (node) => {
    if (node.type === 'AssignmentOperator') assigned.push(firstName(node.left.value))
  })
  return assigned
}
