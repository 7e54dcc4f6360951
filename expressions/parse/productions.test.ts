import { expect, test } from 'vitest'
import { parse, toExprString } from '.'
import { forms, reservedWords } from './grammar'

/**
 * The language as plain productions. `|` separates what may stand at a place, `_` is white space that may be absent, `__` white
 * space that must be there. Counting derivations over them is slow and simple, and must agree with the parser.
 */
const operand = 'arrExpr|numExpr|dateExpr|strExpr|objExpr|identifier|fnExpr'
const productions: Record<string, string[]> = {
  batch: ['stmtBatch', 'stmtBatchC'],
  stmtBatch: ['stmt', 'stmtBatch _ ; _ stmt'],
  stmtBatchC: ['stmtC', 'stmtBatchC _ stmtC'],
  stmt: ['expr|assignExpr'],
  stmtC: ['expr|assignExpr _ ;'],
  assignExpr: ['identifier _ = _ expr', '( _ assignExpr _ )'],
  expr: ['numExpr|strExpr|dateExpr|arrExpr|objExpr|boolExpr|fnExpr|identifier'],
  fnExpr: [
    'reduce _ ( _ identifier|arrExpr _ , _ [ _ identifier _ , _ identifier _ ] _ , _ batch _ , _ expr _ )',
    'reduce _ ( _ identifier|arrExpr _ , _ [ _ identifier _ , _ identifier _ , _ identifier _ ] _ , _ batch _ , _ expr _ )',
    'if _ ( _ boolExpr _ , _ expr _ , _ expr _ )',
    'callName _ ( _ argsList _ )',
    'callName _ ( _ _ )',
  ],
  argsList: ['expr', 'argsList _ , _ expr'],
  fnArgs: ['identifier|arrExpr|fnExpr _ , _ [ _ identifier _ ]', 'identifier|arrExpr|fnExpr _ , _ [ _ identifier _ , _ identifier _ ]'],
  numExpr: ['numExpr|identifier|fnExpr _ +|-|% _ numTerm|identifier|fnExpr', 'numTerm'],
  numTerm: ['numTerm|identifier|fnExpr _ /|* _ numFactor|identifier|fnExpr', 'numFactor'],
  numFactor: ['number', 'Infinity|NaN', '( _ numExpr _ )'],
  // Two names are never a joined text.
  strExpr: ['strExpr|fnExpr _ + _ strTerm|identifier|fnExpr', 'identifier _ + _ strTerm|fnExpr', 'strTerm', '( _ strExpr _ )'],
  strTerm: ['#strTerm'],
  dateExpr: ['dateExpr|identifier _ +|- _ intervalTerm', 'dateTerm', '( _ dateExpr _ )'],
  dateTerm: ['date _ ( _ #dateStr|identifier _ )', 'yesterday|today|tomorrow'],
  intervalTerm: ['interval _ ( _ #intervalStr|identifier _ )'],
  arrExpr: [
    'arrExpr|identifier|fnExpr __ union|intersection __ arrExpr|identifier|fnExpr',
    'arrTerm',
    'map|filter _ ( _ fnArgs _ , _ batch _ )',
    '( _ arrExpr _ )',
  ],
  arrTerm: ['[ _ csv _ ]', '[ _ _ ]'],
  boolExpr: ['boolExpr|identifier|fnExpr __ and|or __ boolTerm|identifier|fnExpr', 'not _ ( _ boolExpr|identifier|fnExpr _ )', 'boolTerm'],
  boolTerm: [
    `${operand}|boolTerm _ ==|!= _ ${operand}|boolTerm`,
    'arrExpr|strExpr|objExpr|identifier|numExpr|fnExpr __ contains|icontains|containedIn __ arrExpr|numExpr|strExpr|objExpr|identifier|fnExpr',
    'numExpr|dateExpr|objExpr|identifier|fnExpr _ >|>=|<|<= _ numExpr|dateExpr|objExpr|identifier|fnExpr',
    'true|false',
    'some|every _ ( _ fnArgs _ , _ batch _ )',
    '( _ boolExpr _ )',
    'strExpr|identifier __ beginsWith|endsWith|ibeginsWith|iendsWith __ strExpr|identifier',
  ],
  objExpr: ['null', '{ _ }', '( _ objExpr _ )'],
  identifier: ['#firstName', 'identifier [ identifier|#int ]', 'identifier . #identifierName', '( _ identifier _ )'],
  // A path that is not, as a whole, the name of a function with a form of its own.
  callName: ['#callableName', 'identifier [ identifier|#int ]', 'identifier . #identifierName', '( _ callName _ )'],
  csv: ['csvItem', 'csv _ , _ csvItem'],
  csvItem: ['number|strTerm'],
  number: ['#number|#int', '+ number', '- number'],
}

