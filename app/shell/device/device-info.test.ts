import { expect, test } from 'vitest'
import { readDeviceInfo } from './device-info'

const info = (userAgent: string, view = {}) => readDeviceInfo({ navigator: { userAgent, platform: 'MacIntel' }, ...view }, '3087')

test.each([
  ['Mozilla/5.0 (iPhone; CPU iPhone OS 12_1_4 like Mac OS X)', 'ios', '12_1_4', 'mobile', 'MacIntel'],
  ['Mozilla/5.0 (iPad; CPU OS 12_1 like Mac OS X)', 'ios', '12_1', 'tablet', 'MacIntel'],
  ['Mozilla/5.0 (Linux; Android 8.1.0) Mobile', 'android', '8_1_0', 'mobile', ' Android 8.1.0'],
  ['Mozilla/5.0 (Linux; Android 9; Pixel 3)', 'android', '93', 'tablet', ' Pixel 3'],
  ['Mozilla/5.0 (Windows Phone 10.0; Android 4.2.1) Mobile', 'android', '10_04_2_1', 'mobile', ' Android 4.2.1'],
  ['Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)', 'macos', '10.15.7', 'desktop', 'MacIntel'],
  ['Mozilla/5.0 (Windows NT 10.0; Win64)', 'windows', null, 'desktop', null],
  ['Mozilla/5.0 (X11; Linux x86_64)', 'linux', null, null, null],
  ['Something else', undefined, null, null, null],
])('%s', (agent, osName, osVersion, deviceType, deviceName) => {
  expect(info(agent)).toMatchObject({ osName, osVersion, deviceType, deviceName, appVersion: '3087' })
})

test('the phone app is told by the native shell, else by its file address', () => {
  expect(info('', { location: { protocol: 'https:' } }).isPhoneApp).toBe(false)
  expect(info('', { location: { protocol: 'file:' } }).isPhoneApp).toBe(true)
  expect(info('', { location: { protocol: 'https:' }, Capacitor: { isNativePlatform: () => true } }).isPhoneApp).toBe(true)
})

test('an iPad that calls itself a Mac is told by the native shell', () => {
  const shell = { Capacitor: { isNativePlatform: () => true, getPlatform: () => 'ios' } }
  const agent = 'Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7) AppleWebKit/605.1.15 (KHTML, like Gecko)'
  expect(info(agent, shell)).toMatchObject({ osName: 'ios', osVersion: '10_15_7', deviceType: 'tablet' })
  expect(info(agent, { Capacitor: { isNativePlatform: () => false, getPlatform: () => 'web' } }).osName).toBe('macos')
})

test('a browser is told by what it offers', () => {
  expect(info('', { chrome: {} }).browserName).toBe('chrome')
  expect(info(' OPR/90', { chrome: {} }).browserName).toBe('opera')
  expect(info('', { InstallTrigger: {} }).browserName).toBe('firefox')
  expect(info('').browserName).toBeUndefined()
})
