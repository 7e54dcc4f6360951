import { expect, it } from 'vitest'
import { definitionIn } from './definition'

const part = (...exprs: string[]) => ({
  dataSource: 'products',
  projections: { cols: exprs.map((expr, at) => ({ header: `c${at}`, expr })) },
})
const texts = (from: number, count: number) => Array.from({ length: count }, (_, at) => `price + ${from + at}`)
const combined = (...config: object[]) => ({ reportType: 'predefined', config })

it('a report computes up to 500 different texts, over all its parts', () => {
  const parts = [part(...texts(0, 200)), part(...texts(200, 200)), part(...texts(0, 200))]
  expect(() => definitionIn(combined(...parts, part(...texts(400, 100))))).not.toThrow()
  const message = 'This report computes too much. Please make several reports of it.'
  expect(() => definitionIn(combined(...parts, part(...texts(400, 101))))).toThrow(message)
})

it.each([
  ['filter', { ...part('price'), filters: 'x'.repeat(50_001) }],
  ['column', part('x'.repeat(50_001))],
])('nobody waits for a %s of more than 50,000 letters', (_, config) => {
  expect(() => definitionIn(config)).toThrow('A filter or column of this report is too long. Please shorten it.')
})
