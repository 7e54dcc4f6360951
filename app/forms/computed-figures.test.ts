import type { FieldDef } from 'core/lib/vyx-doctypes'
import { expect, it } from 'vitest'
import { computedFigures } from './computed-figures'

const number = (id: string, expr?: string): FieldDef => ({ id, path: `attributes.customFields.${id}`, type: 'number', expr })

it('finds the figures that are worked out anew each time, and no others', () => {
  const fields = [
    number('basic', 'basic = round(basic, 0); total = basic + hra; net = total - pf'),
    number('hra', 'hra = basic * .2'),
    number('total'),
    number('pf'),
    number('net'),
    number('stock', 'stock = if(isNew != true, opening, stock)'),
    number('sum', 'sum = reduce(lines, [all, line], all + line.sum, 0)'),
    number('broken', 'broken = ('),
    { ...number('day', 'day = today'), type: 'date' },
  ]
  expect([...computedFigures(fields)].map((path) => path.split('.').at(-1))).toEqual(['hra', 'total', 'net', 'sum'])
})
