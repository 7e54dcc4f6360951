import type { Services } from 'app/services'
import { computed } from 'vue'
import { hasPage } from '../pages'
import type { FolderEntry } from './folder-entries'
import { createPageStack, type OpenPage, type PageOptions, PageStays, type StackElement } from './page-stack'
import { createRecordedWay } from './recorded-way'
import { createStepPages } from './step-pages'
import { isSamePlace, type ViewState } from './view-states'

export type { FolderEntry } from './folder-entries'
export type { OpenPage, PageOptions } from './page-stack'

/**
 * Moves between pages, which are named by address, such as "partials/settings.html". What cannot be opened is
 * told to the user; no move rejects. A page that a move would close may refuse it: then everything stays as it is.
 */
export interface Navigator {
  /** The element that shows the pages; the app's frame hands it over once. */
  attach(stack: StackElement): void
  readonly isMoving: boolean

  push(address: string, options?: PageOptions): Promise<void>
  /** In place of the page on top. */
  replace(address: string, options?: PageOptions): Promise<void>
  /** As the only page. The recorded way stays stored for the next `restore`. */
  reset(address: string, options?: PageOptions): Promise<void>
  pop(): Promise<void>
  /** To a fresh instance of an earlier page, or with `{ keep: true }` to that page as it was left. */
  backTo(address: string, options?: PageOptions): Promise<void>
  /** Position of the topmost page of that address. */
  find(address: string): number | undefined

  /** Opens a container on the home screen, or the list of a folder. With `targetBusinessId` in the options: of that business. */
  openFolder(folderId?: string | number, options?: PageOptions): Promise<void>
  /** Opens a page that may become a step of the way. */
  openPage(address: string, options?: PageOptions): Promise<void>
  /** One step back, on the home screen to the container before. */
  back(): Promise<void>
  /** What the back control of the page on top does. */
  leave(): Promise<unknown>
  /** The home screen as it is after signing in. */
  home(): Promise<void>
  /** Opens the pages that the user had open, else the home screen. */
  restore(): Promise<void>
  goTo(breadcrumb: ViewState): Promise<void>
  /** Makes an open page a step of the way; pages ask for it through `usePage({ record: true })`. */
  record(page: OpenPage): void
  /** Asks all open pages, for whoever ends the app. False when one has to stay. When the app goes on after all, they ask again. */
  mayEnd(): Promise<boolean>
  isOpen(page: OpenPage): boolean
  /** Closes this page, also under others. Pages ask for this and the next through `usePage()`. */
  close(page: OpenPage): Promise<void>
  /** Opens a page in the place of this one; when others lie over it, as soon as they have gone. */
  replacePage(page: OpenPage, address: string, options?: PageOptions): Promise<void>
  /** Options with which the page opens again as it is now, after a reload and from its breadcrumb. */
  keep(page: OpenPage, options: PageOptions): void

  readonly breadcrumbs: ViewState[]
  /** The step on which the user stands; none on a page that is no step. */
  readonly current: ViewState | undefined
  readonly viewStates: ViewState[]
  /** Number of steps that lead back from here. */
  readonly depth: number
  /** Whether a page, by default the one on top, has a way back. */
  canGoBack(page?: OpenPage): boolean
  /** What the home screen shows. */
  readonly tiles: FolderEntry[]
  /** What the page on top shows. */
  readonly title: string | undefined
  /** Name of the container that the home screen shows; none where nothing lies before it. */
  readonly containerLabel: string | undefined
}

const homePage = 'partials/folders.html'
const loginPage = 'partials/login.html'
const withoutBusinessPage = 'partials/independent-user.html'

