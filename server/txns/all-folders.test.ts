import type { FieldDef, FolderRow } from 'core/lib/vyx-doctypes'
import { findSession } from 'server/accounts/sessions'
import { openTestServer } from 'server/http/testing'
import { openFolder } from 'server/records/folder'
import { isCustom } from 'server/records/folder-plan'
import { configure } from 'server/records/testing'
import { pickedFolder } from 'server/records/values'
import { afterAll, beforeAll, describe, expect, it } from 'vitest'

/** Values that a form could hold, by the type of the field. */
const sampleValues: Record<string, (field: FieldDef) => unknown> = {
  text: ({ id }) => (id === 'bxhandle' ? 'northgate' : 'a'),
  textarea: () => 'a',
  tel: () => '9800000001',
  number: () => 3,
  date: () => '2024-01-31',
  switch: () => true,
  range: ({ rangeType }) =>
    rangeType === 'date' || rangeType === 'datetime-local' ? { min: '2024-01-31', max: '2024-02-10' } : { min: 1, max: 2 },
  select(field) {
    const option = Array.isArray(field.source?.data) ? (field.source.data[0] as { id: unknown }) : undefined
    return field.allowMultiple ? [pickedFolder(field) ? 'team' : (option?.id ?? 'a')] : (option?.id ?? (field.dataExpr ? 'a' : undefined))
  },
  docpicker: (field) => picked.get(pickedFolder(field)),
  recordset: ({ recordDef }) => [1, 2].map(() => valuesOf(recordDef ?? [])),
}

const valuesOf = (fields: FieldDef[]) => Object.fromEntries(fields.map((field) => [field.id, sampleValues[field.type ?? 'text']?.(field)]))

/** One record of each folder, for those that pick from it. */
const picked = new Map<string, number[]>()

/** What cannot be done there, and what the user hears. */
const refusals: Record<string, { create?: string; edit?: string }> = {
  attendancesheets: { edit: 'You may not run "Edit" on this record.' },
  media: { create: 'Choose a file to upload.' },
  AV: { create: 'You may not run "Create" in "Attendance Verification".' },
  uploadData: { create: 'You may not run "create" in "Upload Data".' },
  photoevidence: { create: 'You may not run "Create" in "Photo Evidence".' },
  devices: { create: 'Enter or scan the id of the device.' },
  addressbook: { create: 'This transaction does not exist.' },
}

const test = await openTestServer()
const boss = await test.signUp('northgate')
// Some folders are switched off until their module is chosen.
await test.system.db.rows(
  `update applications.settings set value = jsonb_set(value::jsonb, '{enabled}', 'true')::json where setting_type = 'folder'`,
)
await configure(test, boss.businessId, {})
const session = (await findSession(test.system, boss.session))!
const tree = await test.system.settings.treeOf(test.system.db, boss.businessId)
const folders = Object.values(tree.folders.folder[boss.businessId] as Record<string, FolderRow>)

describe('every folder of a new business', () => {
  afterAll(() => test.close())

  const others = ['notifications', 'pendingtxns', 'folders', 'resources']
  const ids = folders.map(({ id = '' }) => id).filter((id) => !others.includes(id))

  let count = 0
  const create = async (id: string) => {
    const { fields } = await openFolder(test.system, session, id)
    return boss.apply(id, 'create', null, { name: `${id} ${++count}`, attributes: { customFields: valuesOf(fields.filter(isCustom)) } })
  }
  beforeAll(async () => {
    for (const id of ids) {
      const made = await create(id)
      if (typeof made !== 'string') picked.set(id, [made[0].id])
    }
  })

  it.each(ids)('%s', async (id) => {
    const listed = await boss.post('/txn/list', { filters: { doctypeId: id }, controlParams: { offset: 0, limit: 100 } })
    expect(listed).toMatchObject({ status: 200, body: { result: expect.any(Array) } })

    const refused = refusals[id] ?? {}
    const made = await create(id)
    if (refused.create) return expect(made).toContain(refused.create)
    expect(made).toMatchObject([{ name: `${id} ${count}` }])
    const edited = await boss.apply(id, 'edit', made[0].id, { name: 'Changed' })
    if (refused.edit) expect(edited).toContain(refused.edit)
    else expect(edited).toMatchObject([{ id: made[0].id, name: 'Changed', attributes: made[0].attributes }])
    expect(await boss.apply(id, 'delete', made[0].id)).toEqual([{ id: made[0].id }])
    expect(await boss.list(id, { id: made[0].id })).toEqual([])
  })

  it('keeps values that no field declares, also in a partial edit', async () => {
    const [{ id }] = await boss.apply('contracts', 'create', null, { contractItems: [{ qty: 2, workingHrs: 12, other: 1 }] })
    const edit = (values: object) => boss.apply('contracts', 'edit', id, values)
    const pins = 'attributes.schedulingConstraints.pinGuards'
    await edit({ type: 'contracts', [`${pins}.15`]: { status: true, locationCode: 'gate' } })
    await edit({ type: 'contracts', [`${pins}.16`]: { status: true }, [`${pins}.15`]: { status: false, locationCode: null } })
    const [{ attributes }] = await edit({ name: 'Gate' })
    expect(attributes.schedulingConstraints).toEqual({ pinGuards: { 15: { status: false }, 16: { status: true } } })
    expect(attributes.customFields.contractItems[0]).toMatchObject({ qty: 2 })
    expect(attributes.customFields.contractItems[0]).not.toHaveProperty('other')
  })

  it('tells allocated guards from free ones', async () => {
    const create = async (doctypeId: string, values: object) => (await boss.apply(doctypeId, 'create', null, values))[0].id
    const [busy, free] = [
      await create('employees', { employeeName: 'Asha', groups: ['guards'] }),
      await create('employees', { employeeName: 'Ravi', groups: ['guards'] }),
    ]
    const day = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()
    await create('allocation', { employeeId: [busy], allocationPeriod: [{ min: day(-2), max: day(2) }] })
    await create('allocation', { employeeId: [free], allocationPeriod: [{ min: day(-9), max: day(-3) }] })
    await create('employees', { employeeName: 'Gone', groups: ['guards'], dateOfLeaving: day(-5) })
    const list = async (title: string) => (await boss.list('employees', { groups: ['guards'], title })).map(({ id }: { id: number }) => id)
    expect([await list('Allocated Guards'), await list('Free Guards')]).toEqual([[busy], [free]])
  })

  it('has devices, which are named by their business', async () => {
    const userInput = { id: 'IMEI 1', type: 'gpstracker', name: 'Van', attributes: { customFields: {} } }
    expect((await boss.post('/devices/applyTransaction', { txnId: 'create', userInput })).body).toMatchObject([{ id: 'IMEI 1' }])
    const { body } = await boss.post('/devices/list', { filters: {} })
    expect(body).toMatchObject({
      rowCount: 1,
      result: [{ id: 'IMEI 1', type: 'gpstracker', attributes: { preview: { attributes: { customFields: {} } } } }],
    })
    expect((await boss.post('/devices/applyTransaction', { txnId: 'create', userInput })).body.message).toContain('already used')
    await boss.post('/devices/applyTransaction', { txnId: 'delete', id: 'IMEI 1' })
    expect((await boss.post('/devices/applyTransaction', { txnId: 'create', userInput })).body).toMatchObject([{ name: 'Van' }])
  })
})
