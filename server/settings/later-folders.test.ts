import { openTestServer } from 'server/http/testing'
import { configure } from 'server/records/testing'
import { afterAll, expect, it } from 'vitest'
import { addLaterFields, addLaterFolders } from './later-folders'

const test = await openTestServer()
const { system, signUp, close } = test
const boss = await signUp('older')
afterAll(close)

it('gives an older business the folders that new ones have, once', async () => {
  const folders = async () => (await system.settings.treeOf(system.db, boss.businessId)).folders.folder[boss.businessId] as any
  const containers = async () => (await system.settings.treeOf(system.db, boss.businessId)).folders.folderContainer[boss.businessId] as any
  const before = await folders()
  await system.db.rows(
    `delete from applications.settings where entry_id in ('devices', 'addressbook', 'groups') and setting_type = 'folder'`,
  )
  // As in a business that was made before there was the folder.
  await system.db.rows(
    `update applications.settings set value = replace(value::text, '"groups",', '')::json where entry_id = 'employeesContainer'`,
  )
  await system.db.rows('update directory.businesses set settings_version = settings_version + 1')
  expect(await folders()).not.toHaveProperty('devices')
  await addLaterFolders(system)
  expect(await folders()).toEqual(before)
  expect((await containers()).employeesContainer.subFolders.at(-1)).toBe('groups')
  expect(before.employees.referencedBy).toContainEqual(expect.objectContaining({ doctypeId: 'devices' }))
  const version = () => system.db.rows('select settings_version from directory.businesses')
  const given = await version()
  await addLaterFolders(system)
  expect(await version()).toEqual(given)
})

it('gives an older business a field that came later, with all that a picker needs, and keeps the order of its own', async () => {
  const { businessId } = boss
  const tree = () => system.settings.treeOf(system.db, businessId) as Promise<any>
  const before = await tree()
  const { invoices, products } = before.folders.folder[businessId]
  const { contractId, ...others } = invoices.customField
  const customField = { note: { id: 'note', label: 'Note', type: 'text', displayOrder: 200 }, ...others }
  const referencePaths = invoices.referencePaths.filter(({ path }: { path: string }) => !path.endsWith('contractId'))
  await configure(test, businessId, { folders: { invoices: { ...invoices, customField, referencePaths } } })
  await system.db.rows(`delete from applications.settings where setting_type = 'datasource' and entry_id = $1`, [contractId.datasource])
  await system.db.rows(`update directory.businesses set attributes = attributes || '{"fieldsToAdd": [["invoices", "contractId"]]}'`)

  await addLaterFields(system)
  const after = await tree()
  const folders = after.folders.folder[businessId]
  expect(Object.keys(folders.invoices.customField)).toEqual([...Object.keys(customField), 'contractId'])
  expect(folders.invoices.customField.contractId).toEqual({ ...contractId, displayOrder: 201 })
  expect(after.resources.datasource[businessId]).toEqual(before.resources.datasource[businessId])
  expect(folders.contracts.referencedBy).toContainEqual(
    expect.objectContaining({ doctypeId: 'invoices', path: expect.stringContaining('contractId') }),
  )
  expect(folders.products).toEqual(products)
})
