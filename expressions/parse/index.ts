/** Reading and writing brixel texts. Nothing here knows what an expression computes. */
export { brixelText, listItems, literalNumber, literalText, quotedText } from './brixel-text'
export { parse } from './parser'
export type * from './tree'
export { copyTree, type NodeVisitor, processNodes, toExprString, toTokens } from './tree-walks'
