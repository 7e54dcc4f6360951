import { openTestServer } from 'server/http/testing'
import { afterAll, expect, it } from 'vitest'
import { addLaterFolders } from './later-folders'

const { system, signUp, close } = await openTestServer()
const boss = await signUp('older')
afterAll(close)

it('gives an older business the folders that new ones have, once', async () => {
  const folders = async () => (await system.settings.treeOf(system.db, boss.businessId)).folders.folder[boss.businessId] as any
  const before = await folders()
  await system.db.rows(`delete from applications.settings where entry_id in ('devices', 'addressbook')`)
  await system.db.rows('update directory.businesses set settings_version = settings_version + 1')
  expect(await folders()).not.toHaveProperty('devices')
  await addLaterFolders(system)
  expect(await folders()).toEqual(before)
  expect(before.employees.referencedBy).toContainEqual(expect.objectContaining({ doctypeId: 'devices' }))
  const version = () => system.db.rows('select settings_version from directory.businesses')
  const given = await version()
  await addLaterFolders(system)
  expect(await version()).toEqual(given)
})
