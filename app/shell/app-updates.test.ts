import { createServices } from 'app/services'
import { answering } from 'app/testing/answering'
import { expect, test, vi } from 'vitest'
import { isAppUpdateNeededFromAppStore, updateApp } from './app-updates'

test.each([
  [12, 12, false],
  ['11', 12, true],
  ['13', '12', false],
  [' 13.2', 12, false],
  [undefined, 12, true],
  ['12', null, true],
  ['build', 12, true],
  [0, 0, true],
])('build %s where %s is needed: update %s', (current, minimum, isNeeded) => {
  expect(isAppUpdateNeededFromAppStore(current, minimum)).toBe(isNeeded)
})

test('people hear of another build once, and never of the first one; a phone with a build that is too old hears of it each time', async () => {
  let build: unknown = 12
  const services = createServices({ http: answering({ '/common/getMinSupportedAppVersion': () => ({ minSupportedAppVersion: build }) }) })
  const showAlert = vi.spyOn(services.dialogs, 'showAlert').mockResolvedValue(new Promise(() => {}) as never)
  const told = async (next: unknown) => {
    build = next
    showAlert.mockClear()
    await updateApp(services)
    return showAlert.mock.calls.length
  }
  expect([await told(12), await told(14), await told(14), await told(12), await told('soon'), await told(15)]).toEqual([0, 1, 0, 1, 0, 0])
  services.device.info.isPhoneApp = true
  expect([await told(9000), await told(9000)]).toEqual([1, 1])
})
