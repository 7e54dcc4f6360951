/** A rule only asks. Everywhere else one "=" writes a value. */
import type { AssignmentNode, ExprNode } from './tree'
import { processNodes } from './tree-walks'

/** Loops whose body is a rule of its own. */
const asking = new Set(['some', 'every', 'filter'])

/**
 * The assignments that have no place in a rule: they write into the record, or they are what the rule answers. Names that a rule
 * makes for itself, and goes on to read, are its own affair.
 */
export function writesOfRule(statements: ExprNode[], isOwnName: (name: string) => boolean): AssignmentNode[] {
  const found = new Set<AssignmentNode>()
  const noteAnswer = (answer?: ExprNode) => answer?.type === 'AssignmentOperator' && found.add(answer)
  processNodes(statements, (node) => {
    if (node.type === 'AssignmentOperator' && !(/^\w+$/.test(node.left.value) && isOwnName(node.left.value))) found.add(node)
    if (node.type === 'Function' && asking.has(node.value)) noteAnswer((node.right.value[2] as ExprNode[]).at(-1))
  })
  noteAnswer(statements.at(-1))
  return [...found]
}

/** Settings hold rules with one "=" where "==" was meant. They compare, as they read. The tree is changed in place. */
export function compareInRule(statements: ExprNode[], isOwnName: (name: string) => boolean): void {
  for (const write of writesOfRule(statements, isOwnName)) Object.assign(write, { type: 'Operator', value: '==' })
}
