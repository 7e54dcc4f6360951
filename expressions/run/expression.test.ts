import { brixelText, type ExprNode, literalText } from 'expressions/parse'
import { describe, expect, test } from 'vitest'
import { Expression } from './expression'

const parsed = (text: string) => {
  const expression = new Expression(text)
  expression.parse()
  return expression.ast!
}

const name = (value: string): ExprNode => ({ type: 'Identifier', value })
const literal = (value?: string): ExprNode => ({ type: 'Operand', value })

test('a loop has its names and its body among its arguments', () => {
  expect(parsed('total = reduce(items, [sum, it], sum + it.amount, 0)')).toEqual([
    {
      type: 'AssignmentOperator',
      value: '=',
      left: name('total'),
      right: {
        type: 'Function',
        value: 'reduce',
        right: {
          type: 'Arguments',
          value: [
            name('items'),
            [name('sum'), name('it'), literal()],
            [{ type: 'Operator', value: '+', left: name('sum'), right: name('it.amount') }],
            literal('0'),
          ],
        },
      },
    },
  ])
})

test.each([
  ['--5', '--5'],
  ['+5', '5'],
  ['[ -5, +2.5 , "a b" ]', '[-5,2.5,"a b"]'],
  ['{  }', '{}'],
  ['"a \\"b\\" \\\\"', '"a \\"b\\" \\\\"'],
  ['"2024-01-31T10:00:00"', '"2024-01-31T10:00:00"'],
])('the literal %s', (text, value) => {
  expect(parsed(text)).toEqual([literal(value)])
})

test.each([
  ['a+1', '(a + 1)'],
  ['x=a*2', '(x = (a * 2))'],
  ['f(a,b)', 'f (a, b)'],
  ['f()', 'f ()'],
  ['not(a==1)', 'not ((a == 1))'],
  ['a and (not(b))', '(a and (not (b)))'],
  ['not(a) and b', '(not (a) and b)'],
  ['if(a>1, b, 0)', 'if ((a > 1), b, 0)'],
  ['filter(items, [x, i], i > 0)', 'filter (items, [x, i], (i > 0))'],
  ['reduce(items,[acc,x],acc+x.amount,0)', 'reduce (items, [acc, x], (acc + x.amount), 0)'],
  ['map(items, [x], y = x; y)', 'map (items, [x], (y = x); y)'],
  ['d + interval(n)', '(d + interval (n))'],
  [' a; b; \n', 'a; b'],
  ['(a).b[(c)]', 'a.b[c]'],
  ['1 + 2 * 3 % 4', '((1 + (2 * 3)) % 4)'],
  ['a or b and c', '((a or b) and c)'],
  ['a + f(x) + 1', '((a + f (x)) + 1)'],
  ['a > b == true', '((a > b) == true)'],
])('%s prints as %s', (text, printed) => {
  const expression = new Expression(text)
  expect(expression.toExprString()).toBe(printed)
  expect(expression.exprStr).toBe(printed)
})

describe('a text that is refused', () => {
  const unexpected = (place: string, kind: string, text: string) =>
    `Parse Error: ${place}\nUnexpected ${kind} token: ${JSON.stringify(text)}`

  test.each([
    ['x : y', unexpected('line 1, column 3', ':', ':')],
    ['\n a ==\n  (b}', unexpected('line 3, column 5', '}', '}')],
    ['a + {name}', unexpected('line 1, column 5', '{', '{')],
    ['x == {name}', unexpected('line 1, column 7', 'identifierName', 'name')],
    ['a. b', unexpected('line 1, column 3', '__', ' ')],
    ['(f(x))', unexpected('line 1, column 6', ')', ')')],
    ['today - d', unexpected('line 1, column 9', 'identifierName', 'd')],
    ['x == "3 days"', unexpected('line 1, column 6', 'intervalStr', '"3 days"')],
    ['1 + "x"', unexpected('line 1, column 5', 'strTerm', '"x"')],
    ['amount > 100 && x', 'Parse Error: line 1, column 14: unreadable character "&"'],
    ['', 'Parse Error: this is not a complete expression'],
    ['f(a, ', 'Parse Error: this is not a complete expression'],
    ['price + tax(price)', 'Parse Error: parser returned more than one result'],
    ['a == b == c', 'Parse Error: parser returned more than one result'],
    ['a union b intersection c', 'Parse Error: parser returned more than one result'],
    ['f( )', 'Parse Error: parser returned more than one result'],
  ])('%j', (text, message) => {
    const expression = new Expression(text)
    expect(() => expression.parse()).toThrow(new Error(message))
    expect(expression.ast).toBeUndefined()
  })

  test('also with thirty ambiguous sums, whose readings nobody could count', () => {
    const text = Array.from({ length: 30 }, () => 'x == a + f(x)').join(' and ')
    expect(() => parsed(text)).toThrow('more than one result')
  })
})

test('tokens are bracketed, and those of arguments stay inside them', () => {
  const expression = new Expression('f(a, b + 1) * 2')
  expression.tokenize()
  const open = { type: 'Bracket', value: '(' }
  const close = { type: 'Bracket', value: ')' }
  const sum = [open, name('b'), { type: 'Operator', value: '+' }, literal('1'), close]
  expect(expression.tokens).toEqual([
    [
      open,
      { type: 'Function', value: 'f' },
      { type: 'Arguments', value: [[[name('a')]], [sum]] },
      { type: 'Operator', value: '*' },
      literal('2'),
      close,
    ],
  ])
})

test('nodes are visited before what they belong to, bound names never', () => {
  const visits = (text: string) => {
    const seen: string[] = []
    new Expression(text).processNodes((node, enclosing) => {
      const target = node.type === 'Identifier' && node._isLeftHandSideInAssignment ? 'to ' : ''
      seen.push([target + (node.type === 'Arguments' ? '()' : node.value), ...enclosing.map(({ value }) => value)].join(' in '))
    })
    return seen
  }
  expect(visits('f(a, b) * c')).toEqual(['() in f', 'a in f', 'b in f', 'f in f', 'c', '*'])
  expect(visits('x = map(items, [x], g(x.a))')).toEqual([
    'to x',
    '() in map',
    'items in map',
    '() in g in map',
    'x.a in g in map',
    'g in g in map',
    'map in map',
    '=',
  ])
})

test('every expression has a tree of its own', () => {
  const first = parsed('a + b')
  first[0]!.left!.value = 'changed'
  expect(parsed('a + b')[0]!.left!.value).toBe('a')
})

test('compiling keeps a copy of the tree', () => {
  const expression = new Expression('a + 1')
  expect(expression.compile()).toBe(expression.result)
  expect(expression._ast).toEqual(expression.ast)
  expect(expression._ast).not.toBe(expression.ast)
})

test.each(['', 'plain', 'a "b" \\', '\\"', 'two\nlines', '2024-01-31', '2024-01-31 10:00:00', '12 days', ' 3 weeks '])(
  'any text can be written as a literal: %j',
  (text) => {
    const written = parsed(brixelText(text))[0]!
    const parts = written.type === 'Operator' ? [written.left, written.right] : [written]
    expect(parts.map((part) => literalText(part.value as string)).join('')).toBe(text)
  },
)
