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
  text: () => 'a',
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
  media: { create: '"Create" is not available yet.' },
  AV: { create: '"Create" is not available yet.' },
  uploadData: { create: 'You may not run "create" in "Upload Data".' },
  photoevidence: { create: 'You may not run "Create" in "Photo Evidence".' },
  groups: { create: 'The id of a group has letters, digits, "-" and "_" only.' },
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
  const apply = async (doctypeId: string, txnId: string, id: unknown, userInput: object = {}) =>
    (await boss.post('/txn/apply', { doctypeId, txnId, id, userInput })).body
  const create = async (id: string) => {
    const { fields } = await openFolder(test.system, session, id)
    return apply(id, 'create', null, { name: `${id} ${++count}`, attributes: { customFields: valuesOf(fields.filter(isCustom)) } })
  }
  beforeAll(async () => {
    for (const id of ids) {
      const made = await create(id)
      if (!made.message) picked.set(id, [made[0].id])
    }
  })

  it.each(ids)('%s', async (id) => {
    const listed = await boss.post('/txn/list', { filters: { doctypeId: id }, controlParams: { offset: 0, limit: 100 } })
    expect(listed).toMatchObject({ status: 200, body: { result: expect.any(Array) } })

    const refused = refusals[id] ?? {}
    const made = await create(id)
    if (refused.create) return expect(made.message).toBe(refused.create)
    expect(made).toMatchObject([{ name: `${id} ${count}` }])
    const edited = await apply(id, 'edit', made[0].id, { name: 'Changed' })
    if (!refused.edit) expect(edited[0].attributes).toEqual(made[0].attributes)
    expect(edited).toMatchObject(refused.edit ? { message: refused.edit } : [{ id: made[0].id, name: 'Changed' }])
    expect(await apply(id, 'delete', made[0].id)).toEqual([{ id: made[0].id }])
    const { body } = await boss.post('/txn/list', { filters: { doctypeId: id, id: made[0].id } })
    expect(body.rowCount).toBe(0)
  })

  it('keeps values that no field declares, also in a partial edit', async () => {
    const apply = async (txnId: string, id: unknown, userInput: object) =>
      (await boss.post('/txn/apply', { doctypeId: 'contracts', txnId, id, userInput })).body[0]
    const { id } = await apply('create', null, { attributes: { customFields: { contractItems: [{ qty: 2, workingHrs: 12, other: 1 }] } } })
    const pins = 'attributes.schedulingConstraints.pinGuards'
    await apply('edit', id, { type: 'contracts', [`${pins}.15`]: { status: true, locationCode: 'gate' } })
    await apply('edit', id, { type: 'contracts', [`${pins}.16`]: { status: true }, [`${pins}.15`]: { status: false, locationCode: null } })
    const { attributes } = await apply('edit', id, { name: 'Gate' })
    expect(attributes.schedulingConstraints).toEqual({ pinGuards: { 15: { status: false }, 16: { status: true } } })
    expect(attributes.customFields.contractItems[0]).toMatchObject({ qty: 2 })
    expect(attributes.customFields.contractItems[0]).not.toHaveProperty('other')
  })

  it('tells allocated guards from free ones', async () => {
    const apply = async (doctypeId: string, customFields: object) =>
      (await boss.post('/txn/apply', { doctypeId, txnId: 'create', userInput: { attributes: { customFields } } })).body[0].id
    const [busy, free] = [await apply('employees', { groups: ['guards'] }), await apply('employees', { groups: ['guards'] })]
    const day = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString()
    await apply('allocation', { employeeId: [busy], allocationPeriod: [{ min: day(-2), max: day(2) }] })
    await apply('allocation', { employeeId: [free], allocationPeriod: [{ min: day(-9), max: day(-3) }] })
    const list = async (title: string) => {
      const { body } = await boss.post('/txn/list', { filters: { doctypeId: 'employees', groups: ['guards'], title } })
      return body.result.map(({ id }: { id: number }) => id)
    }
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
