/**
 * The parser: reads an expression from left to right and carries along which kinds are wanted and which were found,
 * so it stops at the first token that cannot stand where it stands.
 */
import { remember } from 'core/utils/vyx-utility/remember'
import {
  beginningsOf,
  bracketRules,
  Call,
  constants,
  Empty,
  Expression,
  Factor,
  forms,
  JoinedText,
  List,
  Logic,
  Name,
  type OperatorRule,
  reservedWords,
  rulesOf,
  Statement,
  Text,
  widened,
} from './grammar'
import { endOfText, readTokens, type Token, unreadable } from './lexer'
import type { ExprNode, IdentifierNode, OperandNode, Operator } from './tree'
import { copyTree } from './tree-walks'

/** Users type filters and a server runs for months, so only the latest texts are kept: a million letters of them, of which none is long. */
const treeOf = remember(
  1_000_000,
  (text: string) => new Parser(text).parse(),
  (text) => 50 + text.length,
)
const longestKept = 5000

/** The trees of a text's statements. They belong to the caller, who may change them. */
export function parse(text: string): ExprNode[] {
  return text.length > longestKept ? new Parser(text).parse() : copyTree(treeOf(text))
}

/** What an expression turned out to be. */
interface Reading {
  node: ExprNode
  kinds: number
  /** The rule of its outermost operator, unless that stands in brackets. */
  rule?: OperatorRule
}

const closers = new Set([')', ',', endOfText])

class Parser {
  private readonly tokens: Token[]
  private next = 0
  private ambiguous = false

  constructor(private readonly text: string) {
    this.tokens = readTokens(text)
  }

  parse(): ExprNode[] {
    const statements = this.readStatements()
    if (this.token.kind !== endOfText) this.fail()
    if (this.ambiguous) throw new Error('Parse Error: parser returned more than one result')
    return statements
  }

  private get token(): Token {
    return this.tokens[this.next]!
  }

  private readStatements(): ExprNode[] {
    const statements = [this.readExpression(Statement)]
    while (this.takes(';') && !closers.has(this.token.kind)) statements.push(this.readExpression(Statement))
    return statements
  }

  /** An expression that must be of one of the wanted kinds. */
  private readExpression(wanted: number): ExprNode {
    const { node, kinds } = this.readOperation(wanted)
    if (!(kinds & wanted)) this.fail()
    this.noteSeveral(kinds & wanted)
    return node
  }

  /** Takes every operator that can still lead to a wanted kind. The kind found may need one more to become wanted. */
  private readOperation(wanted: number): Reading {
    const reachable = beginningsOf(wanted)
    let left = this.readOperand(reachable)
    for (;;) {
      const operator = this.token.text
      const rules = rulesOf(operator)
      const wantedRight = rules ? rightKinds(rules, left.kinds, reachable) : 0
      if (!rules || !wantedRight) return left
      this.takeOperator(rules[0]!.spaced)
      left = this.combine(operator, rules, left, this.readOperation(wantedRight), reachable)
    }
  }

  private takeOperator(spaced = false): void {
    if (spaced && !this.token.spaced) this.fail()
    this.next++
    if (spaced && !this.token.spaced) this.fail()
  }

  private combine(operator: string, rules: OperatorRule[], left: Reading, right: Reading, reachable: number): Reading {
    let kinds = 0
    for (const rule of rules) {
      if (!fits(rule, left.kinds, reachable) || !(rule.right & right.kinds)) continue
      if (rule.gives === JoinedText && left.kinds & right.kinds & Name) continue
      kinds |= widened(rule.gives)
      this.noteSeveral(rule.left & left.kinds)
      this.noteSeveral(rule.right & right.kinds)
      // `a == b == c` groups to either side.
      if (right.rule === rule) this.ambiguous = true
    }
    if (!kinds) this.fail()
    return { node: operatorNode(operator, left.node, right.node), kinds, rule: rules[0] }
  }

  private noteSeveral(kinds: number): void {
    if (kinds & (kinds - 1)) this.ambiguous = true
  }

  private readOperand(reachable: number): Reading {
    const { kind } = this.token
    if (kind === 'identifierName') return this.readWord(reachable)
    if (kind === '(') return this.readBrackets(reachable)
    const reader = operandReaders[kind]
    if (!reader || !(reader.gives & reachable)) this.fail()
    return { node: { type: 'Operand', value: reader.read(this) }, kinds: widened(reader.gives) }
  }

