import { type ExprNode, parse, toExprString } from 'expressions/parse'

/** Rewrites a brixel text through its parse tree, which `change` may edit in place. What is no text comes back unchanged. */
export function alterBrixelByAst<Text>(text: Text, change?: (ast: ExprNode[]) => void): Text | string {
  if (typeof text !== 'string') return text
  const ast = parse(text)
  if (typeof change === 'function') change(ast)
  return toExprString(ast)
}
