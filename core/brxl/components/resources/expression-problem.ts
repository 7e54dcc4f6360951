/** Whether an expression can be read, does no more than it is there for, and names only what there is. */

import { undeclaredValues } from 'core/brxl/templates/folders/starter-folders/undeclared-values'
import type { DoctypeArgs, FieldDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { isFunction, isOwnName } from 'core/utils/vyx-expression'
import { recordMembers } from 'core/utils/vyx-utility/records'
import { fnTable } from 'expressions/compile/sql/functions'
import { type ExprNode, literalText, parse, processNodes, writesOfRule } from 'expressions/parse'
import { readSettings } from '../settings'
import { placesOf } from './named-fields'
import { defaultsOfType } from './resource-definitions'
import { reasonOf } from './stored-definitions'
import { unknownGroups, unknownOptions } from './unknown-options'

/** A rule asks the record, a search the database. A value is computed, actions write, and inputs fill a record of another folder. */
export type TextUse = 'rule' | 'search' | 'value' | 'actions' | 'inputs'

interface Purpose {
  use?: TextUse
  /** Further names that the text may read. */
  names?: string[]
  /** Those that there are, for who writes by hand and mistypes one. Other rules may come before their group. */
  groups?: string[]
}

/** What the texts of fields and transactions are for, by their keys. All others compute a value. */
const uses: Record<string, TextUse> = {
  ...{ readonlyExpr: 'rule', visibleExpr: 'rule', validExpr: 'rule' },
  ...{ conditions: 'rule', permissions: 'rule', sharedPermissions: 'rule' },
  ...{ actions: 'actions', inputs: 'inputs', filters: 'inputs' },
}

export const useOfText = (key: string): TextUse => uses[key] ?? 'value'

/** Names with a meaning of their own. */
const ownNames = ['userInput', 'setVal', 'nextVal', 'envGroups', 'envAddressbookId']

const ofEmployee = ['id', 'employeeId', 'userId', 'businessId', 'groups', 'role', 'timezone', 'loginName', 'loginCountryId']

const writesInRule = 'One "=" writes a value. Write "==" to compare.'

/**
 * A sentence for the user about the first thing that is wrong with a text, or null. `doctypeIds` are the folders whose fields it
 * may name. What the stored text names stays allowed.
 */
export function expressionProblem(vyxDoctypes: VyxDoctypes, args: DoctypeArgs) {
  return (doctypeIds: string[], text: string, stored = '', { use = 'value', names = [], groups }: Purpose = {}): string | null => {
    if (!text.trim()) return null
    const tree = read(text)
    if (typeof tree === 'string') return tree
    const places = placesOf(vyxDoctypes, args)
    const fields = doctypeIds.flatMap((id) => places.fieldsOf(id))
    const isRule = use === 'rule' || use === 'search'
    const isOwn = isOwnName(fields)
    if (isRule && writesOfRule(tree, (name) => isOwn(name) && !names.includes(name)).length > 0) return writesInRule

    const before = read(stored)
    const others = doctypeIds.flatMap((id) => undeclaredValues[id] ?? []).map((path) => path.split('.').at(-1)!)
    const user = [...ofEmployee, ...Object.keys(args.env ?? {})].map((name) => `env.employee.${name}`)
    const known = new Set([...recordMembers, ...ownNames, ...user, ...fields.map(({ id }) => id!), ...others, ...names])
    const problemsIn = (statements: ExprNode[]) => [
      ...namesOf(statements, use !== 'value')
        .filter((name) => !known.has(name) && !known.has(firstStep(name)))
        .map((name) => `Invalid field name: '${name}'`),
      ...unknownCalls(args, statements, use),
      ...(groups ? unknownGroups(groups, statements) : []),
      ...(use === 'inputs' ? [] : unknownOptions(places, doctypeIds[0] ?? '', statements)),
      ...(use === 'rule'
        ? bareValues(statements.at(-1), (name) => (names.includes(name) ? undefined : fields.find(({ id }) => id === name)))
        : []),
    ]
    const allowed = new Set(typeof before === 'string' ? [] : problemsIn(before))
    return problemsIn(tree).find((problem) => !allowed.has(problem)) ?? null
  }
}

/** The tree, or why there is none. What stands in braces is filled in before the text is run. */
function read(text: string): ExprNode[] | string {
  const filled = text.replaceAll(/\{[^{}]+\}/g, (braces) => '1'.padEnd(braces.length))
  try {
    return filled.trim() ? parse(filled) : []
  } catch (failure) {
    return reasonOf(failure, filled)
  }
}

/** Sentences about functions and number sequences that do not exist. */
function unknownCalls(args: DoctypeArgs, statements: ExprNode[], use: TextUse): string[] {
  const found: string[] = []
  processNodes(statements, (node) => {
    if (node.type !== 'Function') return
    const isKnown = use === 'search' ? Object.hasOwn(fnTable, node.value) : isFunction(node.value)
    if (!isKnown) found.push(`There is no function "${node.value}"${use === 'search' ? ' in filters' : ''}.`)
    const [first] = node.right.value
    if (!node.value.startsWith('seq.') || Array.isArray(first) || !first?.value) return
    const sequence = literalText(String(first.value))
    if (!Object.hasOwn(readSettings(args, 'resources', 'sequence'), sequence)) found.push(`There is no sequence "${sequence}".`)
  })
  return found
}

/** Sentences about fields that stand in a rule in the place of a comparison: it would hold for no record. */
function bareValues(node: ExprNode | undefined, fieldNamed: (name: string) => FieldDef | undefined): string[] {
  if (node?.type === 'Operator' && ['and', 'or'].includes(node.value)) {
    return [node.left, node.right].flatMap((side) => bareValues(side, fieldNamed))
  }
  const type = node?.type === 'Identifier' ? fieldNamed(node.value)?.type : undefined
  if (type === 'switch' || !defaultsOfType(type)) return []
  return [`"${node!.value}" alone is no condition. Write "${node!.value} != null" to ask whether it is filled in.`]
}

const firstStep = (path: string) => /^[^.[]*/.exec(path)![0]

/**
 * The names that a text reads and does not make itself: the first step of each path, of the user one more. With `areWritesNamed`
 * also those that it makes and never reads, which were meant as fields.
 */
function namesOf(statements: ExprNode[], areWritesNamed: boolean): string[] {
  const read = new Set<string>()
  const made = new Set<string>()
  for (const statement of statements) visit(statement, new Set())
  return [...[...read].filter((name) => !made.has(name)), ...[...made].filter((name) => areWritesNamed && !read.has(name))]

  function visit(node: ExprNode, bound: ReadonlySet<string>) {
    if (node.type === 'Identifier') name(node.value, bound)
    else if (node.type === 'AssignmentOperator') {
      visit(node.right, bound)
      const target = firstStep(node.left.value)
      if (!bound.has(target)) made.add(target)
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
