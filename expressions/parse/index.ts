/** Reading and writing brixel texts. Nothing here knows what an expression computes. */
export { brixelText, listItems, literalNumber, literalText, quotedText } from './brixel-text'
export { parseFault } from './faults'
export { isComputing, isOrder, type Order } from './operators'
export { parse } from './parser'
export { compareInRule, leaveOutEmpty, writesOfRule } from './rules'
export type * from './tree'
export { copyTree, type NodeVisitor, processNodes, toExprString, toTokens } from './tree-walks'
export { isOfUser, withUserNamed } from './user-names'
