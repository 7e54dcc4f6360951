import type { FieldDef } from 'core/lib/vyx-doctypes'
import { migrations } from 'server/db/migrate'
import { testEngines } from 'server/db/testing'
import { openTestServer, type TestServer } from 'server/http/testing'
import { giveMissingDefaults } from 'server/records/missing-defaults'
import { configure, joinAs, store } from 'server/records/testing'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'
import { type Firm, rule } from './firm'

const customField: Record<string, FieldDef> = {
  no: { type: 'number', label: 'No' },
  hours: { type: 'number', label: 'Hours', defaults: 8, validExpr: 'hours < 25', validFailMsg: 'A day has 24 hours.' },
  pay: { type: 'number', label: 'Pay', expr: 'pay = hours * 50', readonly: true },
  gate: { type: 'text', label: 'Gate', validExpr: 'gate != null' },
  state: { type: 'text', label: 'State', readonlyExpr: 'true', defaults: 'open' },
  siteId: { type: 'docpicker', label: 'Site', datasource: 'sites' },
}
const settings = {
  datasource: { sites: { doctypeId: 'sites' } },
  sequence: { shiftNo: { value: 0 } },
  folders: {
    sites: {},
    shifts: {
      label: 'Shifts',
      customField,
      constraints: 'cons.unique("no")',
      txn: { create: { id: 'create', system: true, permissions: 'false', actions: 'no = seq.nextval("shiftNo")' } },
    },
  },
}

/** A folder of the firm's own, whose fields no type knows. */
const shifts: any = 'shifts'

describe.each(testEngines)('the records of a firm on %s', (engine) => {
  let test: TestServer
  let boss: Awaited<ReturnType<TestServer['signUp']>>
  beforeAll(async () => {
    test = await openTestServer({}, engine)
    boss = await test.signUp('works', { mobile: '9845011111' })
    await configure(test, boss.businessId, settings)
  })
  afterAll(() => test?.close())

  const inWorks = <Result>(work: (firm: Firm) => Promise<Result>) =>
    test.system.inFirm(boss.businessId, work, { createdBy: boss.employeeId })
  const valuesOf = async (id: number) =>
    (await test.system.db.rows<{ attributes: any }>('select attributes from applications.docs where id = $1', [id]))[0].attributes

  it('are made as by a form, found by a rule with those that they picked, changed and removed', async () => {
    const [gate] = await store(test, boss.businessId, 'sites', [{ name: 'North "Gate"' }])
    const made = await inWorks(async (firm) => {
      const first = await firm.create(shifts, { siteId: [gate] }, { name: 'First' })
      await firm.create(shifts, { hours: 4, no: 7 })
      return first
    })
    expect(made).toMatchObject({ name: 'First', createdBy: [{ id: boss.employeeId }] })
    expect((await valuesOf(made.id as number)).customFields).toEqual({ no: 1, hours: 8, pay: 400, state: 'open', siteId: [gate] })

    await inWorks(async (firm) => {
      const found = await firm.find(shifts, rule`siteId[0].name == ${'North "Gate"'} and hours containedIn ${[8, 9]}`)
      expect(found.map((shift) => shift.attributes.customFields.siteId)).toMatchObject([[{ name: 'North "Gate"' }]])
      const [closed] = await firm.edit(shifts, found, { state: 'closed', hours: 2 })
      expect(closed.attributes.customFields).toMatchObject({ state: 'closed', pay: 100 })
      expect(await firm.find(shifts, rule`state == ${'closed'}`)).toHaveLength(1)
      await firm.remove(shifts, found)
      expect((await firm.find(shifts)).map(({ attributes }) => attributes.customFields.no)).toEqual([2])
    })
  })

  it('are stored together or not at all, and never against a rule', async () => {
    const before = (await inWorks((firm) => firm.find(shifts))).length
    const makeBoth = (second: Record<string, unknown>) =>
      inWorks(async (firm) => {
        await firm.create(shifts, {})
        await firm.create(shifts, second)
      })
    await expect(makeBoth({ hours: 30 })).rejects.toThrow('A day has 24 hours.')
    await expect(inWorks((firm) => firm.find('elsewhere' as any))).rejects.toThrow('no folder "elsewhere"')
    expect(await inWorks((firm) => firm.find(shifts))).toHaveLength(before)
    await makeBoth({})
    expect((await inWorks((firm) => firm.find(shifts))).map(({ attributes }) => attributes.customFields.no)).toEqual([2, 3, 4])
  })

  const insured = { pfDeduct: true, esiDeduct: true, employeeType: 'dailyWager' }

  it('have the defaults of their folder, whoever joins in whatever way', async () => {
    const place = `folders.folder.${boss.businessId}.employees.customField.helmet`
    const helmet = { id: 'helmet', label: 'Helmet', type: 'text', defaults: 'white', displayOrder: 99 }
    await boss.post('/settings/applyTransaction', { txnId: 'create', userInput: { edits: { [place]: helmet }, scope: 'business' } })
    const [member] = await boss.apply('addressbook', 'createTeamMember', null, { name: 'Mira', mobile: '9000011111' })
    const [{ userId }] = await boss.apply('addressbook', 'teamActivate', member.id)
    expect((await valuesOf(userId)).customFields).toMatchObject({ ...insured, helmet: 'white', employeeName: 'Mira', groups: ['team'] })
    expect((await valuesOf(boss.employeeId)).customFields).toMatchObject(insured)
  })

  it('have the defaults of their folder, also partners by a code', async () => {
    const other = await test.signUp('others')
    await boss.apply('addressbook', 'applyPartnership')
    const { body } = await boss.post('/notifications/list', {})
    const code = /code is (\S+)\./.exec(body.result[0].attributes.message)![1]
    await other.apply('addressbook', 'applyPartnership', null, { srcAccountContainerAddressbookId: code })
    const policies = { groups: ['customers'], payrollDaysPolicy: 'daysOfMonthExceptFourRestDaysAndHolidays' }
    for (const [client, bxhandle] of [[boss, 'others'] as const, [other, 'works'] as const]) {
      const [partner] = await client.list('partners')
      expect((await valuesOf(partner.id)).customFields).toMatchObject({ ...policies, bxhandle })
    }
  })

  it('take no password that can be read', async () => {
    const joining = inWorks((firm) => firm.create('employees', { employeeName: 'Dev', password: 'secret-3' }, { name: 'Dev' }))
    await expect(joining).rejects.toThrow('has to be hashed')
  })

  it('get the defaults that they were once stored without, and keep what is set', async () => {
    const { db } = test.system
    const ravi = await joinAs(test, boss.businessId, 'Ravi', ['team'], { pfDeduct: false })
    const asha = await joinAs(test, boss.businessId, 'Asha', ['team'])
    await db.rows('update applications.docs set created_by = id where id = $1', [ravi.employeeId])
    await db.rows(migrations().find(({ name }) => name === '0004-missing-defaults')!.sql)
    await giveMissingDefaults(test.system)
    const { customFields, ...others } = await valuesOf(ravi.employeeId)
    expect(customFields).toMatchObject({ ...insured, pfDeduct: false, employeeName: 'Ravi' })
    expect(others).toEqual({})
    expect((await valuesOf(asha.employeeId)).customFields).not.toHaveProperty('esiDeduct')
  })
})
