import { RequestError } from 'app/data/http'
import { createServices } from 'app/services'
import { answering } from 'app/testing/answering'
import { newBusinessArgs } from 'core/brxl/testing/new-business'
import { expect, test, vi } from 'vitest'
import { createLocalStore } from './local-store'

const { bsettings, env, businessId } = newBusinessArgs()
const partnerSettings = {
  folders: { folder: { 12: { shifts: { id: 'shifts', label: 'Shifts', templateId: 'tracking', enabled: true } } } },
}

/** Of what the server has now. */
let settingsVersion = 7

async function setUp() {
  const http = answering({
    '/shells/list': { result: [{ id: 5, env: { ...env, businessId } }], rowCount: 1 },
    '/shells/business-env-list': ({ filters }: { filters: { ownerBusinessId?: number } }) => ({
      result:
        filters.ownerBusinessId === 99
          ? []
          : [filters.ownerBusinessId ? { id: 12, bsettings: partnerSettings } : { id: businessId, bsettings, settingsVersion }],
      rowCount: 1,
    }),
    '/shells/partner-env-list': { result: [{ id: 7, ownerBusinessId: 12, groups: ['customers'] }], rowCount: 1 },
    '/settings/applyTransaction': {
      id: businessId,
      bsettings: { ...bsettings, resources: { profile: { [businessId!]: { profile: { name: 'South Gate' } } } } },
    },
  })
  const services = createServices({ http, localStore: createLocalStore() })
  await services.vyxShell.loadEnvironment()
  return { ...services, http }
}

test('folders are asked with the present settings of their business', async () => {
  const { vyxShell, vyxDoctypeService } = await setUp()
  const labels = () => vyxShell.getRootEntries().map(({ label }) => label)
  expect(labels()).toContain('ERP')
  expect(vyxShell.getProfileData().name).toBe('North Gate')

  const before = vyxDoctypeService.forBusiness(businessId)
  expect(vyxDoctypeService.forBusiness(businessId)).toBe(before)
  await vyxShell.applyAppSettings({ edits: {} })
  expect(vyxShell.getProfileData().name).toBe('South Gate')
  expect(vyxDoctypeService.forBusiness(businessId).getBsettings<{ name: string }>('resources', 'profile').profile!.name).toBe('South Gate')
  expect(Object.isFrozen(vyxShell.getBsettings().resources)).toBe(true)
})

test('a business that shares folders is asked for once', async () => {
  const { vyxShell, vyxDoctypeService, http } = await setUp()
  expect(() => vyxDoctypeService.forBusiness(12)).toThrow()
  await Promise.all([vyxShell.loadBusiness(12), vyxShell.loadBusiness(12)])
  await vyxShell.loadBusiness(12)
  expect(http.asked.filter(({ route }) => route === '/shells/partner-env-list')).toHaveLength(1)
  expect(vyxShell.getPartnerEnv(12)?.groups).toEqual(['customers'])
  expect(vyxDoctypeService.forBusiness(12).getDocTemplateId('shifts')).toBe('tracking')
  expect(vyxShell.getProfileData().name).toBe('North Gate')
  await expect(vyxShell.loadBusiness(99)).rejects.toThrow('no longer shares')
})

test('settings that somebody else has changed are fetched once, and an older answer never replaces them', async () => {
  const { vyxShell, events, http } = await setUp()
  const fetches = () => http.asked.filter(({ route }) => route === '/shells/business-env-list').length
  events.broadcast('settingsVersionTold', 7)
  expect(fetches()).toBe(1)
  settingsVersion = 9
  for (const version of [9, 9, 7]) events.broadcast('settingsVersionTold', version)
  await vi.waitFor(() => expect(vyxShell.getBusinessEnvData()?.settingsVersion).toBe(9))
  expect(fetches()).toBe(2)
  await vyxShell.updateBusinessEnvData({ id: businessId!, bsettings: {}, settingsVersion: 8 })
  expect(vyxShell.getProfileData().name).toBe('North Gate')
})

test('an entry whose answer was lost goes again under its number, and passes for the own one', async () => {
  const { http, vyxShell } = await setUp()
  const path = `resources.sequence.${businessId}.passes`
  const add = () => vyxShell.applyAppSettings({ edits: { [path]: {} }, scope: 'business' })
  vi.spyOn(http, 'post').mockRejectedValueOnce(new RequestError('No network connection'))
  await expect(add()).rejects.toThrow('No network connection')
  expect(vyxShell.mayBeWritten(path)).toBe(true)
  await add()
  expect(vyxShell.mayBeWritten(path)).toBe(false)
  await add()
  const numbers = vi.mocked(http.post).mock.calls.map(([, body]) => (body as { reqId: number }).reqId)
  expect(numbers).toEqual([numbers[0], numbers[0], expect.any(Number)])
  expect(numbers[2]).not.toBe(numbers[0])
})