  private readBrackets(reachable: number): Reading {
    const rules = bracketRules.filter((rule) => rule.gives & reachable)
    if (!rules.length) this.fail()
    this.next++
    const wanted = rules.reduce((kinds, rule) => kinds | rule.inner, 0)
    const inner = this.readOperation(wanted)
    if (!(inner.kinds & wanted)) this.fail()
    this.take(')')
    if (inner.node.type === 'Identifier') return this.readNameEnd(inner.node, reachable)
    const kinds = rules.reduce((found, rule) => (rule.inner & inner.kinds ? found | widened(rule.gives) : found), 0)
    return { node: inner.node, kinds }
  }

  private readWord(reachable: number): Reading {
    const word = this.token.text
    const constant = constants.get(word)
    if (constant !== undefined) {
      if (!(constant & reachable)) this.fail()
      this.next++
      return { node: { type: 'Operand', value: word }, kinds: widened(constant) }
    }
    const form = forms.get(word)
    if (form !== undefined && (reservedWords.has(word) || this.tokens[this.next + 1]!.kind === '(')) {
      if (!(form & reachable)) this.fail()
      this.next++
      this.take('(')
      const args = formReaders[word]!(this)
      this.take(')')
      return { node: callNode(word, args), kinds: widened(form) }
    }
    if (!(Name & reachable)) this.fail()
    return this.readNameEnd(this.readFirstName(), reachable)
  }

  /** The steps of a path, and the arguments where it is called. */
  private readNameEnd(name: IdentifierNode, reachable: number): Reading {
    const path = this.readSteps(name)
    if (this.token.kind !== '(' || !(Call & reachable)) return { node: path, kinds: Name }
    // In brackets, such as `(some)(x)`, the word would be taken for a name.
    if (forms.has(path.value)) this.fail()
    this.next++
    return { node: callNode(path.value, this.readArguments()), kinds: Call }
  }

  private readArguments(): ExprNode[] {
    const args: ExprNode[] = []
    if (this.closesEmpty(')')) return args
    do args.push(this.readExpression(Expression))
    while (this.takes(','))
    this.take(')')
    return args
  }

  /** The end of an empty list. A blank inside could stand before or behind the nothing, which makes two readings. */
  private closesEmpty(closer: string): boolean {
    if (this.token.kind !== closer) return false
    if (this.token.spaced) this.ambiguous = true
    this.next++
    return true
  }

  private readFirstName(): IdentifierNode {
    const { kind, text } = this.token
    if (kind !== 'identifierName' || reservedWords.has(text)) this.fail()
    this.next++
    return { type: 'Identifier', value: text }
  }

  /** A name path, also in brackets. */
  readPath(): IdentifierNode {
    if (!this.takes('(')) return this.readSteps(this.readFirstName())
    const inner = this.readPath()
    this.take(')')
    return this.readSteps(inner)
  }

  private readSteps(name: IdentifierNode): IdentifierNode {
    let path = name.value
    for (;;) {
      const { kind, spaced } = this.token
      if (spaced || (kind !== '.' && kind !== '[')) return { type: 'Identifier', value: path }
      this.next++
      this.refuseSpace()
      path += kind === '.' ? `.${this.take('identifierName')}` : `[${this.readIndex()}]`
    }
  }

  private readIndex(): string {
    const index = this.token.kind === 'int' ? this.take('int') : this.readPath().value
    this.refuseSpace()
    this.take(']')
    return index
  }

  /** Digits and point, a minus sign for each written before them. */
  readNumber(): string {
    const { kind } = this.token
    if (kind === 'int' || kind === 'number') return this.take(kind)
    if (kind !== '-' && kind !== '+') this.fail()
    this.next++
    this.refuseSpace()
    return (kind === '-' ? '-' : '') + this.readNumber()
  }

  readListLiteral(): string {
    this.take('[')
    if (this.closesEmpty(']')) return '[]'
    const items: string[] = []
    do items.push(this.token.kind === 'strTerm' ? this.take('strTerm') : this.readNumber())
    while (this.takes(','))
    this.take(']')
    return `[${items.join(',')}]`
  }

  readEmptyRecord(): string {
    this.take('{')
    this.take('}')
    return '{}'
  }

  /** `if` and `not`: one expression of the given kinds after the other. */
  readEach(...wanted: number[]): ExprNode[] {
    return wanted.map((kinds, index) => {
      if (index > 0) this.take(',')
      return this.readExpression(kinds)
    })
  }

