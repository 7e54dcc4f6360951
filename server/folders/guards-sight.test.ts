import { openTestServer, type TestServer } from 'server/http/testing'
import { joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, expect, it } from 'vitest'

let test: TestServer
beforeAll(async () => {
  test = await openTestServer()
})
afterAll(() => test?.close())

it('A guard who was hired finds himself and his own photos, and the office finds all', async () => {
  const boss = await test.signUp('northgate')
  const { businessId } = boss
  const colleague = await joinAs(test, businessId, 'Asha', ['team', 'guards'], { mobile: '9800000001' })
  const [{ id: applicant }] = await boss.apply('recruitment', 'create', null, { applicantName: 'Ravi Kumar', department: 'worker' })
  const [{ attributes }] = await boss.apply('recruitment', 'approve', applicant)
  const [{ id }] = attributes.customFields.employeeId
  await boss.apply('employees', 'edit', id, { name: 'ravi', password: 'secret-2' })
  const guard = test.client()
  expect(await guard.post('/dologin', { bxhandle: 'northgate', employeeName: 'ravi', password: 'secret-2' })).toMatchObject({ status: 200 })
  const clerk = await joinAs(test, businessId, 'Mina', ['team'])

  const folders = ['partners', 'products', 'purchase', 'inventoryAdjustments', 'AV', 'photoevidence']
  for (const folder of folders) {
    const [own, other] = await store(test, businessId, folder, [
      { name: 'Own', createdBy: id, customFields: { employeeId: [id] } },
      { name: 'Other', createdBy: colleague.employeeId, customFields: { employeeId: [colleague.employeeId] } },
    ])
    const idsFor = async (person: typeof guard) => [folder, ...(await person.list(folder)).map((row: { id: number }) => row.id).sort()]
    expect(await idsFor(clerk)).toEqual([folder, own, other])
    expect(await idsFor(guard)).toEqual(['AV', 'photoevidence'].includes(folder) ? [folder, own] : [folder])
  }
  expect(await guard.list('employees')).toMatchObject([{ id }])
  // His profile names his groups.
  expect(await guard.list('groups')).toContainEqual(expect.objectContaining({ id: 'guards', name: 'Guards' }))
})
