import { log } from 'core/utils/vyx-utility/logging'
import { compile } from 'expressions/compile/js/compiler'
import type { TranspiledFn } from 'expressions/compile/js/transpiled-fn'
import {
  copyTree,
  type ExprNode,
  type ExprToken,
  type FunctionNode,
  type NodeVisitor,
  parse,
  processNodes,
  toExprString,
  toTokens,
} from 'expressions/parse'

/** A brixel text with its parse tree, its tokens and its function, each made when it is first needed. */
export class Expression {
  /** One tree a statement. May be set by hand in place of a text. */
  ast?: ExprNode[]
  /** One token list a statement. */
  tokens?: ExprToken[][]
  result?: TranspiledFn
  /** The tree as it was compiled. */
  _ast?: ExprNode[]

  constructor(public exprStr?: string) {}

  /** Throws "Parse Error: ..." for a text that is no brixel, or that can be read in two ways. */
  parse(): void {
    this.ast = parse(this.exprStr ?? '')
  }

  tokenize(): void {
    this.tokens = this.tree().map(toTokens)
  }

  /** Prints the tree, which becomes the expression's text. */
  toExprString(): string {
    this.exprStr = toExprString(this.tree())
    return this.exprStr
  }

  /** Visits every node; the visitor may change the tree. */
  processNodes(visit: NodeVisitor, enclosing?: FunctionNode[]): ExprNode[] {
    const tree = this.tree()
    processNodes(tree, visit, enclosing)
    return tree
  }

  /** With `verbose` "true" or "brixelast" the tree is logged. */
  compile(verbose?: string): TranspiledFn {
    const tree = attempt('error in parsing the expression: ', () => this.tree())
    if (verbose === 'true' || verbose === 'brixelast') log(JSON.stringify(tree, null, 2))
    this.result = attempt('error in execution of transpiled fn: ', () => compile(tree))
    this._ast = copyTree(tree)
    return this.result
  }

  private tree(): ExprNode[] {
    if (!this.ast) this.parse()
    return this.ast!
  }
}

function attempt<Result>(label: string, step: () => Result): Result {
  try {
    return step()
  } catch (failure) {
    throw new Error(label + (failure instanceof Error ? failure.message : String(failure)))
  }
}
