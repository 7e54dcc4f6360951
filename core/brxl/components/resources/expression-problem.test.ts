import { businessId, newBusinessArgs } from 'core/brxl/testing/new-business'
import { createDoctypes, expressionProblem, type FieldDef, type FolderRow, writtenText } from 'core/lib/vyx-doctypes'
import { expect, test } from 'vitest'

const args = newBusinessArgs()
const problem = expressionProblem(createDoctypes(), args)

test.each([
  ['', null],
  ['leaveStatus.id == "created" and env.employee.groups contains "admin"', null],
  ['leaveStatus = userInput; note = 5; note > 4', null],
  ['some(approvers, [each], each.name == name)', null],
  ['employeeId contains {id}', null],
  ['leaveStatu.id == "created"', "Invalid field name: 'leaveStatu'"],
  ['some(approvers, [each], eac.name == 1)', "Invalid field name: 'eac'"],
  ['env.employee.grops contains "admin"', "Invalid field name: 'env.employee.grops'"],
  ['leaveStatus.id ==', expect.stringMatching(/^Parse Error: /)],
])('%s', (text, expected) => {
  expect(problem(['leaves'], text, 'approvers == 1')).toEqual(expected)
})

test('no rule of a new firm is refused', () => {
  const folders = (args.bsettings!.folders!.folder as Record<number, Record<string, FolderRow>>)[businessId]!
  const keys = [
    'expr',
    'dataExpr',
    'readonlyExpr',
    'visibleExpr',
    'validExpr',
    'overrideExpr',
    'conditions',
    'permissions',
    'sharedPermissions',
    'actions',
  ]
  const rules = Object.entries(folders).flatMap(([id, { customField = {}, txn = {} }]) => {
    const fields = Object.values(customField).flatMap((field) => [field, ...((field?.recordDef as FieldDef[]) ?? [])])
    const texts = [...fields, ...Object.values(txn)].flatMap((definition) =>
      keys.map((key) => writtenText((definition as Record<string, string>)?.[key])),
    )
    return texts.filter((text) => typeof text === 'string' && text.trim()).map((text) => ({ id, text: text! }))
  })
  expect(rules.length).toBeGreaterThan(500)
  expect(rules.filter(({ id, text }) => problem([id], text))).toEqual([])
})
