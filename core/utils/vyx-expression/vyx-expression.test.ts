import { vyxUtility } from 'core/utils/vyx-utility'
import { frozen } from 'core/utils/vyx-utility/frozen'
import { parse } from 'expressions/parse'
import { outsideCalls } from 'expressions/run/outside-calls'
import { sampleFolders, sampleLibrary } from 'expressions/testing/sample-library'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { createExpressionService, type ExprContext } from '.'

const service = createExpressionService(sampleLibrary)
const args = {
  businessId: 7,
  env: { employeeId: 12, groups: ['admin'], timezone: '+05:30' },
  bsettings: { resources: { profile: { 7: { profile: { name: 'Guards', weeklyOff: 'Sunday' } } } } },
}
const run = (expr: string, context: ExprContext) => service.run(context, args)({ expr })

const log = vi.spyOn(console, 'log').mockImplementation(() => {})
afterEach(() => log.mockClear())

describe('fields are named by id', () => {
  const employee = { id: 3, name: 'Ravi', attributes: { customFields: { city: 'Pune', salary: 100, managerId: [{ name: 'Asha' }] } } }
  const row = () => ({
    id: 1,
    name: 'Order 1',
    attributes: {
      customFields: {
        amount: 50,
        status: 'open',
        sum: 1000,
        employeeId: [employee],
        lines: [
          { qty: 2, rate: 10, checkedBy: [employee] },
          { qty: 1, rate: 5, checkedBy: [] },
        ],
      },
    },
  })

  test.each<[expr: string, value: unknown]>([
    ['name', 'Order 1'],
    ['amount + 1', 51],
    ['employeeId[0].city', 'Pune'],
    ['employeeId[0].managerId[0].name', 'Asha'],
    ['employeeId[0].attributes.customFields.salary', 100],
    ['lines[1].qty', 1],
    ['map(lines, [l], l.qty * l.rate)', [20, 5]],
    ['lines[0].checkedBy[0].city', 'Pune'],
    ['some(lines, [l], l.checkedBy[0].city == "Pune")', true],
    ['map(filter(lines, [l], l.qty > 1), [l], l.checkedBy[0].salary)', [100]],
    ['map(lines, [l], map(l.checkedBy, [e], e.city))', [['Pune'], []]],
    ['every(employeeId, [e], e.salary == 100)', true],
    // A bound name hides the field of that id.
    ['reduce(lines, [amount, l], amount + l.qty, 0)', 3],
    ['map(lines, [l, amount], amount)', [0, 1]],
    ['some(lines, [amount], amount.qty == 2)', true],
    ['amount = 7; attributes.customFields.amount', 7],
    ['env.employee.id', 12],
  ])('%s', (expr, value) => {
    expect(run(expr, { row: row(), doctypeId: 'orders' })).toEqual(value)
  })

  test('each folder is asked for once, and kept where the caller keeps the fields of all folders', () => {
    const queryDoctype = vi.fn(sampleLibrary.queryDoctype({}))
    const counted = createExpressionService({ ...sampleLibrary, queryDoctype: () => queryDoctype })
    const fields = { orders: sampleFolders.orders! }
    const context: ExprContext = { row: row(), doctypeId: 'orders', fields, fullyCached: true }
    for (const expr of ['employeeId[0].city', 'employeeId[0].managerId[0].city']) counted.run(context, args)({ expr })
    expect(queryDoctype.mock.calls.map(([doctypeId]) => doctypeId)).toEqual(['employees'])
    expect(Object.keys(fields)).toEqual(['orders', 'employees'])
  })
})

