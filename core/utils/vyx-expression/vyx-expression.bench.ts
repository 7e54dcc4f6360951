/** What a rule costs: to read, to compute, and to compute with the caller's environment. */
import { lib } from 'expressions/compile/js/lib'
import { parse } from 'expressions/parse'
import { readTokens } from 'expressions/parse/lexer'
import { sampleLibrary } from 'expressions/testing/sample-library'
import { bench, describe } from 'vitest'
import { createExpressionService } from '.'

const service = createExpressionService(sampleLibrary)
const rule = 'if(urgent == true and amount > 100, reduce(lines, [sum, l], sum + l.qty * l.rate, 0), amount * 0.9)'
const transpiledFn = service.transpile({ doctypeId: 'orders' }, {})({ expr: rule })!

const orders = Array.from({ length: 10_000 }, (_, id) => ({
  id,
  name: `Order ${id}`,
  attributes: {
    customFields: { urgent: id % 2 === 0, amount: id % 300, lines: [1, 2, 3].map((qty) => ({ qty, rate: id % 7 })) },
  },
}))

describe('a rule over 10,000 records', () => {
  // Kept, or the work would be optimised away.
  const results: unknown[] = orders.map(() => 0)
  bench('the compiled rule', () => {
    for (const order of orders) results[order.id] = transpiledFn(order, lib)
  })
  const byHand = ({ attributes }: (typeof orders)[number]) => {
    const { urgent, amount, lines } = attributes.customFields
    return urgent === true && amount > 100 ? lines.reduce((sum, line) => sum + line.qty * line.rate, 0) : amount * 0.9
  }
  bench('the same rule by hand', () => {
    for (const order of orders) results[order.id] = byHand(order)
  })
})

describe('evaluating a record 40 times, as a form does', () => {
  const env = { employeeId: 5, groups: ['team', 'admin'], timezone: '+05:30' }
  const times = Array.from({ length: 40 })
  bench('evaluate with environment', () => {
    const evaluate = service.evaluate({ row: orders[400] }, { env })
    for (const _ of times) evaluate({ transpiledFn })
  })
  bench('the bare function', () => {
    for (const _ of times) transpiledFn(orders[400]!, lib)
  })
})

describe('long rules, read for the first time', () => {
  const long = `x = map(employees, [e, i], if(e.status == "active" and env.employee.groups contains "admin", e.salary * 12 + 500, 0)); ${rule}`
  let count = 0
  // A text that was read before would come from memory.
  const fresh = () => `${long}; ${count++}`
  bench('parsing', () => {
    parse(fresh())
  })
  bench('cutting into tokens', () => {
    readTokens(fresh())
  })
})
