import type { DoctypeArgs } from 'core/utils/vyx-utility/records'
import { brixelText, leaveOutEmpty } from 'expressions/parse'
import { Expression } from 'expressions/run/expression'
import { employees, orderLibrary, orders, toRow } from 'expressions/testing/sample-orders'
import type { Db } from 'server/db'
import { openTestDb, testEngines } from 'server/db/testing'
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from 'vitest'
import { type Aliases, createSqlCompiler, type ScopeParams } from './index'

const compileSql = createSqlCompiler(orderLibrary)
const args: DoctypeArgs = { businessId: 7, env: { timezone: '+05:30' } }
const env = { employee: { id: 1, groups: ['sales', 'hr'], role: ['open', 'late'] } }
const sql = (text: string, scope: Partial<ScopeParams> = {}) => compileSql(text, { doctypeId: 'orders', ...scope }, args)

afterEach(() => {
  vi.useRealTimers()
})

describe.each(testEngines)('conditions on %s', (engine) => {
  let db: Db
  beforeAll(async () => {
    db = await openTestDb(engine)
    for (const [type, records] of Object.entries({ employees, orders })) {
      for (const record of records) {
        await db.rows(
          `insert into applications.docs (id, name, txn_date, created_by, attributes, owner_business_id, type)
          values ($1, $2, $3, $4, $5, 7, $6)`,
          [...toRow(record), type],
        )
      }
    }
  })
  afterAll(() => db.close())

  const idsByCondition = (text: string, scope?: Partial<ScopeParams>) =>
    db.transaction(
      async (t) => {
        const found = await t.rows<{ id: number }>(
          `select id from applications.docs, (select $1::jsonb as env) as caller
          where owner_business_id = 7 and type = 'orders' and ( ${sql(text, scope)[0].dbExpr} ) order by id`,
          [JSON.stringify(env)],
        )
        return found.map(({ id }) => id)
      },
      { timezone: '+05:30' },
    )

  const idsByFunction = (text: string, records = orders, isSearch = false) => {
    const expression = new Expression(text)
    expression.parse()
    if (isSearch) leaveOutEmpty(expression.ast!)
    const fn = expression.compile()
    return records.filter((order) => holds(() => fn({ ...order, env }, {}))).map(({ id }) => id)
  }

  it.each([
    'amount > 100',
    'envGroups contains "sales" and amount > 100',
    'envAddressbookId == createdBy',
    'status != "open"',
    'remarks != "Z:\\\\temp"',
    'qty > null',
    'employeeId == 2',
    'employeeId == "2"',
    '2 == employeeId',
    'employeeId != 2',
    'employeeId contains 2',
    'employeeId containedIn [2, 3]',
    'createdBy == 3',
    'createdBy containedIn [1, 2]',
    'some(lines, [line], line.checkedBy == 2)',
    'amount == 100',
    '100 == amount',
    'amount != 100',
    'amount * 2 + 1 > 1000 or amount < 2',
    '(amount > 600 or urgent) and qty > 3',
    'amount - 3 / 2 * 100 == 350',
    'amount containedIn [1, 99.50]',
    'urgent',
    'urgent == true',
    'urgent == false',
    'status == null',
    'dueDate != null',
    'status == "open"',
    'status containedIn ["late", "done"]',
    'priority == "1"',
    'status containedIn env.employee.role',
    'env.employee.role contains status',
    'remarks contains "pipe"',
    'remarks contains "\\\\"',
    'remarks == "12\\" pipe"',
    'remarks + "!" == "42!"',
    '"!" + remarks == "!42"',
    'status > remarks',
    'dueDate > date("2024-03-15")',
    'dueDate == txnDate',
    'dueDate > txnDate',
    'period.max > dueDate',
    'employeeId[0].city == "Pune"',
    'employeeId[0].salary > 30 and employeeId[0].city == "Pune" and amount > 100',
    'employeeId[0].city == "Delhi" or amount > 700',
    'amount > 700 or employeeId[0].city == "Delhi"',
    'employeeId[0].city == "Delhi" or env.employee.id == 1 and amount < 100',
    '(amount < 100 or employeeId[0].city == "Delhi") and employeeId[0].salary > 30',
    'employeeId[0].managerId[0].name == "Ravi O\'Neil"',
    'createdBy[0].name == "Asha"',
    'createdBy[0].id == env.employee.id',
    'lines[0].checkedBy[0].city == "Delhi"',
    'some(lines, [line], line.item == "bolt" and line.qty > 20)',
    'some(lines, [line], line.qty * line.rate > amount / 2) and amount > 200',
    'some(lines, [line], line.checkedBy[0].city == "Pune" and employeeId[0].city == "Pune" and line.qty < 20)',
    'every(lines, [line], line.qty < 20) and lines != null and amount > 100',
    'some(employeeId[0].skills, [skill], skill.level > 4)',
    'qty < 5',
    'amount - 600 < qty',
    'qty * 2 == 0',
    '0 >= qty - 3',
    'dueDate < date("2024-05-20")',
    'dueDate + interval("1 month") <= txnDate',
    'employeeId[0].id != 2',
    'employeeId[0].salary < 40',
    'employeeId[0].managerId[0].name != "Ravi O\'Neil"',
    'employeeId[0].managerId[0].id == null and amount > 100',
    'employeeId[0].city != "Pune" and employeeId[0].salary <= 60 or amount > 700',
    'some(lines, [line], line.checkedBy[0].city != "Pune")',
    'some(lines, [line], line.qty < 10)',
    'some(lines, [a], some(lines, [b], a.qty + b.qty > 50))',
    'some(lines, [a], every(lines, [b], a.rate >= b.rate and b.qty < 20)) and amount > 100',
  ])('pick the same records as the function of %s', async (text) => {
    const found = await idsByCondition(text)
    expect(found).toEqual(idsByFunction(text))
    expect([0, orders.length]).not.toContain(found.length)
  })

  it.each([
    ['qty < 5', [12, 13, 14]],
    ['100 > qty * 2 and amount >= 0', [11, 12, 13, 14]],
    ['qty != 5', [12, 13, 14, 15]],
    ['dueDate < today', [11, 12, 13, 15]],
    ['dueDate + interval("1 week") <= txnDate', [12]],
    ['period.max < dueDate or amount == 1', [11, 15]],
    ['env.employee.id < amount', [11, 12, 13, 14]],
    ['employeeId[0].salary < 40', [11, 12]],
    ['employeeId[0].city != "Pune"', [12, 14, 15]],
    ['some(lines, [line], line.checkedBy[0].salary < 40)', [11, 13]],
    ['(qty < 5) == false', [11, 15]],
  ])('find what %s says, also by the function, and no record that has nothing to compare', async (text, ids) => {
    expect(await idsByCondition(text, { isSearch: true })).toEqual(ids)
    expect(idsByFunction(text, orders, true)).toEqual(ids)
  })

  it.each(['status == "open"', 'status != "open"', 'status contains "pe"', 'status containedIn ["open", "late"]'])(
    'pick the same records as the function of %s, which sees chosen options',
    async (text) => {
      const chosen = orders.map((order) => ({ ...order, status: order.status && { id: order.status, label: 'Chosen' } }))
      const found = idsByFunction(text, chosen)
      expect(await idsByCondition(text)).toEqual(found)
      expect([0, orders.length]).not.toContain(found.length)
    },
  )

  it.each([
    ['status = "open"', [11, 14]],
    ['(employeeId = 2)', [12]],
    ['some(lines, [line], line.item = "bolt")', [11, 13]],
  ])('compare where a rule writes %s', async (text, ids) => {
    expect(await idsByCondition(text, { isRule: true })).toEqual(ids)
  })

  it('find every name and text exactly', async () => {
    for (const { id, name, remarks } of orders) {
      expect(await idsByCondition(`name == ${brixelText(name)}`)).toEqual([id])
      expect(await idsByCondition(`remarks == ${brixelText(remarks as string)}`)).toEqual([id])
      for (const operator of ['contains', 'icontains', 'beginsWith', 'ibeginsWith', 'endsWith', 'iendsWith']) {
        expect(await idsByCondition(`name ${operator} ${brixelText(name)}`)).toEqual([id])
        expect(await idsByCondition(`name ${operator} name`)).toHaveLength(orders.length)
      }
    }
  })

  it.each([
    ['lines[1].item == "bolt"', [11, 13]],
    ['amount / qty > 100', [14]],
    ['number(remarks) > 40', [13]],
    ['getMonth(txnDate) == "05" and getYear(txnDate) == "2024"', [13]],
    ['getMonth(dueDate) == getMonth(txnDate)', [11, 15]],
    ['dueDate + interval("1 month") > period.max + interval("30 days") and floor(amount) == 500', [11]],
    ['ceil(amount / 2) == 50', [12, 13]],
    ['employeeId contains 2', [12]],
    ['employeeId contains [3] or employeeId containedIn [1, 2]', [11, 12, 13]],
    ['3 containedIn employeeId or amount containedIn []', [11]],
    ['every(employeeId[0].skills, [skill], skill.level > 2)', [11]],
    ['every(lines, [line], line.qty > 0)', [11, 13, 14]],
    ['every(lines, [line], line.checkedBy[0].city == "Pune")', [13]],
  ])('answer %s', async (text, ids) => {
    expect(await idsByCondition(text)).toEqual(ids)
  })

  it.each([
    ['2024-06-01T18:29:00Z', [13]],
    ['2024-06-01T18:31:00Z', [15]],
  ])('know the business day at %s', async (now, ids) => {
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(now) })
    expect(await idsByCondition('dueDate >= today and dueDate < tomorrow')).toEqual(ids)
  })

  it('keep a text a text where minus signs would begin a comment', async () => {
    const [{ dbExpr }] = sql('if(urgent == true, --5, number("\n) union select 1"))')
    expect(await db.rows(`select ${dbExpr} as v from (select '{"customFields":{"urgent":true}}'::jsonb as attributes) as row`)).toEqual([
      { v: 5 },
    ])
  })
})

