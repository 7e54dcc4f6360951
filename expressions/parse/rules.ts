/** A rule only asks. Everywhere else one "=" writes a value. */
import { isComputing, isOrder } from './operators'
import type { AssignmentNode, ExprNode, OperatorNode } from './tree'
import { processNodes } from './tree-walks'
import { isOfUser } from './user-names'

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

/**
 * Rules take an empty field for 0 or for a day long ago. A search leaves its record out: "dateOfLeaving < today" finds who has left,
 * and nobody who hasn't. The tree is changed in place.
 */
export function leaveOutEmpty(statements: ExprNode[]): void {
  processNodes(statements, (node) => {
    if (node.type !== 'Operator' || !isOrder(node.value)) return
    const filled = [...new Set([node.left, node.right].flatMap(fieldsIn))].map(isFilled)
    if (filled.length) Object.assign(node, both(filled.reduce(both), { ...node }))
  })
}

/** What a value is computed from. The body of a loop has names of its own. */
function fieldsIn(value: ExprNode): string[] {
  switch (value.type) {
    case 'Identifier':
      return isOfUser(value.value) ? [] : [value.value]
    case 'Operator':
      return isComputing(value.value) ? [value.left, value.right].flatMap(fieldsIn) : []
    case 'Function':
      return value.right.value.flatMap((argument) => (Array.isArray(argument) ? [] : fieldsIn(argument)))
    default:
      return []
  }
}

const isFilled = (name: string): OperatorNode => ({
  type: 'Operator',
  value: '!=',
  left: { type: 'Identifier', value: name },
  right: { type: 'Operand', value: 'null' },
})

const both = (left: OperatorNode, right: OperatorNode): OperatorNode => ({ type: 'Operator', value: 'and', left, right })