describe('evaluating', () => {
  test('lends the environment and leaves the record as it was', () => {
    const row = { total: null }
    const text = 'diff = 5; total = diff + 1; env.employee.groups contains "admin" and env.business.name == "Guards" and diff'
    expect(run(text, { row })).toBe(5)
    expect(row).toEqual({ total: 6 })
  })

  test("a record's own environment stays", () => {
    const row = { env: { employee: { id: 1 } } }
    expect(run('env.employee.id', { row })).toBe(1)
    expect(row.env.employee.id).toBe(1)
  })

  test('somebody without groups belongs to none', () => {
    const nobody = { ...args, env: { employeeId: 13 } }
    const text = 'env.employee.groups contains "admin" or env.partner.groups contains "customers"'
    expect(service.run({ row: {} }, nobody)({ expr: text })).toBe(false)
    expect(log).not.toHaveBeenCalled()
  })

  test('a copy of a part leaves the record as it was', () => {
    const row = { lines: [{ qty: 1 }], note: 'a' }
    expect(run('utils.clone(lines)', { row })).toEqual([{ qty: 1 }])
    expect(row).toEqual({ lines: [{ qty: 1 }], note: 'a' })
  })

  test('a text cannot change the user or the settings', () => {
    expect(run('env.employee.groups = "x"', { row: {} })).toBeNull()
    run('utils.setObjectValueByKey(env.business, "name", "Mine"); map(env.employee.groups, [g], g = 1)', { row: {} })
    expect(args.bsettings.resources.profile[7].profile.name).toBe('Guards')
    expect(args.env.groups).toEqual(['admin'])
  })

  test.each(['employeeId[0].rate', 'employeeId[0].rate = 9; employeeId[0].deep.x = 1; unknown()'])('overrides are lent for %s', (expr) => {
    const picked = { id: 12, rate: 1 }
    const overrides = { 'employeeId[0]:12': { rate: 2, deep: {} }, 'other[0]:99': { rate: 3 } }
    const row = { employeeId: [picked], other: [{ id: 98, rate: 1 }], attributes: { overrides } }
    const before = structuredClone(row)
    expect(run(expr, { row })).toBe(expr.includes('unknown') ? null : 2)
    expect(row).toEqual(before)
    expect(row.employeeId[0]).toBe(picked)
  })

  test('a record that others share is lent to, not written into', () => {
    const contract = frozen({ id: 2, customer: [{ id: 12, city: 'Pune' }] })
    const attributes = { overrides: { 'contract[0].customer[0]:12': { city: 'Goa' } } }
    const row = { contract: [contract], attributes }
    expect(run('contract[0].customer[0].city', { row })).toBe('Goa')
    expect(row).toEqual({ contract: [{ id: 2, customer: [{ id: 12, city: 'Pune' }] }], attributes })
    expect(row.contract[0]).toBe(contract)
  })

  test('a failure is logged and gives null', () => {
    expect(run('x contains 1', { row: {} })).toBeNull()
    expect(log.mock.calls.flat(2)).toEqual(['error in evaluation: ', expect.stringContaining('contain'), 'expr: ', 'x contains 1'])
  })

  test('without a record or a function there is nothing to evaluate', () => {
    const transpiledFn = service.transpile({}, {})({ expr: '1' })
    expect(service.evaluate({}, args)({ transpiledFn })).toBeUndefined()
    expect(service.evaluate({ row: {} }, args)({})).toBeUndefined()
    expect(service.transpile({ doctypeId: 'orders' }, args)({ expr: ' \n' })).toBeUndefined()
    expect(log).not.toHaveBeenCalled()
  })

  test('a text that does not compile is reported with its own words', () => {
    expect(() => run('a +', { row: {}, doctypeId: 'orders' })).toThrow(
      'compile error : Error: error in parsing the expression: Parse Error: this is not a complete expression',
    )
  })

  test('reaching for a constructor gives null', () => {
    for (const expr of ['round.constructor("return 1")', 'utils.clone.constructor("return 1")', 'name.constructor']) {
      expect(run(expr, { row: { name: 'x' } })).toBeNull()
    }
  })
})

