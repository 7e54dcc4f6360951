import { type ExprNode, type FunctionNode, literalNumber, literalText, parse } from 'expressions/parse'

/** A call that only the database can answer: the next number of a sequence, or whether a value is unique. */
export interface OutsideCall {
  name: 'seq.nextval' | 'seq.setval' | 'seq.currval' | 'cons.unique'
  args: (string | number | boolean | null)[]
}

/** Thrown by who answers a call, where he has to ask first. The evaluation ends and can begin again with the answer. */
export class OpenQuestion extends Error {
  constructor(
    readonly key: string,
    readonly ask: () => Promise<unknown>,
  ) {
    super('the database has to be asked')
  }
}

export const outsideFunctions: OutsideCall['name'][] = ['seq.nextval', 'seq.setval', 'seq.currval', 'cons.unique']

const constants: Record<string, OutsideCall['args'][number]> = { true: true, false: false, null: null }

/** The outside calls of a text, in the order in which they are evaluated. An argument that is no constant is refused. */
export function outsideCalls(text: string): OutsideCall[] {
  return parse(text).flatMap(callsIn)
}

function callsIn(node: ExprNode): OutsideCall[] {
  if (node.type !== 'Function') return [node.left, node.right].flatMap((side) => (side ? callsIn(side) : []))
  const name = outsideFunctions.find((each) => each === node.value)
  return name ? [{ name, args: node.right.value.map((arg) => readConstant(name, arg)) }] : evaluatedArguments(node).flatMap(callsIn)
}

/** A loop evaluates its list, then the initial value, then its body. */
function evaluatedArguments({ right: { value: args } }: FunctionNode): ExprNode[] {
  const [first, names, body, initial] = args
  if (!Array.isArray(names)) return args as ExprNode[]
  return [first, initial ?? [], body!].flat() as ExprNode[]
}

function readConstant(name: string, arg: ExprNode | ExprNode[]): OutsideCall['args'][number] {
  const literal = !Array.isArray(arg) && arg.type === 'Operand' ? arg.value! : ''
  if (Object.hasOwn(constants, literal)) return constants[literal]!
  if (literal.startsWith('"')) return literalText(literal)
  if (/^-*[\d.]+$/.test(literal)) return literalNumber(literal)
  throw new Error(`${name} takes numbers and texts only, written as they are`)
}
