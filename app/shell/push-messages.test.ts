import { settled, startApp } from 'app/testing/start-app'
import { expect, it, vi } from 'vitest'
import type { PushMessage } from './device/push'
import { followPushMessages, processPendingNotifications } from './push-messages'
import { registerDeviceOnNotificationService } from './push-registration'

const link = { serviceName: 'vyxTrackingService', doctypeId: 'leaves', txnId: 'view', id: 7 }
const tapped = (deepLink: unknown, foreground = false): PushMessage => ({ message: 'News', additionalData: { deepLink, foreground } })

async function startPhone() {
  const one = ({ filters }: { filters: { id: number } }) => ({ result: filters.id === 404 ? [] : [{ id: filters.id }], rowCount: 1 })
  const { services, asked } = await startApp({ answers: { '/txn/list': one, '/updateAppRegistration': {} } })
  services.session.createSession({ employeeId: 5, businessId: 1 })
  const opened: unknown[] = []
  services.navigator.push = async (_address, { row, txnId, label } = {}) => void opened.push([(row as { id: number }).id, txnId, label])
  let receive = (_message: PushMessage) => {}
  const push = { register: async () => 'push-1', follow: async (onMessage: typeof receive) => void (receive = onMessage) }
  Object.assign(services.device, { push, identity: async () => ({ id: 'android-1' }) })
  await followPushMessages(services)
  return { services, asked, opened, receive: (message: PushMessage) => receive(message) }
}

it('opens the last message of a start once the first page stands, and afterwards each one', async () => {
  const { services, opened, receive } = await startPhone()
  receive(tapped({ ...link, id: 1 }))
  receive(tapped({ ...link, id: 2 }, true))
  await settled()
  expect(opened).toEqual([])
  processPendingNotifications(services)
  await settled()
  expect(opened).toEqual([[2, 'view', 'Edit Leaves 2']])
  receive(tapped(JSON.stringify({ ...link, id: '3' })))
  await settled()
  expect(opened.slice(1)).toEqual([['3', 'view', 'Edit Leaves 3']])
})

it('opens nothing for a message in the foreground, for a damaged link, and for nobody', async () => {
  const { services, asked, opened, receive } = await startPhone()
  const log = vi.spyOn(console, 'error').mockReturnValue()
  processPendingNotifications(services)
  receive(tapped(link, true))
  for (const damaged of [undefined, null, 5, '{', 'null', '[]', { ...link, id: null }, { ...link, doctypeId: {} }]) receive(tapped(damaged))
  for (const serviceName of ['http', 'session', 'constructor', undefined]) receive(tapped({ ...link, serviceName }))
  receive({})
  await settled()
  expect(asked).toEqual([])
  receive(tapped({ ...link, id: 404 }))
  await settled()
  expect(log).toHaveBeenCalledOnce()
  log.mockRestore()
  services.session.isLoggedIn = () => false
  receive(tapped(link))
  await settled()
  expect([asked.length, opened]).toEqual([1, []])
})

it('tells the server under which id the phone is reached, and keeps it only when the server knows it', async () => {
  const { services, asked } = await startPhone()
  await registerDeviceOnNotificationService(services)
  expect(asked).toEqual([{ route: '/updateAppRegistration', body: { deviceId: 'android-1', appRegId: 'push-1' } }])
  expect(services.localStore.get('appRegId')).toBe('push-1')
  services.device.push!.register = async () => 'push-2'
  services.http.post = () => Promise.reject(new Error('No network connection'))
  await expect(registerDeviceOnNotificationService(services)).rejects.toThrow('No network')
  expect(services.localStore.get('appRegId')).toBe('push-1')
})
