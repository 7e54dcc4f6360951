import { createServices } from 'app/services'
import { answering } from 'app/testing/answering'
import { afterEach, expect, test, vi } from 'vitest'
import { createBackgroundTasks } from './background-tasks'

afterEach(() => void vi.useRealTimers())

const twoMinutes = 120_000

test('a task is tried every two minutes until it succeeds; without a connection it waits, and some begin as soon as it is back', async () => {
  vi.useFakeTimers()
  let isOnline = false
  let refuses = true
  let giveUp: ((failure: Error) => void) | undefined
  const http = answering({
    '/auth/verifySession': () => {
      if (refuses) throw new Error('No network connection')
      return { employeeId: 17 }
    },
    // The first request leaves on a line that is gone.
    '/common/getMinSupportedAppVersion': () =>
      giveUp ? { minSupportedAppVersion: 3087 } : new Promise((_resolve, reject) => (giveUp = reject)),
  })
  const services = createServices({ http })
  services.device.isOnline = () => isOnline
  services.session.createSession({ employeeId: 17, businessId: 3 })
  const asked = () => http.asked.splice(0).map(({ route }) => route.split('/').at(-1))

  createBackgroundTasks(services).start()
  await vi.advanceTimersByTimeAsync(0)
  expect(asked()).toEqual([])
  isOnline = true
  services.events.broadcast('vyxNetworkStatusChanged', {})
  await vi.advanceTimersByTimeAsync(0)
  expect(asked()).toEqual(['getMinSupportedAppVersion'])
  services.events.broadcast('vyxNetworkStatusChanged', {})
  giveUp!(new Error('No network connection'))
  await vi.advanceTimersByTimeAsync(0)
  expect(asked()).toEqual(['getMinSupportedAppVersion'])
  await vi.advanceTimersByTimeAsync(twoMinutes)
  refuses = false
  await vi.advanceTimersByTimeAsync(twoMinutes)
  expect(asked()).toEqual(['verifySession', 'verifySession'])
  await vi.advanceTimersByTimeAsync(5 * twoMinutes)
  expect(asked()).toEqual([])
})
