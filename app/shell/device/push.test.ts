import type { Services } from 'app/services'
import { beforeEach, expect, it, vi } from 'vitest'
import { createLocalStore } from '../local-store'
import { createPush } from './push'

/** What the phone does, in order. */
const done: string[] = []
const phone = { permission: 'prompt', answer: 'granted', event: 'registration', data: {} as object }
const listeners: Record<string, (data: object) => void> = {}

vi.mock('@capacitor/push-notifications', () => ({
  PushNotifications: {
    checkPermissions: async () => ({ receive: phone.permission }),
    async requestPermissions() {
      done.push('system asks')
      return { receive: phone.answer }
    },
    addListener: async (event: string, listener: (data: object) => void) => void (listeners[event] = listener),
    async register() {
      done.push('registers')
      listeners[phone.event]!(phone.data)
    },
  },
}))

const pushOf = (osName: string, appId?: string) =>
  createPush({
    config: { appId },
    device: { info: { osName } },
    localStore: createLocalStore(),
    dialogs: { showAlert: async () => void done.push('says what for') },
  } as unknown as Services)

beforeEach(() => {
  done.splice(0)
  Object.assign(phone, { permission: 'prompt', answer: 'granted', event: 'registration', data: { value: 'push-1' } })
})

it.each([
  ['unasked, where nobody may ask', { mayAsk: false }, [], /shows no messages/],
  ['the first time', {}, ['says what for', 'system asks', 'registers'], 'push-1'],
  ['with permission', { permission: 'granted' }, ['registers'], 'push-1'],
  ['refused now', { answer: 'denied' }, ['says what for', 'system asks'], /shows no messages/],
  ['refused before', { permission: 'denied' }, [], /shows no messages/],
  ['refused once on Android', { permission: 'prompt-with-rationale' }, [], /shows no messages/],
  ['without an id', { permission: 'granted', data: {} }, ['registers'], 'Unable to get registration id'],
  ['failing', { permission: 'granted', event: 'registrationError', data: { error: 'No service' } }, ['registers'], 'No service'],
])('%s', async (_case, given, steps, outcome) => {
  Object.assign(phone, given)
  const registered = pushOf('ios').register({ mayAsk: true, ...given })
  if (outcome === 'push-1') expect(await registered).toBe(outcome)
  else await expect(registered).rejects.toThrow(outcome)
  expect(done).toEqual(steps)
})

it('leaves the service alone on Android where the shell knows no sender', async () => {
  await expect(pushOf('android').register({ mayAsk: true })).rejects.toThrow('without push messages')
  expect(done).toEqual([])
  expect(await pushOf('android', '123456789012').register({ mayAsk: true })).toBe('push-1')
})

it('hands on each message once, though Android gives the one that started the app at every start', async () => {
  const push = pushOf('android')
  const heard: unknown[] = []
  await push.follow(({ title, message, additionalData }) => heard.push([title ?? message, additionalData]))
  const tap = (id: string) => listeners.pushNotificationActionPerformed!({ notification: { id, data: { deepLink: id } } })
  listeners.pushNotificationReceived!({ id: '1', title: 'Acme', data: { deepLink: '1' } })
  for (const id of ['1', '2', '1', '2']) tap(id)
  expect(heard).toEqual([
    ['Acme', { deepLink: '1', foreground: true }],
    [undefined, { deepLink: '1', foreground: false }],
    [undefined, { deepLink: '2', foreground: false }],
  ])
})
