import { businessId, newBusinessArgs } from 'core/brxl/testing/new-business'
import { createDoctypes, expressionProblem, type FieldDef, type FolderRow, rulesIn, type TextUse, useOfText } from 'core/lib/vyx-doctypes'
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
  ['leaveStatus.id ==', 'Its end is missing.'],
  ['nonsense(leaveStatus)', 'There is no function "nonsense".'],
  ['utils.nonsense(leaveStatus)', 'There is no function "utils.nonsense".'],
  ['utils.getMonthName(4) == "April" and lengthList(employeeId) == 1', null],
  ['leaveStatus == "aproved"', '"Status" has no option "aproved".'],
  ['leaveStatus.id containedIn ["created", "aproved"]', '"Status" has no option "aproved".'],
  ['leaveStatus.label == "Approved" and leaveStatus contains "appr"', null],
])('%s', (text, expected) => {
  expect(problem(['leaves'], text, 'approvers == 1')).toEqual(expected)
})

test.each([
  ['envGroups contains "sales" or env.employee.groups contains "team"', null],
  ['envGroups contains "sale"', 'There is no group "sale".'],
  ['some(env.employee.groups, [each], each == "sale")', 'There is no group "sale".'],
  ['env.partner.groups contains "vendors"', null],
])('who writes %s by hand reads: %s', (text, expected) => {
  expect(problem(['leaves'], text, '', { use: 'rule', groups: ['sales', 'team'] })).toBe(expected)
})

const noCondition = '"leaveStatus" alone is no condition. Write "leaveStatus != null" to ask whether it is filled in.'
const twoSigns = 'One "=" writes a value. Write "==" to compare.'

test.each<[use: TextUse, text: string, expected: string | null]>([
  ['rule', 'leaveStatus = "approved"', twoSigns],
  ['rule', 'admin = true', twoSigns],
  ['rule', 'name = "x"; leaveStatus == "approved"', twoSigns],
  ['rule', 'env.employee.id = 5', twoSigns],
  ['rule', 'some(employeeId, [each], each.id = 5)', twoSigns],
  ['rule', 'left = 5; left > 4', null],
  ['rule', 'lef = 5; 5 > 4', "Invalid field name: 'lef'"],
  ['rule', 'leaveStatus', noCondition],
  ['rule', 'id > 5 and (name == "a" or leaveStatus)', noCondition],
  ['value', 'leaveStatus', null],
  ['search', 'leaveStatus = "approved"', twoSigns],
  ['search', 'getMonth(creationDate) == getCurrentMonth()', null],
  ['search', 'round(id) == 5', 'There is no function "round" in filters.'],
  ['rule', 'getCurrentMonth() == "05"', 'There is no function "getCurrentMonth".'],
  ['actions', 'leaveStatus = "approved"', null],
  ['actions', 'leaveStatus = if(1 > 2, "approved", "aproved")', '"Status" has no option "aproved".'],
  ['actions', 'leaveStatu = "approved"', "Invalid field name: 'leaveStatu'"],
  ['actions', 'id = seq.nextval("nope")', 'There is no sequence "nope".'],
  ['value', 'total = 5 * 3', null],
])('as %s: %s', (use, text, expected) => {
  expect(problem(['leaves'], text, '', { use })).toBe(expected)
})

test.each([
  ['id > "4"', 'Line 1, sign 6: "4" cannot stand here. Numbers stand without quotation marks.'],
  ['name == "a" and "b"', 'On each side of "and" stands a whole comparison.'],
  ['name == "a"\n  "b"', 'Line 2, sign 3: "b" cannot stand here.'],
  ["name == 'a'", 'Line 1, sign 9: "\'" cannot stand here. Texts stand between double quotation marks.'],
  ['id == 5 && id == 6', 'Line 1, sign 9: "&" cannot stand here. Write "and".'],
  ['id == {employeeId[0].id} id', 'Line 1, sign 26: "id" cannot stand here.'],
  ['id == 1 == 2', 'It can be read in two ways. Put brackets around what belongs together.'],
])('%s is refused in words', (text, expected) => {
  expect(problem(['leaves'], text)).toBe(expected)
})

test('no rule of a new firm is refused', () => {
  const folders = (args.bsettings!.folders!.folder as Record<number, Record<string, FolderRow>>)[businessId]!
  const rules = Object.entries(folders).flatMap(([id, { customField = {}, txn = {} }]) =>
    [...Object.values(customField), ...Object.values(txn)].flatMap((definition) => {
      const columns = (definition as FieldDef | null)?.recordDef ?? []
      const names = [`${id}List`, ...columns.map((column) => column.id!)]
      const folderIds = [id, (definition as FieldDef | null)?.dest ?? ''].filter(Boolean)
      return [definition, ...columns]
        .flatMap((each) => Object.entries(rulesIn(each ?? {})))
        .map(([key, text]) => ({ id, text, problem: problem(folderIds, text, '', { use: useOfText(key), names }) }))
    }),
  )
  expect(rules.length).toBeGreaterThan(500)
  expect(rules.filter((rule) => rule.problem)).toEqual([])
})
