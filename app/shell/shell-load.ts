import { loadCode } from 'app/data/load-code'
import type { Services } from 'app/services'
import { createBackgroundTasks } from './background-tasks'
import { type DeepLink, readAddress, takeBrowserLink } from './deep-links'
import { useOpenWork } from './open-work'
import { hasPage } from './pages'
import { restart } from './restart'
import type { SessionRow } from './session'
import { waitingNotice } from './session-end'

/** Turns a session into a working app, and ends it. */
export interface ShellLoad {
  /** The first load of a page: with the stored session, and the link by which the browser came, also at a further try. */
  init(): Promise<void>
  /** Opens an address of the app that a phone was asked to open, during the start as its first page. */
  openLink(url: string): void
  /** Signs in with a session row of the server and opens the first page. Rejects with what went wrong, for the user. */
  loadVyxShell(row?: SessionRow): Promise<void>
  /** Takes the lists of whoever leaves from his phone, and the files that he has opened. The app has to start anew afterwards. */
  forgetLists(): Promise<void>
  /** Starts the app again after the user's business has changed. Nothing of the former one can be saved any more. */
  reloadVyxShell(): Promise<void>
  /**
   * Signs out, unless a page with unsaved work has to stay. Without the server the user stays signed in and is told why. What
   * waits on a phone is sent before; the rest stays for this person.
   */
  logout(): Promise<void>
}

const loginPage = 'partials/login.html'
const withoutBusinessPage = 'partials/independent-user.html'

const importRowsetCache = () => import('app/data/offline/rowset-cache')
const importLeftPages = () => import('./left-pages')
const importListFiles = () => import('app/data/offline/list-files')
const importTracking = () => import('./tracking')

export function createShellLoad(services: Services): ShellLoad {
  const { device, dialogs, events, loader, localStore, navigator, session, vyxPendingtxnsService, vyxShell } = services
  const openWork = useOpenWork(services)
  /** Waits until somebody has signed in. */
  let link: DeepLink | undefined
  let hasStarted = false
  const backgroundTasks = createBackgroundTasks(services)
  events.on('vyxDeepLinkReceived', () => link && openAbove(link))

  return {
    async init() {
      if (!device.info.isPhoneApp) keepLink(takeBrowserLink())
      await loadVyxShell()
      hasStarted = true
    },
    openLink(url) {
      keepLink(readAddress(url))
      if (hasStarted) events.broadcast('vyxDeepLinkReceived', {})
    },
    loadVyxShell,
    forgetLists,
    async reloadVyxShell() {
      await session.verifySession().then(session.createSession, () => {})
      await forgetLists()
      openWork.giveUp()
      restart()
    },
    async logout() {
      if (!(await navigator.mayEnd()) || !(await loader.during(openWork.settled(), 'Saving ...'))) return
      try {
        const left = await endSession()
        localStore.removeAll()
        openWork.giveUp()
        restart(left > 0 ? waitingNotice(left) : undefined)
      } catch (failure) {
        dialogs.showAlert(failure as Error)
      }
    },
  }

  /** Resolves with the number of records that the server has not taken. */
  async function endSession(): Promise<number> {
    const { countOwn, syncTxns } = vyxPendingtxnsService
    if ((await countOwn()) > 0) await loader.during(syncTxns(), 'Sending what waits on this phone ...').catch(() => {})
    const left = await countOwn()
    await loader.during(session.logout().then(forgetLists))
    return left
  }

  function keepLink(asked?: DeepLink) {
    if (asked && hasPage(asked.address)) link = asked
  }

  /** Above the page on which somebody is. What needs a session waits for it. */
  async function openAbove({ address, options, audience }: DeepLink) {
    if (audience === (session.isLoggedIn() ? 'signedOut' : 'signedIn')) return
    link = undefined
    await navigator.openPage(address, options)
  }

  async function loadVyxShell(row?: SessionRow) {
    session.createSession(row)
    if (!session.isLoggedIn()) return openLogin()
    await vyxShell.loadEnvironment()
    await openFirstPage()
    if (device.info.isPhoneApp) await (await loadCode(importLeftPages)).useLeftPages(services).open()
    backgroundTasks.start()
  }

  async function forgetLists() {
    if (device.info.isPhoneApp) await (await loadCode(importRowsetCache)).deleteRowsetCache(services).catch(() => {})
    await device.files.forget?.()
  }

  /** Pages for everybody open above the login page. */
  async function openLogin() {
    if (device.info.isPhoneApp) {
      loadCode(importTracking).then(({ clearUserTracking }) => clearUserTracking(services))
      await loadCode(importListFiles)
        .then(({ removeLists }) => removeLists(device.storage!))
        .catch(() => {})
    }
    await navigator.reset(loginPage, link?.audience === 'signedOut' ? link.options : {})
    if (link?.audience !== 'all') return
    const { address, options } = link
    link = undefined
    await navigator.push(address, options)
  }

  async function openFirstPage() {
    const asked = link?.audience === 'signedOut' ? undefined : link
    link = undefined
    if (!vyxShell.getEnv().businessId) await navigator.reset(withoutBusinessPage)
    else if (asked) await navigator.openPage(asked.address, { ...asked.options, fromDeepLink: true })
    else await navigator.restore()
  }
}
