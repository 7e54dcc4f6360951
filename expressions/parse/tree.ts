/** The parse tree of a brixel text: plain data, one tree a statement. */

export type ExprNode = OperandNode | IdentifierNode | OperatorNode | AssignmentNode | FunctionNode | ArgumentsNode

/** A literal as written: `12`, `"text"`, `true`, `[1,2]`, `{}`, `today`. Without value only where a loop names no index. */
export interface OperandNode extends Leaf {
  type: 'Operand'
  value?: string
}

/** A name path: `employeeId[0].name`. */
export interface IdentifierNode extends Leaf {
  type: 'Identifier'
  value: string
  /** Set only while `processNodes` visits the target of an assignment. */
  _isLeftHandSideInAssignment?: true
}

export interface OperatorNode {
  type: 'Operator'
  value: Operator
  left: ExprNode
  right: ExprNode
}

export interface AssignmentNode {
  type: 'AssignmentOperator'
  value: '='
  left: IdentifierNode
  right: ExprNode
}

/** `value` is the function's name, a path such as `utils.getDiffYear` included. */
export interface FunctionNode {
  type: 'Function'
  value: string
  left?: undefined
  right: ArgumentsNode
}

/**
 * Only a loop (map, filter, some, every, reduce) has lists among its arguments: the second holds the names that it binds,
 * the third the statements of its body.
 */
export interface ArgumentsNode extends Leaf {
  type: 'Arguments'
  value: (ExprNode | ExprNode[])[]
}

export type Operator =
  | 'and'
  | 'or'
  | '=='
  | '!='
  | '>'
  | '>='
  | '<'
  | '<='
  | 'contains'
  | 'icontains'
  | 'containedIn'
  | 'beginsWith'
  | 'endsWith'
  | 'ibeginsWith'
  | 'iendsWith'
  | 'union'
  | 'intersection'
  | '+'
  | '-'
  | '%'
  | '*'
  | '/'

/** One element of a statement in reading order. The value of an "Arguments" token holds, per argument, a list of token lists. */
export type ExprToken =
  | { type: Exclude<ExprNode['type'], 'Arguments'>; value?: string }
  | { type: 'Bracket'; value: '(' | ')' }
  | { type: 'Arguments'; value: ExprToken[][][] }

interface Leaf {
  left?: undefined
  right?: undefined
}
