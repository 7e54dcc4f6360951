/**
 * The grammar of brixel. An expression belongs to kinds, and an operator takes only some kinds on either side:
 * `a + f(x)` is a sum and also a joined text, and a text that can be read in two ways is refused as a whole.
 */
import type { Operator } from './tree'

/** Kinds of expression, one bit each. */
export const Name = 1 << 0
export const Call = 1 << 1
const Sum = 1 << 2
const Product = 1 << 3
export const Factor = 1 << 4
export const JoinedText = 1 << 5
export const Text = 1 << 6
const DateTime = 1 << 7
const Interval = 1 << 8
export const List = 1 << 9
export const Empty = 1 << 10
export const Logic = 1 << 11
const Condition = 1 << 12
const Assignment = 1 << 13

export const Expression = Sum | JoinedText | DateTime | List | Empty | Logic | Call | Name
export const Statement = Expression | Assignment

/** A kind counts as these kinds too. */
const widerKinds: [kind: number, alsoIs: number][] = [
  [Factor, Product | Sum],
  [Product, Sum],
  [Text, JoinedText],
  [Condition, Logic],
]

export interface OperatorRule {
  operators: (Operator | '=')[]
  left: number
  right: number
  gives: number
  /** White space must stand on both sides. */
  spaced?: boolean
}

const comparable = List | Sum | DateTime | JoinedText | Empty | Condition | Name | Call
const ordered = Sum | DateTime | Empty | Name | Call
const searchable = List | JoinedText | Empty | Name | Sum | Call

const operatorRules: OperatorRule[] = [
  { operators: ['='], left: Name, right: Expression, gives: Assignment },
  { operators: ['and', 'or'], left: Logic | Name | Call, right: Condition | Name | Call, gives: Logic, spaced: true },
  { operators: ['==', '!='], left: comparable, right: comparable, gives: Condition },
  { operators: ['contains', 'icontains', 'containedIn'], left: searchable, right: searchable, gives: Condition, spaced: true },
  { operators: ['>', '>=', '<', '<='], left: ordered, right: ordered, gives: Condition },
  {
    operators: ['beginsWith', 'endsWith', 'ibeginsWith', 'iendsWith'],
    left: JoinedText | Name,
    right: JoinedText | Name,
    gives: Condition,
    spaced: true,
  },
  { operators: ['union', 'intersection'], left: List | Name | Call, right: List | Name | Call, gives: List, spaced: true },
  { operators: ['+', '-', '%'], left: Sum | Name | Call, right: Product | Name | Call, gives: Sum },
  { operators: ['*', '/'], left: Product | Name | Call, right: Factor | Name | Call, gives: Product },
  { operators: ['+'], left: JoinedText | Name | Call, right: Text | Name | Call, gives: JoinedText },
  { operators: ['+', '-'], left: DateTime | Name, right: Interval, gives: DateTime },
]

/** Kinds that may stand in brackets, and what the brackets then are. A call is none of them. */
export const bracketRules: { inner: number; gives: number }[] = [
  { inner: Sum, gives: Factor },
  { inner: JoinedText, gives: JoinedText },
  { inner: DateTime, gives: DateTime },
  { inner: List, gives: List },
  { inner: Empty, gives: Empty },
  { inner: Logic, gives: Condition },
  { inner: Name, gives: Name },
  { inner: Assignment, gives: Assignment },
]

/** Words with a value of their own. */
export const constants = new Map<string, number>([
  ['true', Condition],
  ['false', Condition],
  ['null', Empty],
  ['today', DateTime],
  ['yesterday', DateTime],
  ['tomorrow', DateTime],
  ['Infinity', Factor],
  ['NaN', Factor],
])

/** Functions with a form of their own, and the kind that they give. */
export const forms = new Map<string, number>([
  ['if', Call],
  ['not', Logic],
  ['date', DateTime],
  ['interval', Interval],
  ['map', List],
  ['filter', List],
  ['some', Condition],
  ['every', Condition],
  ['reduce', Call],
])

/** Words that no name path begins with. The other words of the language are ordinary names where a name may stand. */
export const reservedWords = new Set([
  ...constants.keys(),
  ...['and', 'or', 'contains', 'containedIn', 'union', 'intersection'],
  ...['if', 'not', 'map', 'filter', 'reduce'],
])

const rulesByOperator = new Map<string, OperatorRule[]>()
for (const rule of operatorRules) {
  for (const operator of rule.operators) rulesByOperator.set(operator, [...(rulesByOperator.get(operator) ?? []), rule])
}

export function rulesOf(operator: string): OperatorRule[] | undefined {
  return rulesByOperator.get(operator)
}

/** All kinds that something of this kind belongs to. */
export function widened(kind: number): number {
  for (const [narrow, alsoIs] of widerKinds) if (kind === narrow) return kind | alsoIs
  return kind
}

const beginnings = new Map<number, number>()

/** The kinds with which an expression of the wanted kinds may begin: a sum may begin with a name. */
export function beginningsOf(wanted: number): number {
  const known = beginnings.get(wanted)
  if (known !== undefined) return known
  let found = wanted
  for (let before = 0; before !== found; ) {
    before = found
    for (const [narrow, alsoIs] of widerKinds) if (alsoIs & found) found |= narrow
    for (const rule of operatorRules) if (rule.gives & found) found |= rule.left
  }
  beginnings.set(wanted, found)
  return found
}
