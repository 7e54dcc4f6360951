import { openTestServer, type TestServer } from 'server/http/testing'
import { configure, joinAs } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

describe('an approval', () => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  beforeAll(async () => {
    test = await openTestServer()
    boss = await test.signUp('hiring')
  })
  afterAll(() => test?.close())

  const valuesOf = async (folder: string, id: number) => (await boss.list(folder, { id }))[0].attributes.customFields

  it('makes a colleague of an applicant, and what changes in one record changes in both', async () => {
    const values = { applicantName: 'Asha Rao', bankAcNo: '00417', state: 'MH', mobile: '9800000001' }
    const [{ id: applicant }] = await boss.apply('recruitment', 'create', null, values)
    const [approved] = await boss.apply('recruitment', 'approve', applicant)
    expect(approved.attributes.customFields).toMatchObject({
      recruitmentStatus: { id: 'approved' },
      employeeId: [{ id: expect.any(Number) }],
    })
    const { id } = approved.attributes.customFields.employeeId[0]
    const { beltNo } = approved.attributes.customFields
    expect(await valuesOf('employees', id)).toMatchObject({
      employeeName: 'Asha Rao',
      bankAcNo: '00417',
      groups: ['team', 'guards'],
      beltNoPicker: [{ attributes: { customFields: { beltNo } } }],
    })

    const search = `employeeName icontains ${JSON.stringify(beltNo)} or beltNoPicker[0].beltNo icontains ${JSON.stringify(beltNo)}`
    expect(await boss.list('employees', { brixel: search })).toMatchObject([{ id }])

    await boss.apply('recruitment', 'edit', applicant, { bankAcNo: '5' })
    expect(await valuesOf('employees', id)).toMatchObject({ bankAcNo: '5', employeeName: 'Asha Rao' })
    await boss.apply('employees', 'edit', id, { employeeName: 'Asha Roy', bankName: 'SBI' })
    expect(await valuesOf('recruitment', applicant)).toMatchObject({ applicantName: 'Asha Roy', bankName: 'SBI', bankAcNo: '5' })
  })

  it('opens no way to the address of a colleague who signs in', async () => {
    const [{ id: applicant }] = await boss.apply('recruitment', 'create', null, { applicantName: 'Chief', mobile: '1' })
    const [{ attributes }] = await boss.apply('recruitment', 'approve', applicant)
    await boss.apply('employees', 'edit', attributes.customFields.employeeId[0].id, { name: 'chief', password: 'secret-3' })
    const tree = await test.system.settings.treeOf(test.system.db, boss.businessId)
    const folder = structuredClone((tree.folders.folder as any)[boss.businessId].recruitment)
    for (const id of ['edit', 'view', 'list']) folder.txn[id].permissions = 'env.employee.groups contains "team"'
    await configure(test, boss.businessId, { folders: { recruitment: folder } })
    const clerk = await joinAs(test, boss.businessId, 'Clerk', ['team'])
    expect(await clerk.apply('recruitment', 'edit', applicant, { mobile: '9800000009' })).toBe('403 Only administrators can change this.')
    expect(await valuesOf('recruitment', applicant)).toMatchObject({ mobile: '1' })
    expect(await clerk.apply('recruitment', 'edit', applicant, { fatherName: 'Ram' })).toMatchObject([{ id: applicant }])
  })

  it('ties an applicant to the colleague who was hired from him, and to nobody whom he merely names', async () => {
    const [{ id: hired }] = await boss.apply('recruitment', 'create', null, { applicantName: 'Mira', bankAcNo: '111' })
    const [{ attributes }] = await boss.apply('recruitment', 'approve', hired)
    const [{ id: mira }] = attributes.customFields.employeeId
    const [{ id: copy }] = await boss.apply('recruitment', 'create', null, { applicantName: 'Copy', bankAcNo: '111', employeeId: [mira] })
    const [{ id: twin }] = await boss.apply('employees', 'create', null, { employeeName: 'Twin', bankAcNo: '111', beltNoPicker: [hired] })
    await boss.apply('recruitment', 'edit', copy, { bankAcNo: '999' })
    await boss.apply('employees', 'edit', twin, { bankAcNo: '999' })
    const accounts = [await valuesOf('employees', mira), await valuesOf('recruitment', hired)].map(({ bankAcNo }) => bankAcNo)
    expect(accounts).toEqual(['111', '111'])
  })

  it.each([
    ['one service charge', [8, 8], 8],
    ['two service charges', [8, 0], 0],
  ])('makes a contract that bills what a quotation with %s offered', async (_case, rates, serviceChargeRate) => {
    const heads = { basicSalary: 12_000, hra: 2400, conveyance: 600, washing: 300, bonusPolicy: 'na' }
    const [{ id: group }] = await boss.apply('salarystructuregroups', 'create', null, heads)
    const [{ id: customer }] = await boss.apply('partners', 'create', null, { name: 'Mill' })
    const lines = rates.map((rate) => ({ salarystructureGroupId: [group], qty: 3, serviceChargeRate: rate }))
    const offer = { customerId: [customer], quotationType: 'withSSG', quotationItemsWithSSG: lines }
    const [quotation] = await boss.apply('quotations', 'create', null, offer)
    const offered = quotation.attributes.customFields.quotationItemsWithSSG.map((line: any) => line.totalProductsAmountAfterServiceCharge)
    expect(offered[0]).toBeCloseTo(66_492.09)
    expect(await boss.apply('quotations', 'approve', quotation.id)).toMatchObject([
      { attributes: { customFields: { quotationStatus: { id: 'approved' } } } },
    ])
    const contract = (await boss.list('contracts')).find((row: any) => row.attributes.customFields.quotationId === quotation.id)
    expect(contract).toMatchObject({ name: 'Mill', attributes: { customFields: { customerId: [{ id: customer }], serviceChargeRate } } })
    const { contractItems } = contract.attributes.customFields
    const billed = contractItems.reduce((sum: number, { amount }: any) => sum + amount * (1 + serviceChargeRate / 100), 0)
    expect(billed).toBeCloseTo(offered[0] + offered[1])
  })

  it('makes one contract of a quotation, also when the customer approves it and presses twice', async () => {
    const buyer = await test.signUp('buyer')
    const [{ id: customer }] = await boss.apply('partners', 'create', null, { name: 'Buyer', bxhandle: 'buyer', groups: ['customers'] })
    const sharedGroups = ['customers']
    const tree = await test.system.settings.treeOf(test.system.db, boss.businessId)
    const { quotations } = (tree.folders.folder as any)[boss.businessId]
    // For whom the firm itself keeps the step says nothing about customers, also where it asks for the record of somebody.
    const ofColleagues = 'env.employee.groups contains "sales" and (not(createdBy.id != env.employee.id))'
    const conditions = `${ofColleagues} and quotationStatus.id == "pending"`
    const txn = { ...quotations.txn, view: { id: 'view', sharedGroups }, approve: { ...quotations.txn.approve, conditions, sharedGroups } }
    await configure(test, boss.businessId, { folders: { quotations: { ...quotations, txn } } })
    const [{ id }] = await boss.apply('quotations', 'create', null, { customerId: [customer], quotationType: 'withoutSSG' })
    const approve = () => buyer.apply(`quotations__${boss.businessId}`, 'approve', id)
    expect(await approve()).toMatchObject([{ id }])
    expect(await approve()).toMatch(/^403 "Approve Quotation" is not possible on this record as it is now/)
    const contracts = (await boss.list('contracts')).filter((row: any) => row.attributes.customFields.quotationId === id)
    expect(contracts).toHaveLength(1)
  })
})
