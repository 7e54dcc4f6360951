import { openTestServer, type TestServer } from 'server/http/testing'
import { UnknownPhone } from 'server/outbox'
import { joinAs } from 'server/records/testing'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'

let test: TestServer
beforeAll(async () => {
  test = await openTestServer()
})
afterAll(() => test?.close())

it('tells the administrators of a partner on each phone where they are signed in, once the offer is stored', async () => {
  const [owner, partner] = [await test.signUp('owner'), await test.signUp('partner')]
  const ravi = await joinAs(test, partner.businessId, 'ravi', ['team'])
  await owner.apply('partners', 'create', null, { name: 'Partner', bxhandle: 'partner', groups: ['customers'] })
  const phoneOfBoss = async (deviceId: string) => {
    const client = test.client()
    await client.post('/dologin', { bxhandle: 'partner', employeeName: 'boss', password: 'secret-1' })
    await client.post('/updateAppRegistration', { deviceId, appRegId: `push of ${deviceId}` })
    return client
  }
  await phoneOfBoss('android-1')
  await phoneOfBoss('ios-2')
  const left = await phoneOfBoss('android-3')
  await left.post('/logout')
  await ravi.post('/updateAppRegistration', { deviceId: 'android-4', appRegId: 'push of ravi' })

  const share = (sharedGroups: unknown) => {
    const edits = { [`folders.folder.${owner.businessId}.orders.txn`]: { view: { sharedGroups } } }
    return owner.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits, scope: 'business' } })
  }
  expect((await share(['customers'])).status).toBe(200)
  await expect.poll(() => test.messages('push')).toHaveLength(2)
  const [{ id }] = (await partner.post('/notifications/list', { filters: {} })).body.result
  const deepLink = JSON.stringify({ serviceName: 'vyxNotificationsService', doctypeId: 'notifications', txnId: 'view', id })
  const told = { medium: 'push', title: 'owner Ltd', text: expect.stringMatching(/^owner Ltd has shared "/), deepLink }
  expect(test.messages('push').sort((one, other) => one.to.localeCompare(other.to))).toEqual([
    { ...told, to: 'push of android-1', service: 'gcm' },
    { ...told, to: 'push of ios-2', service: 'apn' },
  ])

  // The service no longer knows one of the phones.
  const send = vi.spyOn(test.system.outbox, 'send').mockImplementation(async ({ to }) => {
    if (to === 'push of ios-2') throw new UnknownPhone()
  })
  await share(null)
  const forgotten = () => test.system.db.rows('select id from directory.app_devices where push_id is null')
  await expect.poll(forgotten).toEqual([{ id: 'ios-2' }])
  expect(send).toHaveBeenCalledTimes(2)
  send.mockRestore()
})

it('shows no partnership code on a locked screen', async () => {
  const boss = await test.signUp('codes')
  await boss.post('/updateAppRegistration', { deviceId: 'android-5', appRegId: 'push of codes' })
  await boss.apply('addressbook', 'applyPartnership')
  const [{ attributes }] = (await boss.post('/notifications/list', {})).body.result
  expect(attributes.message).toMatch(/code is \S+\./)
  await expect
    .poll(() => test.messages('push').filter(({ to }) => to === 'push of codes'))
    .toMatchObject([{ text: 'Your partnership code is in your inbox.' }])
})
