import { readFileSync } from 'node:fs'
import { newBusinessArgs } from 'core/brxl/testing/new-business'
import { createDoctypes, type FieldDef } from 'core/lib/vyx-doctypes'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { lib } from 'expressions/compile/js/lib'
import { fnTable } from 'expressions/compile/sql/functions'
import { forms } from 'expressions/parse/grammar'
import { outsideFunctions } from 'expressions/run/outside-calls'
import type { Db } from 'server/db'
import { openTestDb } from 'server/db/testing'
import { afterAll, beforeAll, describe, expect, it, vi } from 'vitest'
import { createExpressionService } from '.'

const page = readFileSync('docs/brixel.md', 'utf8')
const rulesOf = (mark: string) =>
  [...page.matchAll(new RegExp(`\`\`\`brixel${mark}\n([\\s\\S]*?)\`\`\``, 'g'))].flatMap(([, block]) => block.trim().split('\n'))

const doctypes = createDoctypes()
const args = newBusinessArgs({ employeeId: 5, groups: ['admin', 'team'], timezone: '+05:30' })

const fieldsOf = (doctypeId: string) => doctypes.queryDoctype(args)<FieldDef[]>(doctypeId, [{ fields: 1 }], [[{ selTxn: 'edit' }]]) ?? []

/** An option as the folder has it. */
function optionOf(doctypeId: string, fieldId: string, label: string) {
  const options = fieldsOf(doctypeId).find(({ id }) => id === fieldId)?.source?.data as { id: string; label: string }[]
  return options.find((option) => option.label === label)!
}

const ravi = {
  id: 12,
  createdBy: [{ id: 5 }],
  attributes: {
    customFields: {
      employeeName: 'Ravi Kumar',
      city: 'Pune',
      zipcode: '411001',
      birthDate: '1965-03-04T18:30:00.000Z',
      dateOfJoining: '2019-03-31T18:30:00.000Z',
      esiPercentage: 1.75,
      pfDeduct: true,
      gender: optionOf('employees', 'gender', 'Male'),
      groups: [{ id: 'team' }, { id: 'guards' }],
      designation: [{ id: 7, name: 'Guard' }],
    },
  },
}
const invoice = {
  attributes: {
    customFields: {
      invoiceItems: [
        { description: 'Guards', amount: 30_000 },
        { description: 'Supervisor', amount: 20_000 },
      ],
    },
  },
}

const answer = (doctypeId: string, record: object, expr: string) =>
  createExpressionService(doctypes).run({ doctypeId, row: structuredClone(record) as Record<string, unknown> }, args)({ expr })

beforeAll(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2024-06-10T06:30:00Z') }))
afterAll(() => void vi.useRealTimers())

describe('the page about rules', () => {
  it.each(rulesOf(''))('%s holds for the example', (rule) => {
    expect(answer('employees', ravi, rule)).toBeTruthy()
  })

  it.each(rulesOf(' invoices'))('%s holds for the invoice', (rule) => {
    expect(answer('invoices', invoice, rule)).toBe(true)
  })

  it('shows how to find people of an age, and leaves out the young and those without a birth date', () => {
    const [rule] = rulesOf('')
    const born = (birthDate?: string) => ({ attributes: { customFields: { ...valuesOf(ravi), birthDate } } })
    const found = ['1966-06-08T18:30:00.000Z', '1966-06-10T18:30:00.000Z', undefined].map((day) => answer('employees', born(day), rule))
    expect(found).toEqual([true, false, false])
  })

  it('names fields as they are named in their folders', () => {
    const fields = fieldsOf('employees')
    const named = [...page.matchAll(/^\| ([\w ]+) \| `(\w+)[^`]*` \| [^|]+ \| [^|]+ \|$/gm)]
    expect(named).toHaveLength(9)
    for (const [, label, id] of named) expect(fields.find((field) => field.id === id)).toMatchObject({ label })
  })

  it('names every function', () => {
    const own = Object.keys(lib).filter((name) => !/Timestamp|ToDate|FromDate/.test(name)) // parts of `date` and `interval`
    const missing = [...forms.keys(), ...own, ...Object.keys(fnTable), ...outsideFunctions].filter((name) => !page.includes(`${name}(`))
    expect(missing).toEqual([])
  })

  const faults = [...page.matchAll(/^\| `([^`]+)`[^|]* \| [^|]+ \| `([^`]+)` \|$/gm)]
  it.each(faults.map(([, wrong, right]) => ({ wrong, right })))('corrects $wrong', ({ wrong, right }) => {
    expect(attempt(() => answer('employees', ravi, wrong))).not.toBe(true)
    expect(answer('employees', ravi, right)).toEqual(expect.any(Boolean))
  })
})

function attempt(work: () => unknown): unknown {
  try {
    return work()
  } catch {
    return undefined
  }
}

describe('the rules that search', () => {
  let db: Db
  beforeAll(async () => {
    db = await openTestDb()
    const values = valuesOf(ravi)
    const fields = { ...values, gender: values.gender.id, groups: ['team', 'guards'], designation: [7] }
    const records = [
      { id: 5, type: 'employees', name: 'Asha' },
      { id: 7, type: 'products', name: 'Guard' },
      { id: 12, type: 'employees', name: 'Ravi', created_by: 5, attributes: { customFields: fields } },
    ]
    await db.rows(
      `insert into applications.docs (id, owner_business_id, type, name, created_by, attributes)
       select id, $1, type, name, created_by, coalesce(attributes, '{}') from jsonb_populate_recordset(null::applications.docs, $2)`,
      [args.businessId, JSON.stringify(records)],
    )
  })
  afterAll(() => db.close())

  it.each(rulesOf(' search'))('%s finds the example', async (rule) => {
    const [{ dbExpr }] = doctypes.parseExprToSql(args)(rule, { doctypeId: 'employees', isSearch: true })
    const env = JSON.stringify({ employee: { id: 5, groups: ['admin'] } })
    const found = await db.transaction(
      (t) =>
        t.rows(`select id from applications.docs, (select $1::jsonb as env) as caller where type = 'employees' and (${dbExpr})`, [env]),
      { timezone: '+05:30' },
    )
    expect(found).toEqual([{ id: 12 }])
  })
})
