import { RequestError } from 'app/data/http'
import { createServices } from 'app/services'
import { answering } from 'app/testing/answering'
import { expect, test, vi } from 'vitest'
import { createLocalStore, type LocalStore } from './local-store'
import type { SessionRow } from './session'
import { useSessionEnd } from './session-end'

const asha: SessionRow = { employeeId: '17', businessId: 3, addressbookMemberName: 'Asha Rao', loginName: '9800000001', groups: ['admin'] }

/** The app after a load of its page, with what the browser has kept. */
const load = (localStore: LocalStore, answers = {}) => createServices({ localStore, http: answering(answers) })

test('a reload restores the session without asking anybody', () => {
  const localStore = createLocalStore()
  load(localStore).session.createSession(asha)
  const { session, http } = load(localStore)
  session.createSession()
  expect(session.getCurrentSession()).toEqual({
    employeeId: 17,
    businessId: 3,
    employeeName: 'Asha Rao',
    businessName: undefined,
    loginName: '9800000001',
    groups: ['admin'],
  })
  expect((http as ReturnType<typeof answering>).asked).toEqual([])
  expect(localStore.get('businessName')).toBeUndefined()
})

test('somebody else finds nothing of the former user on the device, the same user finds his pages', () => {
  const localStore = createLocalStore()
  const { session } = load(localStore)
  session.createSession(asha)
  for (const key of ['viewStateStack', 'lastAVTime', 'ODBSESSID', 'appRegId']) localStore.set(key, key)
  session.createSession(asha)
  expect(localStore.get('viewStateStack')).toBe('viewStateStack')
  session.createSession({ employeeId: 18, businessId: 3 })
  expect(['viewStateStack', 'lastAVTime', 'groups', 'ODBSESSID', 'appRegId'].map(localStore.get)).toEqual([
    undefined,
    undefined,
    undefined,
    'ODBSESSID',
    'appRegId',
  ])
})

test('signing out needs the server; a session that has ended there ends here', async () => {
  const localStore = createLocalStore()
  const refuse = () => {
    throw new RequestError('No network connection')
  }
  const offline = load(localStore, { '/logout': refuse, '/auth/verifySession': refuse })
  offline.session.createSession(asha)
  await expect(offline.session.logout()).rejects.toThrow('No network connection')
  await expect(offline.session.verifySession()).rejects.toThrow('Unable to verify session')
  expect(offline.session.isLoggedIn()).toBe(true)

  const online = load(localStore, { '/auth/verifySession': {} })
  const alert = vi.spyOn(online.dialogs, 'showAlert').mockReturnValue(new Promise(() => {}))
  vi.stubGlobal('addEventListener', () => {})
  useSessionEnd(online).follow()
  online.session.createSession()
  await online.session.verifySession()
  expect(localStore.get('employeeId')).toBeUndefined()
  await vi.waitFor(() => expect(alert).toHaveBeenCalledWith({ title: 'Alert', message: 'Session expired' }))
  expect(online.session.isLoggedIn()).toBe(false)
})
