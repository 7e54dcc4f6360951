/** The operators of conditions: what they accept on either side, and the SQL that they become. */
import { isComputing, isOrder, type Operator, type Order } from 'expressions/parse'
import { textConstant } from './constants'
import { applyFnJoin } from './joins'
import { isPosition, rightTerm, type SqlOperand, term } from './operands'
import { patternText, quote, quoteJson } from './sql-text'

type Writer = (left: SqlOperand, right: SqlOperand) => string

/** SQL by the types of both sides, written "left,right". */
type Rules = Record<string, Writer>

/** What a record does not have can be part of nothing. */
const never: Writer = () => 'false'

const plainPairs = ['string,string', 'number,number', 'boolean,boolean']

const orders: Record<Order, (left: number, right: number) => boolean> = {
  '<': (left, right) => left < right,
  '<=': (left, right) => left <= right,
  '>': (left, right) => left > right,
  '>=': (left, right) => left >= right,
}

const opTable: { [Name in Operator]?: Rules } = {
  '+': {
    'number,number': between('+'),
    'string,string': (l, r) => `${term(l)} || ${rightTerm(r)}`,
    'date,dtInterval': between('+  interval'),
  },
  '-': { 'number,number': between('-'), 'date,dtInterval': between('-  interval') },
  '*': { 'number,number': between('*') },
  '/': { 'number,number': divide },
  '>': ordered('>'),
  '>=': ordered('>='),
  '<': ordered('<'),
  '<=': ordered('<='),
  '==': {
    ...forPairs(plainPairs, equals),
    'date,date': between('='),
    ...forPicked((picked, id) => isOnly(picked, id)),
    ...forPairs(['string,null', 'number,null', 'boolean,null', 'date,null', 'jsonbArray,null'], (l) => `${term(l, true)} IS NULL`),
  },
  '!=': {
    // What is empty differs from every value.
    ...forPairs([...plainPairs, 'date,date'], between('is distinct from')),
    ...forPicked((picked, id) => `(${isOnly(picked, id)}) is not true`),
    ...forPairs(['string,null', 'number,null', 'boolean,null', 'date,null', 'jsonbArray,null'], (l) => `${term(l, true)} IS NOT NULL`),
  },
  contains: {
    'string,string': like((l, pattern) => `${l} like(${pattern})`, '%', '%'),
    ...forPairs(['string,null', 'jsonbArray,null'], never),
    'jsonbArray,string': (l, r) => `${term(l)} @> ${r.isConstant ? `(${quoteJson(r.value)})::jsonb` : jsonText(r)}`,
    'jsonbArray,number': (l, r) => `${term(l)} @> (${r.isConstant ? quote(term(r)) : `${term(r)}::text`})::jsonb`,
    'jsonbArray,array': (l, r) => `${term(l)} @> ${quoteJson(r.value)}::jsonb`,
    'array,jsonbArray': (l, r) => `${quoteJson(l.value)}::jsonb @> ${rightTerm(r)}`,
  },
  icontains: { 'string,string': like((l, pattern) => `${l} ilike(${pattern})`, '%', '%'), 'string,null': never },
  containedIn: {
    ...forPairs(['string,null', 'number,null', 'jsonbArray,null'], never),
    'number,array': (l, r) => inList(l, (r.value as unknown[]).filter((item) => typeof item === 'number').map(String)),
    // Options may have numbers as ids, which are text here.
    'string,array': (l, r) =>
      inList(
        l,
        (r.value as unknown[]).map((item) => quote(String(item))),
      ),
    'number,jsonbArray': (l, r) => `${l.isConstant ? `${quote(term(l))}::jsonb` : `(${term(l)})::text::jsonb`} <@ (${term(r)})::jsonb`,
    'string,jsonbArray': (l, r) => `${l.isConstant ? `( ${quoteJson(l.value)} )::jsonb` : jsonText(l)} <@  (${term(r)})::jsonb`,
    'array,jsonbArray': (l, r) => `${quoteJson(l.value)}::jsonb <@ (${term(r)})::jsonb`,
    'jsonbArray,array': (l, r) => `${term(l)} <@ ${quoteJson(r.value)}::jsonb`,
  },
  beginsWith: { 'string,string': like((l, pattern) => `${l} like(${pattern}) `, '', '%'), 'string,null': never },
  ibeginsWith: { 'string,string': like((l, pattern) => `${l} ilike(${pattern}) `, '', '%'), 'string,null': never },
  endsWith: { 'string,string': like((l, pattern) => `${l} like( ${pattern} )`, '%', ''), 'string,null': never },
  iendsWith: { 'string,string': like((l, pattern) => `${l} ilike( ${pattern} )`, '%', ''), 'string,null': never },
  and: { 'boolean,boolean': connect('and') },
  or: { 'boolean,boolean': connect('or') },
}

/** Joins two operands by an operator. Conditions on the same referenced record become one condition on it. */
export function applyGeneric(left: SqlOperand, right: SqlOperand, operator: Operator): SqlOperand {
  const write = opTable[operator]?.[`${left.type},${right.type}`]
  const isConnective = operator === 'and' || operator === 'or'
  const onOneRecord = left.path === undefined || right.path === undefined || left.path === right.path
  if (!write || !(onOneRecord || isConnective)) {
    throw new Error(`invalid operation ${operator} on types: ${left.type ?? 'none'}, ${right.type ?? 'none'}`)
  }
  if (isConnective && (left.path ?? '') !== (right.path ?? '')) return applyGeneric(applyFnJoin(left), applyFnJoin(right), operator)
  if (operator === '+' && typeof left.value === 'string' && typeof right.value === 'string') return textConstant(left.value + right.value)
  return {
    type: isComputing(operator) ? left.type : 'boolean',
    dbExpr: write(left, right),
    form: 'operation',
    connective: isConnective ? operator : undefined,
    asksForLack: asksForLack(left, right, operator),
    path: left.path ?? right.path,
    stack: left.stack ?? right.stack,
  }
}

