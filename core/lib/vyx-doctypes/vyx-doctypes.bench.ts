/** A folder with 60 fields, half of them with rules, and 15 transactions. */
import { compiledFolder, createDoctypes, type FieldDef, type FolderRow, type TxnDef } from 'core/lib/vyx-doctypes'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { bench, describe } from 'vitest'
import { sampleBusiness } from './testing/business'

const numbers = (count: number) => Array.from({ length: count }, (_, index) => index)

const customField: Record<string, FieldDef> = Object.fromEntries(
  numbers(30).flatMap((index) => [
    [`qty${index}`, { type: 'number', label: `Quantity ${index}`, displayOrder: 2 * index }],
    [
      `sum${index}`,
      {
        type: 'number',
        label: `Sum ${index}`,
        displayOrder: 2 * index + 1,
        expr: `sum${index} = qty${index} * 2`,
        visibleExpr: `qty${index} > 10`,
        readonlyExpr: 'env.employee.groups contains "guard"',
      },
    ],
  ]),
)
const txn: Record<string, TxnDef> = Object.fromEntries(
  numbers(15).map((index) => [
    `step${index}`,
    { id: `step${index}`, label: `Step ${index}`, permissions: `env.employee.groups contains "team" and qty${index} > 10` },
  ]),
)
const folder: FolderRow = { customField, txn }

const library = createDoctypes()
const env = { employeeId: 5, groups: ['team'] }
const args = sampleBusiness({ folders: { visits: folder }, env })
const ask = library.queryDoctype(args)

const values = (seed: number) => Object.fromEntries(numbers(30).map((index) => [`qty${index}`, (seed + index) % 20]))
const records = numbers(500).map((id) => ({ id: id + 1, attributes: { customFields: values(id) as Record<string, number> } }))

describe('rights on 500 records', () => {
  bench('permittedTxns', () => {
    for (const row of records) ask('visits', [{ permittedTxns: 1 }], [[{ row }]])
  })
  bench('the same rules by hand', () => {
    for (const row of records) numbers(15).filter((index) => env.groups.includes('team') && row.attributes.customFields[`qty${index}`] > 10)
  })
})

describe('one pass over a form', () => {
  const fields = ask<FieldDef[]>('visits', [{ fields: 1 }], [[{ selTxn: 'edit' }]]) ?? []
  const transpiledFns = compiledFolder(library, args)('visits', 'edit').customField
  const [row] = records
  bench('evaluateFields', () => {
    library.evaluateFields(args)('visits', fields, { row, transpiledFns })
  })
  bench('the same rules by hand', () => {
    const record = valuesOf(row)
    for (const index of numbers(30)) {
      record[`sum${index}`] = record[`qty${index}`] * 2
      fields[2 * index + 5].visible = record[`qty${index}`] > 10
      fields[2 * index + 5].readonly = env.groups.includes('guard')
    }
  })
})

describe('the fields of a folder', () => {
  const unfrozen = sampleBusiness({ folders: { visits: folder }, env, mayChange: true })
  bench('the first question', () => {
    library.queryDoctype(unfrozen)('visits', [{ fields: 1 }])
  })
  bench('a further question on the same settings', () => {
    ask('visits', [{ fields: 1 }])
  })
})

describe('a business with 60 folders', () => {
  const ids = numbers(60).map((index) => `folder${index}`)
  const settings = sampleBusiness({ folders: Object.fromEntries(ids.map((id) => [id, folder])), mayChange: true })
  const text = JSON.stringify(settings.bsettings)
  bench('all folders composed once', () => {
    for (const id of ids) library.queryDoctype(settings)(id, [{ fields: 1 }])
  })
  bench('JSON.parse of its settings', () => {
    JSON.parse(text)
  })
})