describe('a text as SQL', () => {
  const amount = "( attributes->'customFields'->>'amount' )::numeric"

  it.each([
    ['amount', 'number', amount],
    ['employeeId', 'jsonbArray', "attributes->'customFields'->'employeeId'"],
    ['createdBy', 'number', 'created_by'],
    ['dueDate', 'date', "vyx_set_date_to_local_timezone(( attributes->'customFields'->>'dueDate' )::timestamp, '+5:30'::text)"],
    ['date("2020-01-05 10:00:00")', 'date', "('2020-01-04T18:30:00.000Z' )::timestamp with time zone"],
    ['amount == 1.50', 'boolean', `attributes @> ('{"customFields":{"amount":1.5}}')::jsonb`],
    ['lines[1].qty == 5', 'boolean', `attributes @> ('{"customFields":{"lines":[{"qty":5}]}}')::jsonb`],
    ['amount > 5 and name == "O\'Neil"', 'boolean', `(${amount} > 5) and (name = 'O''Neil')`],
    [
      'if(urgent == true, 1, 2)',
      'variable',
      `(CASE WHEN ( attributes @> ('{"customFields":{"urgent":true}}')::jsonb ) THEN ( 1 ) ELSE ( 2 ) END)`,
    ],
    [
      'employeeId[0].name == "Asha"',
      'boolean',
      "( attributes->'customFields'->'employeeId'->>0 )::numeric IN ( SELECT ID FROM applications.docs" +
        " Where owner_business_id = 7 and type ='employees' and ( name = 'Asha' ) )",
    ],
  ])('%s', (text, type, dbExpr) => {
    expect(sql(text)).toMatchObject([{ type, dbExpr }])
  })

  it('joins the records of the business whose folder it is, and contacts whatever their kind', () => {
    const compileFor = createSqlCompiler({ ...orderLibrary, getDocTemplateId: () => () => 'addressbook' })
    const shared = { businessId: 12, env: { businessId: 7 } }
    const [{ dbExpr }] = compileFor('createdBy[0].name == "Asha"', { doctypeId: 'orders' }, shared)
    expect(dbExpr).toBe("created_by IN ( SELECT ID FROM applications.docs Where owner_business_id = 12 and ( name = 'Asha' ) )")
  })

  it('names the folder of a bare field, and gives every statement', () => {
    expect(sql('amount; 5').map(({ doctypeId }) => doctypeId)).toEqual(['orders', undefined])
  })

  it.each([
    ['round(amount)', 'Unsupported function'],
    ['x > 5', 'Invalid token:["x"]'],
    ['amount.x > 5', 'Unable to parse tokens:["amount","x"]'],
    ['amount = 1', 'Error in parsing'],
    ['employeeId[0].salary', 'Error: Invalid usage of reference folder expression'],
    ['employeeId[0].name == name', 'invalid operation == on types: string, string'],
    ['NaN == amount', 'invalid operation == on types: none, number'],
    ['if(urgent == true, 1, 2) == 1', 'invalid operation == on types: variable, number'],
    ['if(urgent == true, employeeId[0].salary, 2)', 'Invalid use of IF function'],
    ['some(lines, [a], some(a.checkedBy[0].skills, [s], s.level > a.qty))', 'Invalid token:["a","qty"]'],
    ['getMonth(today)', 'Invalid use of getMonth function'],
    ['getYear(amount)', 'Invalid use of getYear function'],
    ['ceil(name)', 'Invalid use of ceil function'],
    ['floor(amount / 2)', 'Invalid use of floor function'],
    ['number(amount)', 'Invalid use of number function'],
    ['dueDate > date("2024-02-30")', 'Invalid Date:"2024-02-30"'],
    ['dueDate > date(txnDate)', 'Invalid Date TermtxnDate'],
    ['dueDate + interval("3 quarters")', 'Invalid token: quarter'],
    ['dueDate + interval(name)', 'Invalid date interval:name'],
    ['env.employee.name == "x"', 'Unsupported env variable'],
    ['place == null', 'unknown field typelocation'],
    ['load.min > 5', 'unknown field typenumber) or (true'],
  ])('%s fails', (text, message) => {
    expect(() => sql(text)).toThrow(new Error(message))
  })

  it('for a report reads joined records from their own columns and marks them as needed', () => {
    const aliases: Aliases = {
      employeeId: { doctypeId: 'employees', aliasType: 'docpicker' },
      'employeeId.managerId': { doctypeId: 'employees', aliasType: 'docpicker' },
      lines: { doctypeId: 'orders', aliasType: 'recordset', recId: 'lines' },
    }
    const read = (text: string) => sql(text, { aliases })[0].dbExpr
    expect(read('employeeId.managerId.name')).toBe(`"employeeId.managerId"->>'name'`)
    expect(Object.values(aliases).map(({ flag }) => flag)).toEqual([true, true, undefined])
    expect(read('lines.qty')).toBe(`( "lines"->>'qty' )::numeric`)
    expect(read('txnDate')).toBe('"txnDate"')
    expect(read('status.label')).toBe("attributes->'customFields'->'status'->>'label'")
    expect(read('createdBy[0].createdBy[0].name == "x"')).toMatch(/^"createdBy" IN .* created_by IN .* name = /)
    expect(() => read('status')).toThrow('Unable to parse tokens:["status"]')
    // The lines lie in the table's own row, under the names of its columns.
    const [{ dbExpr }] = sql('some(lines, [line], line.qty > 5 and createdBy[0].id == 1)', { aliases: {} })
    expect(dbExpr).toMatch(/^id in \(select id from applications\.docs where .* exists \(.* created_by IN /)
  })
})

function holds(test: () => unknown): boolean {
  try {
    return Boolean(test())
  } catch {
    return false
  }
}
