/** Kinds of operators. */
import type { Operator } from './tree'

export type Order = '<' | '<=' | '>' | '>='
const orders: Operator[] = ['<', '<=', '>', '>=']
export const isOrder = (operator: Operator): operator is Order => orders.includes(operator)

/** All others are conditions. */
const computing: Operator[] = ['+', '-', '*', '/', '%']
export const isComputing = (operator: Operator) => computing.includes(operator)