function asksForLack(left: SqlOperand, right: SqlOperand, operator: Operator): boolean | undefined {
  if (operator === 'and') return left.asksForLack && right.asksForLack
  if (operator === 'or') return left.asksForLack || right.asksForLack
  return right.type === 'null' ? operator === '==' : operator === '!=' || isOrder(operator)
}

function between(operator: string): Writer {
  return (left, right) => `${term(left)} ${operator} ${term(right)}`
}

/** "a or b or c" stays flat: in brackets within brackets a long list of alternatives would overtax the database. */
function connect(connective: 'and' | 'or'): Writer {
  return (left, right) => {
    const [before, after] = [left.connective === connective ? left.dbExpr! : term(left), term(right)]
    return `${before} ${connective} ${before.length + after.length > longCondition ? inTime(after) : after}`
  }
}

/** In letters of SQL. Of one that is longer each part is tested with an eye on the clock. */
const longCondition = 2000

/** The embedded engine serves nobody else meanwhile, so a search that takes seconds is ended. */
function inTime(test: string, isQuick = 'false'): string {
  return `(case when ${isQuick} or clock_timestamp() < statement_timestamp() + interval '5 seconds' or vyx_too_late(null) then ${test} end)`
}

function forPairs(pairs: string[], write: Writer): Rules {
  return Object.fromEntries(pairs.map((pair) => [pair, write]))
}

/** A picked list beside an id, on either side. */
function forPicked(write: Writer): Rules {
  return {
    ...forPairs(['jsonbArray,number', 'jsonbArray,string'], write),
    ...forPairs(['number,jsonbArray', 'string,jsonbArray'], (id, picked) => write(picked, id)),
  }
}

/** Whether one record alone is picked. A text is also the number that it spells. */
function isOnly(picked: SqlOperand, id: SqlOperand): string {
  const text = `(${term(id)})::text`
  return `${term(picked)} in (jsonb_build_array(${text}), jsonb_build_array(vyx_number(${text})))`
}

/**
 * Texts follow the order of their characters, as everywhere else, and not the language of the database. A value that a record did
 * not have counts as 0, as a day long ago, and beside a text as nothing that could be compared.
 */
function ordered(operator: Order): Rules {
  const holds = orders[operator]
  const compare: Writer = (left, right) => {
    const isLeftOut = typeof right.value === 'number' && !holds(0, right.value)
    return between(operator)(isLeftOut ? { ...left, isFilled: false } : left, right)
  }
  return {
    ...{ 'number,number': compare, 'date,date': compare },
    'string,string': (l, r) => `${term(l)} ${operator} ${rightTerm(r)} collate "C"`,
    'number,null': (l) => `${term(l)} ${operator} 0`,
    'date,null': (l) => `${term(l)} ${operator} 'epoch'::timestamptz`,
    'string,null': never,
  }
}

/** A divisor of 0 in one record must not end the query, and whole numbers must not divide without a rest. */
function divide(left: SqlOperand, right: SqlOperand): string {
  const dividend = left.dbTokens?.length ? term(left) : `${term(left)}::numeric`
  return `${dividend} / ${right.value ? term(right) : `nullif(${term(right)}, 0)`}`
}

/** Equality with a constant is a containment test, which the index on the documents answers. */
function equals(left: SqlOperand, right: SqlOperand): string {
  const mayBeNumber = left.isOption && String(Number(right.value)) === right.value
  if (!left.dbTokens?.length || right.value === undefined || mayBeNumber) return between('=')(left, right)
  const document = left.dbTokens.reduceRight<unknown>((inner, step) => (isPosition(step) ? [inner] : { [step]: inner }), right.value)
  return `${left.colName} @> (${quoteJson(document)})::jsonb`
}

/** Each letter of the one may be compared with each letter of the other. */
const mostSearched = 500
const quickComparisons = 25_000

function like(write: (left: string, pattern: string) => string, before: string, after: string): Writer {
  return (left, right) => {
    const text = term(left)
    if (right.isConstant) {
      const wanted = String(right.value)
      if (wanted.length > mostSearched) throw new Error(`A text that is searched for may have up to ${mostSearched} letters.`)
      const found = write(text, quote(before + patternText(wanted) + after))
      const quickLength = Math.floor(quickComparisons / (wanted.length + 1))
      return left.isConstant ? found : inTime(found, `octet_length(${text}) < ${quickLength}`)
    }
    const parts = [before && quote(before), `replace(${term(right)}, '\\', '\\\\')`, after && quote(after)]
    const found = write(text, parts.filter(Boolean).join(' || '))
    const isQuick = `octet_length(${text})::bigint * length(${term(right)}) < ${quickComparisons}`
    return `(case when length(${term(right)}) <= ${mostSearched} then ${inTime(found, isQuick)} end)`
  }
}

function jsonText(operand: SqlOperand): string {
  return `to_jsonb((${term(operand)})::text)`
}

function inList(left: SqlOperand, items: string[]): string {
  return items.length ? `${term(left)} IN (${items.join(',')})` : 'false'
}