  /** `date` and `interval` take a text of their own kind, or a name. */
  readTextOrName(kind: string): ExprNode[] {
    return [this.token.kind === kind ? { type: 'Operand', value: this.take(kind) } : this.readPath()]
  }

  /** The list, the names that the loop binds, with an empty operand for a missing index, and the statements of its body. */
  readLoop(list: number, names: number): (ExprNode | ExprNode[])[] {
    const listNode = this.readExpression(list)
    this.take(',')
    this.take('[')
    const bound: (IdentifierNode | OperandNode)[] = [this.readPath()]
    while (bound.length < names) {
      this.take(',')
      bound.push(this.readPath())
    }
    bound.push(this.takes(',') ? this.readPath() : { type: 'Operand' })
    this.take(']')
    this.take(',')
    return [listNode, bound, this.readStatements()]
  }

  take(kind: string): string {
    const { text, kind: found } = this.token
    if (found !== kind) this.fail()
    this.next++
    return text
  }

  private takes(kind: string): boolean {
    if (this.token.kind !== kind) return false
    this.next++
    return true
  }

  private refuseSpace(): void {
    const { spaced, start } = this.token
    if (!spaced) return
    const before = this.tokens[this.next - 1]!
    const end = before.start + before.text.length
    this.failAt({ kind: '__', text: this.text.slice(end, start), start: end, spaced: false })
  }

  private fail(): never {
    return this.failAt(this.token)
  }

  private failAt({ kind, text, start }: Token): never {
    if (kind === endOfText) throw new Error('Parse Error: this is not a complete expression')
    const lines = this.text.slice(0, start).split('\n')
    const place = `line ${lines.length}, column ${lines.at(-1)!.length + 1}`
    throw new Error(
      kind === unreadable
        ? `Parse Error: ${place}: unreadable character ${JSON.stringify(text)}`
        : `Parse Error: ${place}\nUnexpected ${kind} token: ${JSON.stringify(text)}`,
    )
  }
}

/** Literals by the token that they begin with. */
const operandReaders: Record<string, { gives: number; read(parser: Parser): string }> = {
  int: { gives: Factor, read: (parser) => parser.take('int') },
  number: { gives: Factor, read: (parser) => parser.take('number') },
  '+': { gives: Factor, read: (parser) => parser.readNumber() },
  '-': { gives: Factor, read: (parser) => parser.readNumber() },
  strTerm: { gives: Text, read: (parser) => parser.take('strTerm') },
  '[': { gives: List, read: (parser) => parser.readListLiteral() },
  '{': { gives: Empty, read: (parser) => parser.readEmptyRecord() },
}

const loopOver = (parser: Parser) => parser.readLoop(Name | List | Call, 1)

/** What stands between the brackets of a function with a form of its own. */
const formReaders: Record<string, (parser: Parser) => (ExprNode | ExprNode[])[]> = {
  if: (parser) => parser.readEach(Logic, Expression, Expression),
  not: (parser) => parser.readEach(Logic | Name | Call),
  date: (parser) => parser.readTextOrName('dateStr'),
  interval: (parser) => parser.readTextOrName('intervalStr'),
  map: loopOver,
  filter: loopOver,
  some: loopOver,
  every: loopOver,
  reduce(parser) {
    const loop = parser.readLoop(Name | List, 2)
    parser.take(',')
    return [...loop, ...parser.readEach(Expression)]
  },
}

function fits(rule: OperatorRule, left: number, reachable: number): boolean {
  return (rule.left & left) !== 0 && (rule.gives & reachable) !== 0
}

/** What may stand on the right of an operator, given its left side. Nothing where the operator can't stand here. */
function rightKinds(rules: OperatorRule[], left: number, reachable: number): number {
  let kinds = 0
  for (const rule of rules) if (fits(rule, left, reachable)) kinds |= rule.right
  return kinds
}

function operatorNode(operator: string, left: ExprNode, right: ExprNode): ExprNode {
  if (operator === '=') return { type: 'AssignmentOperator', value: '=', left: left as IdentifierNode, right }
  return { type: 'Operator', value: operator as Operator, left, right }
}

function callNode(name: string, args: (ExprNode | ExprNode[])[]): ExprNode {
  return { type: 'Function', value: name, right: { type: 'Arguments', value: args } }
}