const samples: Record<string, string[]> = {
  '#strTerm': ['"x"', '"a\\"b"'],
  '#dateStr': ['"2024-01-31"'],
  '#intervalStr': ['"3 days"'],
  '#int': ['0', '5'],
  '#number': ['1.5'],
  '#firstName': ['a', 'b', 'some', 'date'],
  '#identifierName': ['c', 'today'],
  '#callableName': ['f', 'g'],
}
const isWord = (token: string) => /^[A-Za-z_]\w*$/.test(token)
const accepts: Record<string, (token: string) => boolean> = {
  _: (token) => token.trim() === '',
  __: (token) => token.trim() === '',
  '#strTerm': (token) => /^"/.test(token) && !/^"(\d|\s)/.test(token),
  '#dateStr': (token) => token.startsWith('"2024-'),
  '#intervalStr': (token) => token === '"3 days"',
  '#int': (token) => /^\d+$/.test(token),
  '#number': (token) => /^\d*\.\d+$/.test(token),
  '#firstName': (token) => isWord(token) && !reservedWords.has(token),
  '#identifierName': isWord,
  '#callableName': (token) => isWord(token) && !reservedWords.has(token) && !forms.has(token),
}

function derivations(tokens: string[]): number {
  const known = new Map<string, number>()
  const remembered = (key: string, count: () => number) => {
    let found = known.get(key)
    if (found === undefined) known.set(key, (found = Math.min(2, count())))
    return found
  }
  const count = (symbol: string, from: number, to: number): number => {
    if (symbol.length > 1 && symbol.includes('|')) return sum(symbol.split('|').map((choice) => count(choice, from, to)))
    if (symbol === '_' && to === from) return 1
    const forms = productions[symbol]
    if (!forms) return to === from + 1 && (accepts[symbol]?.(tokens[from]!) ?? tokens[from] === symbol) ? 1 : 0
    return remembered(`${symbol} ${from} ${to}`, () => sum(forms.map((form) => countAll(form, from, to))))
  }
  const countAll = (form: string, from: number, to: number): number => {
    const [first, rest] = split(form)
    if (!rest) return count(first, from, to)
    return remembered(`${form} ${from} ${to}`, () => {
      const needed = rest.split(' ').filter((symbol) => symbol !== '_').length
      let found = 0
      for (let middle = from; middle <= to - needed; middle++) {
        const begun = count(first, from, middle)
        if (begun) found += begun * countAll(rest, middle, to)
      }
      return found
    })
  }
  return count('batch', 0, tokens.length)
}

function split(form: string): [first: string, rest: string] {
  const end = form.indexOf(' ')
  return end < 0 ? [form, ''] : [form.slice(0, end), form.slice(end + 1)]
}

const sum = (numbers: number[]) => numbers.reduce((total, each) => total + each, 0)

/** Always the same sequence, so that a failure can be repeated. */
function dice(seed: number) {
  return (sides: number) => {
    seed = (Math.imul(seed, 1103515245) + 12345) & 0x7fffffff
    return (seed >>> 8) % sides
  }
}

function randomText(roll: (sides: number) => number): string[] {
  const pick = <Item>(items: Item[]) => items[roll(items.length)]!
  const write = (symbol: string, depth: number): string[] => {
    if (symbol.length > 1 && symbol.includes('|')) return write(pick(symbol.split('|')), depth)
    if (symbol === '_') return roll(4) ? [] : [' ']
    if (symbol === '__') return [' ']
    if (samples[symbol]) return [pick(samples[symbol])]
    const forms = productions[symbol]
    if (!forms) return [symbol]
    // Deep down, only the shortest production ends the text.
    const form = depth > 9 ? [...forms].sort((a, b) => a.split(' ').length - b.split(' ').length)[0]! : pick(forms)
    return form.split(' ').flatMap((part) => write(part, depth + 1))
  }
  return write('batch', 0)
}

function damaged(tokens: string[], roll: (sides: number) => number): string[] {
  const copy = [...tokens]
  const other = ['a', 'f', '(', ')', ' ', '+', '==', '5', '"x"', 'and', ',', ';', 'today', 'not', '=', '[', ']', 'interval', '-', '.']
  copy.splice(roll(copy.length), roll(2), ...(roll(3) ? [other[roll(other.length)]!] : []))
  return copy
}

/** The text as the lexer would cut it; random tokens may have grown together or begin with a blank. */
function asRead(tokens: string[]): string[] {
  const text = tokens.join('').trim()
  return text.match(/\s+|\d*\.\d+|\d+|"(?:[^"\\]|\\.)*"|\w+|[=!<>]=|./g) ?? []
}

const verdict = (text: string) => {
  try {
    return { readings: 1, tree: parse(text) }
  } catch (failure) {
    return { readings: (failure as Error).message.includes('more than one result') ? 2 : 0 }
  }
}

test('the parser accepts exactly the texts that have one derivation', { timeout: 120_000 }, () => {
  const seen = [0, 0, 0]
  for (let seed = 1; Math.min(...seen) < 12; seed++) {
    const roll = dice(seed * 7919)
    let tokens = randomText(roll)
    if (roll(2)) tokens = damaged(tokens, roll)
    tokens = asRead(tokens)
    if (tokens.length > 24 || !tokens.length) continue
    const text = tokens.join('')
    const expected = derivations(tokens)
    const { readings, tree } = verdict(text)
    expect(readings, text).toBe(expected)
    if (tree) expect(parse(toExprString(tree)), text).toEqual(tree)
    seen[expected]!++
  }
})
