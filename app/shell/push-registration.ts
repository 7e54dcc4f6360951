import type { Services } from 'app/services'

/** From now on this phone gets the messages of who is signed in, until he signs out. */
export async function registerDeviceOnNotificationService({ device, http, localStore }: Services): Promise<unknown> {
  if (!device.push || !device.identity) throw new Error('Only phones get push messages.')
  const [appRegId, { id: deviceId }] = await Promise.all([device.push.register(), device.identity()])
  const answer = await http.post('/updateAppRegistration', { deviceId, appRegId })
  localStore.set('appRegId', appRegId)
  return answer
}
