import { openTestServer } from 'server/http/testing'
import { comingYear } from 'server/settings/years'
import { expect, it } from 'vitest'

it('gives a new business its folders, options, numbers, groups and first records', async () => {
  const { signUp, close } = await openTestServer()
  const boss = await signUp('new-firm')
  const [{ bsettings }] = (await boss.post('/shells/business-env-list', {})).body.result
  const own = (application: string, type: string) => bsettings[application][type][boss.businessId]
  const count = async (doctypeId: string) =>
    (await boss.post('/txn/list', { filters: { doctypeId }, controlParams: { offset: 0, limit: 1 } })).body.rowCount

  expect(Object.keys(own('folders', 'folder'))).toEqual(expect.arrayContaining(['employees', 'groups', 'payslips']))
  expect(own('folders', 'folderContainer')).toMatchObject({ erp: { enabled: true }, fieldAutomation: { enabled: false } })
  expect(own('resources', 'datasource').year.data.at(-1)).toMatchObject({ id: String(comingYear()) })
  expect(own('resources', 'profile').profile).toEqual({ name: 'new-firm Ltd', bxhandle: 'new-firm' })
  expect(own('resources', 'chart').attendance).toHaveLength(2)
  expect(own('resources', 'policy')).toMatchObject({ esiEmployerPercentage: expect.stringContaining('4.75') })
  expect(bsettings.groups.groups.list).toEqual(expect.arrayContaining(['admin', 'team', 'guards', 'sales-manager']))
  expect([await count('district'), await count('businessdocs'), await count('groups')]).toEqual([719, 3, 10])
  const [district] = (await boss.post('/txn/list', { filters: { doctypeId: 'district' }, controlParams: { limit: 1 } })).body.result
  expect(district.createdBy).toMatchObject([{ id: boss.employeeId }])
  await close()
})
