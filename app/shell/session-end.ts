import { loadCode } from 'app/data/load-code'
import { perApp } from 'app/per-app'
import { useOpenWork } from './open-work'
import { restart } from './restart'

const importLeftPages = () => import('./left-pages')

/** Starts the app anew. Gets the sentence about what waits on the phone. */
type Farewell = (waiting?: string) => unknown

/**
 * The end of a session on the server, or in another tab of the browser. Who is writing then goes on after giving his password
 * again. Everybody else is led to the login page.
 */
export const useSessionEnd = perApp((services) => {
  const { device, dialogs, events, localStore, loader, session, shellLoad, vyxPendingtxnsService, vyxShell } = services
  const openWork = useOpenWork(services)
  let ending: Promise<void> | undefined
  /** Ends the question for the password. */
  let signedInElsewhere = () => {}

  return {
    follow() {
      events.on('sessionEnded', ({ isExpired }) => end(isExpired ? tellExpired : tellEnded))
      addEventListener('storage', followOtherTabs)
    },
    get isUnderWay() {
      return ending !== undefined
    },
    /**
     * For what was refused because its session is over: resolves when the same person is signed in again, which he may be by
     * then. Nothing where nobody is asked.
     */
    signedInAgain: () => ending ?? (localStore.get('employeeId') === undefined ? undefined : Promise.resolve()),
  }

  function end(tell: Farewell) {
    ending ??= leaveOrGoOn(tell).finally(() => (ending = undefined))
  }

  async function leaveOrGoOn(tell: Farewell) {
    await vyxPendingtxnsService.settled()
    await openWork.letWait()
    if (!openWork.isThere()) return leave(tell)
    // Lists that were refused meanwhile come now, and what waits goes out.
    if (await whileKept(signInAgain)) return events.broadcast('vyxNetworkStatusChanged', {})
    await leave((waiting) => {
      localStore.removeAll()
      restart(waiting)
    })
  }

  /** Who looks for his password in another app may find this one ended when he comes back. */
  async function whileKept<Answer>(question: () => Promise<Answer>): Promise<Answer> {
    if (!device.storage) return question()
    const { forget, keep } = (await loadCode(importLeftPages)).useLeftPages(services)
    keep()
    const answer = await question()
    await forget()
    return answer
  }

  /** Never resolves: the app starts anew. */
  async function leave(tell: Farewell) {
    openWork.giveUp()
    const waiting = await vyxPendingtxnsService.countOwn().catch(() => 0)
    session.end()
    // Who has left the firm does not sign out: its lists leave his phone all the same.
    await shellLoad.forgetLists()
    await tell(waiting > 0 ? waitingNotice(waiting) : undefined)
    await new Promise(() => {})
  }

  async function tellExpired(waiting?: string) {
    await dialogs.showAlert({ title: 'Alert', message: 'Session expired' })
    restart(waiting)
  }

  function tellEnded(waiting?: string) {
    restart(['Your session has ended. Please sign in again.', waiting].filter(Boolean).join(' '))
  }

  /** False for whoever cannot: nothing of the work stays on the device. */
  async function signInAgain(): Promise<boolean> {
    const { employeeId, employeeName } = session.getCurrentSession()
    const { account } = vyxShell.getEnv()
    const elsewhere = new Promise<void>((resolve) => (signedInElsewhere = resolve))
    const message = `Your session has ended, ${employeeName}. Enter your password to go on where you are. "Logout" deletes what is not saved.`
    while (localStore.get('employeeId') !== String(employeeId)) {
      const password = await dialogs.showPassword({ title: 'Sign in again', message, no: 'Logout', until: elsewhere })
      if (password === false) return false
      if (!password) continue
      try {
        const row = await loader.during(session.login({ ...account!, password }))
        if (Number(row.employeeId) !== employeeId) return false
        session.createSession(row)
      } catch (failure) {
        await dialogs.showAlert(failure as Error)
      }
    }
    return true
  }

  /** Tabs of a browser share its session: a form must not be saved in another person's name. */
  function followOtherTabs() {
    const stored = localStore.get('employeeId')
    const { employeeId } = session.getCurrentSession()
    if (stored === employeeId?.toString()) return signedInElsewhere()
    if (stored === undefined) return end(() => restart())
    openWork.giveUp()
    restart()
  }
})

export const waitingNotice = (count: number) =>
  count === 1
    ? '1 record waits on this phone. It is sent when you sign in here again.'
    : `${count} records wait on this phone. They are sent when you sign in here again.`