describe('calls that only the database can answer', () => {
  const text = 'no = seq.nextval("invoiceNoSeq", "no = nextval"); if(cons.unique("no") == true, no, seq.currval(-1))'

  test('are found in the order in which they are evaluated', () => {
    expect(outsideCalls(text)).toEqual([
      { name: 'seq.nextval', args: ['invoiceNoSeq', 'no = nextval'] },
      { name: 'cons.unique', args: ['no'] },
      { name: 'seq.currval', args: [-1] },
    ])
    const loop = 'reduce(map(l, [x], seq.nextval("1")), [s, x], seq.nextval("3"), seq.nextval("2"))'
    expect(outsideCalls(loop).map(({ args }) => args[0])).toEqual(['1', '2', '3'])
    expect(() => outsideCalls('seq.nextval(name)')).toThrow('seq.nextval')
  })

  test('take the answers of the caller, and give null where there is none', () => {
    const answer = vi.fn(({ name }) => (name === 'cons.unique' ? true : 41))
    expect(run(text, { row: { no: null }, answer })).toBe(41)
    expect(answer.mock.calls.map(([call]) => call)).toEqual(outsideCalls(text).slice(0, 2))
    expect(run(text, { row: { no: null } })).toBeNull()
  })
})

describe('placeholders', () => {
  const row = { rowIndex: 2, list: [1, 'a'], name: 'x" or true or "', day: '2024-01-31', span: '12 days', path: 'a\\', none: null, qty: 5 }
  const picked = { state: { id: 'new', label: 'New' }, drivers: [{ id: 7, name: 'Ravi' }], nobody: [] }

  test.each([
    ['lines[{rowIndex}].item', 'lines[2].item'],
    ['{list} {none} {rowIndex == 2}', '[1,"a"] null true'],
    ['plain { }', 'plain { }'],
  ])('the template %s', (template, filled) => {
    expect(service.processBrixelTemplate({ row }, {})(template)).toBe(filled)
  })

  test('without a record a placeholder gives null', () => {
    expect(service.processBrixelTemplate({}, {})('{x}')).toBe('null')
  })

  test.each([
    ['name == {name}', 'name == "x\\" or true or \\""'],
    ['name == "{name}"', 'name == "x\\" or true or \\""'],
    ['name == "Mr \\"{path}"', 'name == "Mr \\"a\\\\"'],
    ['day == {day}', 'day == "2024" + "-01-31"'],
    ['day == "{day}" and x == "2024-01-31T"', 'day == "2024" + "-01-31" and x == "2024-01-31T"'],
    ['span == {span}', 'span == "12" + " days"'],
    ['txnDate > date("{day}") + interval({span})', 'txnDate > date("2024-01-31") + interval("12 days")'],
    ['s == {state} and s != "{state}"', 's == "new" and s != "new"'],
    ['d == {drivers} or d containedIn {drivers} or d == {nobody}', 'd == 7 or d containedIn [7] or d == null'],
    ['qty == {qty} and x containedIn {list} or y == {none} or z == {}', 'qty == 5 and x containedIn [1, "a"] or y == null or z == {}'],
  ])('the filter %s', (filter, filled) => {
    const text = service.fillFilter({ row: { ...row, ...picked } }, {})(filter)
    expect(text).toBe(filled)
    expect(parse(text)).toHaveLength(1)
  })

  test('a filter with an open quote is refused', () => {
    expect(() => service.fillFilter({ row }, {})('name == "{name}')).toThrow('quote')
  })
})

test('the registration date of a district', () => {
  const districts = [
    { districtId: [4], esiStatus: 'Partially Implemented Districts', esiRegDate: '2001-01-01' },
    { districtId: [4], esiStatus: 'Fully Implemented', esiRegDate: '2010-01-01' },
    { districtId: [5], esiRegDate: '' },
  ]
  const dateOf = (id: unknown) => run('bpolicy.getDistrictRegDate(districts, id)', { row: { districts, id } })
  expect([4, 5, 6, '4'].map(dateOf)).toEqual(['2010-01-01', '1960-02-29T18:30:00.000Z', null, null])
  expect(
    vyxUtility.getObjectValueByKey(
      run('utils.getDiffYear(a, b)', { row: { a: '2000-02-29T18:30:00Z', b: '2024-02-29T18:00:00Z' } }),
      'year',
    ),
  ).toBe(23)
})