export function createNavigator({ dialogs, loader, localStore, session, vyxShell }: Services): Navigator {
  const { pages, moving, attach, inTurn, ask, askToLeave, place, cut, drop, fill } = createPageStack(loader)
  const way = createRecordedWay({ localStore, session, vyxShell })
  const { listPageOf, pageOf } = createStepPages({ dialogs, vyxShell }, way.entryOf)
  const rootEntries = computed(() => (session.isLoggedIn() && pages[0]?.address === homePage ? vyxShell.getRootEntries() : []))
  const tiles = computed(() => {
    const container = way.containers.at(-1)
    return container ? vyxShell.getEntriesIn(container.folderId!, container.pageOptions.targetBusinessId) : rootEntries.value
  })
  /** Steps that lead back from a page. The only entry of the home screen opens by itself, so nothing lies before it. */
  const depthOf = (position: number) => {
    const [only, ...others] = rootEntries.value
    const startsByItself = only !== undefined && others.length === 0 && way.steps[0]?.folderId === only.id
    return Math.max(0, way.containers.length + position - (startsByItself ? 1 : 0))
  }

  return {
    attach,
    get isMoving() {
      return moving.value > 0
    },
    push: (address, options) => open(address, options),
    replace: (address, options) => open(address, options, () => pages.length - 1),
    reset: (address, options) =>
      move(async () => {
        await show({ address, options: options ?? {} }, 0)
        way.show([])
      }),
    pop: () => move(pop),
    backTo: (address, options = {}) =>
      options.keep ? move(() => leavePages(earlier(address) + 1)) : open(address, options, () => earlier(address)),
    find(address) {
      const position = pages.findLastIndex((page) => page.address === address)
      return position < 0 ? undefined : position
    },

    openFolder,
    openPage,
    back: () => move(back),
    leave,
    home: () => move(home),
    restore: () => restore(),
    goTo,
    record,
    mayEnd: () =>
      inTurn(() => ask(pages)).then(
        () => true,
        () => false,
      ),
    isOpen: (page) => pages.includes(page),
    close: (page) => move(() => close(page)),
    replacePage,
    keep,

    get breadcrumbs() {
      return way.breadcrumbs
    },
    get current() {
      return pages.length > 1 ? pages.at(-1)!.viewState : way.containers.at(-1)
    },
    get viewStates() {
      return way.steps
    },
    get depth() {
      return depthOf(pages.length - 1)
    },
    canGoBack: (page = pages.at(-1)!) => depthOf(pages.indexOf(page)) > 0,
    get tiles() {
      return tiles.value
    },
    get title() {
      return pages.at(-1)?.title
    },
    get containerLabel() {
      return depthOf(0) > 0 ? way.containers.at(-1)?.pageOptions.label : undefined
    },
  }

  /** Every move ends here: in line with the others, and with its failure shown. */
  async function move(work: () => Promise<unknown>): Promise<void> {
    await inTurn(work).catch((error) => {
      if (!(error instanceof PageStays)) dialogs.showAlert(error)
    })
  }

  async function open(address: string, options: PageOptions = {}, from?: () => number, viewState?: ViewState) {
    if (!hasPage(address)) return dialogs.showNotice('This page is not available yet.')
    await move(() => show({ address, options, viewState }, from?.()))
  }

  /** A page that takes the place of a recorded one takes over its step. */
  async function show(page: OpenPage, from?: number) {
    if (from !== undefined && from > 0) page.viewState ??= pages[from]?.viewState
    forget(await place(page, from, earlierPage(page.viewState)), page.viewState)
  }

  async function leavePages(keep: number) {
    forget(await cut(keep))
    await showNext()
  }

  async function showNext() {
    const top = pages.at(-1)!
    const { next } = top
    top.next = undefined
    if (next) await show(next, pages.length - 1)
  }

  function forget(gone: OpenPage[], takenOver?: ViewState) {
    const steps = gone.map((page) => page.viewState).filter((state) => state && state !== takenOver)
    if (steps.length > 0) way.keep(way.steps.filter((state) => !steps.includes(state)))
  }

  /** From the page below the top downwards; a page that is not open counts as lying on the first one. */
  function earlier(address: string): number {
    const below = pages.slice(0, Math.max(1, pages.length - 1))
    const position = below.findLastIndex((page) => page.address === address)
    return position < 0 ? 1 : position
  }

  async function pop() {
    if (pages.length === 1) return home()
    await leavePages(pages.length - 1)
    await openOnlyEntry()
  }

  async function close(page: OpenPage) {
    if (page === pages.at(-1)) return pop()
    if (!pages.includes(page)) return
    await askToLeave([page])
    await drop(page)
    forget([page])
  }

  async function replacePage(page: OpenPage, address: string, options: PageOptions = {}) {
    if (!hasPage(address)) return dialogs.showNotice('This page is not available yet.')
    await move(async () => {
      page.next = { address, options }
      await showNext()
    })
  }

  async function back() {
    if (pages.length > 1) return way.isGone(pages.at(-1)!.viewState) ? home() : pop()
    way.keep(way.steps.slice(0, -1))
    await openOnlyEntry()
  }

  async function home() {
    await askToLeave(pages.slice(1))
    way.keep([])
    await showHomeScreen()
    await openOnlyEntry()
  }

  async function showHomeScreen() {
    const address = !session.isLoggedIn() ? loginPage : vyxShell.getEnv().businessId ? homePage : withoutBusinessPage
    if (pages[0]?.address === address) await leavePages(1)
    else await show({ address, options: {} }, 0)
  }

  /** A home screen with a single tile would only cost a tap. */
  async function openOnlyEntry() {
    const [only, ...others] = rootEntries.value
    if (!only || others.length > 0 || way.steps.length > 0) return
    if (only.targetBusinessId) await vyxShell.loadBusiness(only.targetBusinessId)
    await enter(only.id, only.targetBusinessId ? { targetBusinessId: only.targetBusinessId } : {})
  }

  async function openFolder(folderId?: string | number, options: PageOptions = {}) {
    if (folderId === undefined) return move(home)
    const owner = options.targetBusinessId as number | undefined
    if (owner && !(await isLoaded(owner))) return
    await move(() => enter(folderId, options))
  }

  async function leave() {
    const top = pages.at(-1)
    await (top?.leave ?? (() => move(back)))()
    // Who goes back while something is under way waits no longer.
    if (top && !pages.includes(top)) loader.hide()
  }

  /** The user stays where he is when the settings of the other business cannot be had. */
  function isLoaded(businessId: number): Promise<boolean> {
    return loader.during(vyxShell.loadBusiness(businessId)).then(
      () => true,
      (error) => {
        dialogs.showAlert(error)
        return false
      },
    )
  }

  async function enter(folderId: string | number, options: PageOptions) {
    const entry = vyxShell.getFolderById(folderId, options.targetBusinessId as number | undefined)
    if (!entry?.enabled) {
      dialogs.showNotice('This folder is no longer available.')
      return home()
    }
    if (entry.type !== 'folderContainer') return openList(entry, folderId, options)
    await showHomeScreen()
    addStep({ folderId, pageOptions: { ...options, doctypeId: entry.id, label: entry.label } })
  }

  async function openList(entry: FolderEntry, folderId: string | number, options: PageOptions) {
    const page = listPageOf(entry, folderId, options)
    if (page) await show(page)
  }

  async function openPage(address: string, { fromDeepLink, ...options }: PageOptions = {}) {
    const viewState: ViewState = { path: address.slice(address.lastIndexOf('/') + 1), pageOptions: { ...options } }
    if (!fromDeepLink) return open(address, options, undefined, viewState)
    const steps = way.stored()
    await restore([...(steps.at(-1)?.path === viewState.path ? steps.slice(0, -1) : steps), viewState])
  }

  function record(page: OpenPage) {
    const { viewState } = page
    if (!viewState || way.steps.includes(viewState)) return
    Object.assign(viewState.pageOptions, page.options)
    addStep(viewState)
  }

  function keep(page: OpenPage, options: PageOptions) {
    Object.assign(page.options, options)
    if (!page.viewState) return
    page.viewState.kept = { ...page.viewState.kept, ...options }
    way.keep([...way.steps])
  }

  /** A place stands in the way once: its earlier page goes. */
  function addStep(viewState: ViewState) {
    const page = earlierPage(viewState)
    way.keep([...way.steps.filter((state) => !isSamePlace(state, viewState)), viewState])
    if (page) inTurn(() => drop(page))
  }

  function earlierPage(viewState?: ViewState): OpenPage | undefined {
    const step = viewState && way.steps.findLast((state) => isSamePlace(state, viewState))
    return step && pages.find((page) => page.viewState === step)
  }

  async function goTo(breadcrumb: ViewState) {
    const page = pages.find(({ viewState }) => viewState === breadcrumb)
    if (page) return move(() => show({ address: page.address, options: page.options, viewState: breadcrumb }, pages.indexOf(page)))
    await move(async () => {
      await showHomeScreen()
      way.keep(way.steps.slice(0, way.steps.indexOf(breadcrumb) + 1))
    })
  }

  async function restore(steps = way.stored()) {
    const reachable = await loader.during(withoutLostBusinesses(steps))
    await move(async () => {
      await askToLeave(pages)
      way.store(steps)
      if (reachable.length === 0 || reachable.some(way.isGone)) return home()
      const opened = reachable.map((step) => ({ step, page: pageOf(step) }))
      way.show(opened.filter(({ step, page }) => page || way.isContainer(step)).map(({ step }) => step))
      await fill([{ address: homePage, options: {} }, ...opened.flatMap(({ page }) => page ?? [])])
    })
  }

  /** Settings of other businesses are asked for together. Steps into one that does not answer are left out. */
  async function withoutLostBusinesses(steps: ViewState[]): Promise<ViewState[]> {
    const owners = [...new Set(steps.map(ownerOf).filter((owner) => owner !== undefined))]
    const loads = await Promise.allSettled(owners.map((owner) => vyxShell.loadBusiness(owner)))
    const lost = owners.filter((_owner, position) => loads[position]!.status === 'rejected')
    const failure = loads.find((load) => load.status === 'rejected')
    if (failure) dialogs.showAlert(failure.reason)
    return steps.filter((step) => !lost.includes(ownerOf(step)!))
  }
}

const ownerOf = ({ pageOptions }: ViewState) => pageOptions.targetBusinessId
