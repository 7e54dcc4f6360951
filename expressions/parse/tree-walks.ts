/** What can be done with a parse tree: copy it, print it, cut it into tokens, visit its nodes. */
import type { ExprNode, ExprToken, FunctionNode, IdentifierNode } from './tree'

/** Called for every node, with the functions that enclose it, innermost first. */
export type NodeVisitor = (node: ExprNode, enclosing: FunctionNode[]) => void

export function copyTree(statements: ExprNode[]): ExprNode[] {
  return statements.map(copyNode)
}

function copyNode(node: ExprNode): ExprNode {
  switch (node.type) {
    case 'Operator':
      return { type: node.type, value: node.value, left: copyNode(node.left), right: copyNode(node.right) }
    case 'AssignmentOperator':
      return { type: node.type, value: node.value, left: copyNode(node.left) as IdentifierNode, right: copyNode(node.right) }
    case 'Function':
      return { type: node.type, value: node.value, right: copyNode(node.right) as FunctionNode['right'] }
    case 'Arguments':
      return { type: node.type, value: node.value.map((arg) => (Array.isArray(arg) ? arg.map(copyNode) : copyNode(arg))) }
    default:
      return { ...node }
  }
}

/** The statements as brixel text, which parses to an equal tree. */
export function toExprString(statements: ExprNode[]): string {
  return statements.map(printNode).join('; ')
}

function printNode(node: ExprNode): string {
  switch (node.type) {
    case 'Operator': {
      // On the right of an operator and beside a comparison, `not(...)` only parses in brackets.
      const left = node.value === 'and' || node.value === 'or' ? printNode(node.left) : printOperand(node.left)
      return `(${left} ${node.value} ${printOperand(node.right)})`
    }
    case 'AssignmentOperator':
      return `(${printNode(node.left)} = ${printNode(node.right)})`
    case 'Function':
      return node.value + printNode(node.right)
    case 'Arguments':
      return ` (${node.value.map((arg, index) => (Array.isArray(arg) ? printList(arg, index) : printNode(arg))).join(', ')})`
    default:
      return node.value ?? ''
  }
}

function printOperand(node: ExprNode): string {
  return node.type === 'Function' && node.value === 'not' ? `(${printNode(node)})` : printNode(node)
}

/** The second argument of a loop holds the names that it binds, the third its body. */
function printList(nodes: ExprNode[], index: number): string {
  if (index !== 1) return toExprString(nodes)
  return `[${nodes.map(printNode).filter(Boolean).join(', ')}]`
}

export function toTokens(node: ExprNode): ExprToken[] {
  const tokens: ExprToken[] = []
  addTokens(node, tokens)
  return tokens
}

function addTokens(node: ExprNode, tokens: ExprToken[]): void {
  if (node.left) {
    tokens.push({ type: 'Bracket', value: '(' })
    addTokens(node.left, tokens)
  }
  if (node.type === 'Arguments') {
    tokens.push({ type: node.type, value: node.value.map((arg) => (Array.isArray(arg) ? arg : [arg]).map(toTokens)) })
  } else {
    tokens.push({ type: node.type, value: node.value })
  }
  if (node.right) {
    addTokens(node.right, tokens)
    if (node.type !== 'Function') tokens.push({ type: 'Bracket', value: ')' })
  }
}

/** Visits operands before their operator and arguments before their function. The visitor may turn a node into something else. */
export function processNodes(statements: ExprNode[], visit: NodeVisitor, enclosing: FunctionNode[] = []): void {
  for (const statement of statements) processNode(statement, visit, enclosing)
}

function processNode(node: ExprNode, visit: NodeVisitor, enclosing: FunctionNode[]): void {
  const isFunction = node.type === 'Function'
  const args = node.type === 'Arguments' ? node.value : []
  const { right } = node
  if (isFunction) enclosing.unshift(node)
  if (node.type === 'AssignmentOperator') processTarget(node.left, visit, enclosing)
  else if (node.left) processNode(node.left, visit, enclosing)
  if (right) processNode(right, visit, enclosing)
  visit(node, enclosing)
  args.forEach((arg, index) => {
    if (!Array.isArray(arg)) processNode(arg, visit, enclosing)
    else if (index !== 1) processNodes(arg, visit, enclosing)
  })
  if (isFunction) enclosing.shift()
}

function processTarget(target: IdentifierNode, visit: NodeVisitor, enclosing: FunctionNode[]): void {
  target._isLeftHandSideInAssignment = true
  processNode(target, visit, enclosing)
  delete target._isLeftHandSideInAssignment
}
