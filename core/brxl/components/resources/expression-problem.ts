/** Whether an expression can be read, and names only what its records have. */

import { undeclaredValues } from 'core/brxl/templates/folders/starter-folders/undeclared-values'
import type { DoctypeArgs, FieldDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { type ExprNode, parse } from 'expressions/parse'
import { reasonOf } from './stored-definitions'

/** Columns of the tables, and what a record has without a field. */
const columns = [
  'id',
  'type',
  'name',
  'txnDate',
  'createdBy',
  'createdByUserName',
  'creationDate',
  'lastModified',
  'ownerBusinessId',
  'attributes',
  'systemGroup',
]

/** Names with a meaning of their own. */
const ownNames = ['userInput', 'setVal', 'nextVal', 'envGroups', 'envAddressbookId']

const ofEmployee = ['id', 'employeeId', 'userId', 'businessId', 'groups', 'role', 'timezone', 'loginName', 'loginCountryId']

/**
 * A sentence for the user about the first thing that is wrong with a text, or null. `doctypeIds` are the folders whose fields it
 * may name. What the stored text names stays allowed.
 */
export function expressionProblem(vyxDoctypes: VyxDoctypes, args: DoctypeArgs) {
  return (doctypeIds: string[], text: string, stored = ''): string | null => {
    if (!text.trim()) return null
    const tree = read(text)
    if (typeof tree === 'string') return tree
    const before = read(stored)
    const known = new Set([...columns, ...ownNames, ...namesIn(doctypeIds), ...(typeof before === 'string' ? [] : namesOf(before))])
    const unknown = namesOf(tree).find((name) => !known.has(name) && !known.has(firstStep(name)))
    return unknown === undefined ? null : `Invalid field name: '${unknown}'`
  }

  function namesIn(doctypeIds: string[]): string[] {
    const user = [...ofEmployee, ...Object.keys(args.env ?? {})].map((name) => `env.employee.${name}`)
    const fields = doctypeIds.flatMap(
      (id) =>
        vyxDoctypes
          .queryDoctype(args)<FieldDef[]>(id, [{ fields: 1 }], [[{ selTxn: 'brixel' }]])
          ?.map((field) => field.id!) ?? [],
    )
    const others = doctypeIds.flatMap((id) => undeclaredValues[id] ?? []).map((path) => path.split('.').at(-1)!)
    return [...user, ...fields, ...others]
  }
}

/** The tree, or why there is none. What stands in braces is filled in before the text is run. */
function read(text: string): ExprNode[] | string {
  const filled = text.replaceAll(/\{[^{}]*\}/g, 'null')
  try {
    return filled.trim() ? parse(filled) : []
  } catch (failure) {
    return reasonOf(failure)
  }
}

const firstStep = (path: string) => /^[^.[]*/.exec(path)![0]

/** The names that a text reads and does not make itself: the first step of each path, of the user one more. */
function namesOf(statements: ExprNode[]): string[] {
  const read = new Set<string>()
  const made = new Set<string>()
  for (const statement of statements) visit(statement, new Set())
  return [...read].filter((name) => !made.has(name))

  function visit(node: ExprNode, bound: ReadonlySet<string>) {
    if (node.type === 'Identifier') name(node.value, bound)
    else if (node.type === 'AssignmentOperator') {
      visit(node.right, bound)
      made.add(firstStep(node.left.value))
    } else if (node.type === 'Function') visitArguments(node.right.value, bound)
    else for (const side of [node.left, node.right]) if (side) visit(side, bound)
  }

  function visitArguments(given: (ExprNode | ExprNode[])[], bound: ReadonlySet<string>) {
    const [, names] = given
    const inner = Array.isArray(names) ? new Set([...bound, ...names.map(({ value }) => String(value))]) : bound
    for (const [at, argument] of given.entries()) {
      if (!Array.isArray(argument)) visit(argument, bound)
      else if (at > 1) for (const statement of argument) visit(statement, inner)
    }
  }

  function name(path: string, bound: ReadonlySet<string>) {
    const first = firstStep(path)
    if (bound.has(first)) return
    if (first !== 'env') read.add(first)
    else if (path.startsWith('env.employee.')) read.add(path.split(/[.[]/).slice(0, 3).join('.'))
  }
}
