/** Literals of a condition, and the days of the business's calendar. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { listItems, literalNumber, literalText } from 'expressions/parse'
import type { SqlOperand } from './operands'
import { quote, quoteJson } from './sql-text'

const words: Record<string, (timezone?: string) => SqlOperand> = {
  null: () => ({ type: 'null', dbExpr: 'null', isConstant: true }),
  true: () => ({ type: 'boolean', dbExpr: 'true', isConstant: true, value: true }),
  false: () => ({ type: 'boolean', dbExpr: 'false', isConstant: true, value: false }),
  // Without a value, because JSON has no such number.
  Infinity: () => ({ type: 'number', dbExpr: "'Infinity'::numeric", isConstant: true }),
  NaN: () => ({ dbExpr: 'NaN', isConstant: true }),
  '{}': () => ({ dbExpr: '{}', isConstant: true }),
  today: (timezone) => businessDay(timezone, 0),
  yesterday: (timezone) => businessDay(timezone, -1),
  tomorrow: (timezone) => businessDay(timezone, 1),
}

/** A literal of the parse tree as a constant. */
export function parseOperand(text: string, timezone?: string): SqlOperand {
  if (Object.hasOwn(words, text)) return words[text](timezone)
  if (text.startsWith('"')) return textConstant(literalText(text))
  if (text.startsWith('[')) return listConstant(listItems(text))
  // A number is written anew: two minus signs would begin a comment in SQL.
  const value = literalNumber(text)
  return { type: 'number', dbExpr: String(value), isConstant: true, value }
}

export function textConstant(value: string): SqlOperand {
  return { type: 'string', dbExpr: quote(value), isConstant: true, value }
}

/** The instant at which a calendar day begins for the business. */
export function dayConstant(day: Date, timezone?: string): SqlOperand {
  const { start } = vyxUtility.getDayBoundary(day, timezone)
  return { type: 'date', dbExpr: `(${quote(start.toISOString())} )::timestamp with time zone`, isConstant: true }
}

/** A date whose local fields show the business's clock. */
export function businessNow(timezone?: string): Date {
  return vyxUtility.translateDateToBusinessTimezone(new Date(), timezone)
}

function businessDay(timezone: string | undefined, shift: number): SqlOperand {
  const now = businessNow(timezone)
  return dayConstant(new Date(now.getFullYear(), now.getMonth(), now.getDate() + shift), timezone)
}

function listConstant(value: (string | number)[]): SqlOperand {
  return { type: 'array', dbExpr: quoteJson(value), isConstant: true, value }
}
