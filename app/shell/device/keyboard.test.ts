import { expect, test, vi } from 'vitest'

/** The shell of a phone with a keyboard: keeps what it is asked for, and tells the app what `announce` says. */
function playShell() {
  const asked: [string, unknown][] = []
  const listeners = new Map<string, (data: unknown) => void>()
  const promised = ['hide', 'setAccessoryBarVisible'].map((name) => ({ name, rtype: 'promise' }))
  vi.stubGlobal('CapacitorCustomPlatform', { name: 'ios' })
  vi.stubGlobal('Capacitor', {
    isNativePlatform: () => true,
    PluginHeaders: [{ name: 'Keyboard', methods: [...promised, { name: 'addListener', rtype: 'callback' }] }],
    nativePromise: async (_plugin: string, method: string, options: unknown) => void asked.push([method, options]),
    nativeCallback: async (_plugin: string, _method: string, { eventName }: { eventName: string }, hear: (data: unknown) => void) =>
      void listeners.set(eventName, hear),
  })
  return { asked, listeners, announce: (event: string, data?: unknown) => listeners.get(event)!(data) }
}

test('the keyboard is announced with its height, and closes when it is told to', async () => {
  const { announce, asked, listeners } = playShell()
  const { createServices } = await import('app/services')
  const { useVyxKeyboard } = await import('./keyboard')
  const services = createServices()
  const heard: unknown[] = []
  services.events.on('vyxKeyboard:show', (height) => heard.push(height))
  const keyboard = useVyxKeyboard(services)
  await keyboard.hideAccessoryBar(true)
  await vi.waitFor(() => expect([...listeners.keys()]).toEqual(['keyboardDidShow', 'keyboardDidHide']))
  announce('keyboardDidShow', { keyboardHeight: 300 })
  expect([heard, keyboard.isVisible()]).toEqual([[300], true])
  await keyboard.close()
  announce('keyboardDidHide')
  expect(keyboard.isVisible()).toBe(false)
  expect(asked).toEqual([
    ['setAccessoryBarVisible', { isVisible: false }],
    ['hide', undefined],
  ])
})
