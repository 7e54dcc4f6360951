import { expect, it } from 'vitest'
import { createBusinessDoctypes } from './business-doctypes'

it.each([
  ['the own firm', false, false],
  ['a partner', true, true],
])('an administrator finds what only administrators may change in a folder of %s: locked %s', (_firm, shared, isLocked) => {
  const doctypes = createBusinessDoctypes()({ businessId: 5, shared, env: { groups: ['admin'] }, bsettings: {} })
  const limit = { id: 'limit', type: 'text', readonlyExpr: 'not (env.employee.groups contains "admin")' } as const
  const transpiledFns = doctypes.transpileFields('credits', [limit])
  const [field] = doctypes.evaluateFields('credits', [{ ...limit }], { row: { id: 1 }, transpiledFns })
  expect(field.readonly).toBe(isLocked)
})
