import { readTimeout } from 'app/data/http'
import type { Services } from 'app/services'

/**
 * From now on this phone gets the messages of who is signed in, until he signs out. Those to whom other firms write are asked for
 * it at once. A guard wants to take his photo then: he is asked in his inbox.
 */
export async function registerDeviceOnNotificationService(services: Services, isInbox = false): Promise<unknown> {
  const { device, http, localStore, session } = services
  if (!device.push || !device.identity) throw new Error('Only phones get push messages.')
  const { businessId, groups } = session.getCurrentSession()
  const mayAsk = isInbox || !businessId || groups?.includes('admin') === true
  const [appRegId, { id: deviceId }] = await Promise.all([device.push.register({ mayAsk }), device.identity()])
  const answer = await http.post('/updateAppRegistration', { deviceId, appRegId }, { timeout: readTimeout })
  localStore.set('appRegId', appRegId)
  return answer
}
