import { type Component, ref, shallowReactive } from 'vue'
import type { Loader } from '../dialogs'
import { loadPage } from '../pages'
import type { ViewState } from './view-states'

export type PageOptions = Record<string, unknown>

/** A page that is open. It stays alive while others lie over it. */
export interface OpenPage {
  /** Such as "partials/settings.html". */
  readonly address: string
  readonly options: PageOptions
  /** The recorded step that the page stands for. */
  viewState?: ViewState
  /** Comes when the page is shown for the first time; its place on the screen may be there before. */
  component?: Component
  /** What the page shows, for the browser's tab and history. */
  title?: string
  /** The page's own back control, when it has one. */
  leave?: () => unknown
  /** Called when the page has come to rest on the screen. */
  arrived?: () => void
  /** Gives the focus back to the control that was used last. */
  takeFocus?: () => void
  /** Asked before a move closes the page. `false` ends the move. */
  mayLeave?: () => Promise<boolean>
  /** What takes the page's place as soon as nothing lies over it. */
  next?: OpenPage
}

/** The element that shows the pages. */
export type StackElement = Pick<HTMLIonNavElement, 'push' | 'setPages' | 'removeIndex'>

/** Ends a move that would close a page which has to stay. */
export class PageStays extends Error {}

/** The open pages, bottom first. The element follows this list; moves take place one after another. */
export function createPageStack(loader: Loader) {
  const pages = shallowReactive<OpenPage[]>([])
  const moving = ref(0)
  let element: StackElement
  let lastMove: Promise<unknown> = Promise.resolve()

  return {
    pages,
    moving,
    attach(shown: StackElement) {
      element = shown
    },
    inTurn,
    ask,
    askToLeave,
    place,
    cut,
    drop,
    fill,
  }

  /** Runs a move when those asked before it are through. */
  function inTurn<Result>(move: () => Promise<Result>): Promise<Result> {
    moving.value++
    const result = lastMove.then(move).finally(() => moving.value--)
    lastMove = result.catch(() => {})
    return result
  }

  /** The top one first. */
  async function ask(asked: OpenPage[]) {
    for (const page of [...asked].reverse()) if (page.mayLeave && !(await page.mayLeave())) throw new PageStays()
  }

  /** Asks the pages that a move would close. Those that have agreed together are not asked again. */
  async function askToLeave(leaving: OpenPage[]) {
    await ask(leaving)
    for (const page of leaving) page.mayLeave = undefined
  }

  /**
   * Puts a page on top in place of those from position `from` on, and returns these. `leaves` is one below them that will
   * have to go as well.
   */
  async function place(asked: OpenPage, from = pages.length, leaves?: OpenPage): Promise<OpenPage[]> {
    const page = shallowReactive(asked)
    await prepare(page)
    await askToLeave(pages.filter((open, position) => position >= from || open === leaves))
    const leaving = pages.splice(from, pages.length, page)
    if (from === 0) await element.setPages([viewOf(page)])
    else await element.push(view, { page }, { animated: page.options.animation !== 'none' })
    if (from > 0 && leaving.length > 0) await element.removeIndex(from, leaving.length)
    page.arrived?.()
    return leaving
  }

  /** Goes back until `keep` pages are left, and returns those that went. */
  async function cut(keep: number): Promise<OpenPage[]> {
    if (keep >= pages.length) return []
    const revealed = pages[keep - 1]!
    await prepare(revealed)
    await askToLeave(pages.slice(keep))
    const leaving = pages.splice(keep)
    await element.removeIndex(keep, leaving.length)
    revealed.arrived?.()
    revealed.takeFocus?.()
    return leaving
  }

  /** Takes out a page that lies under others. */
  async function drop(page: OpenPage) {
    const position = pages.indexOf(page)
    if (position < 0 || position === pages.length - 1) return
    pages.splice(position, 1)
    await element.removeIndex(position, 1)
  }

  /** Opens a whole way at once. Only the page on top is made now, the others when they come to light. */
  async function fill(asked: OpenPage[]) {
    const way = asked.map((page) => shallowReactive(page))
    await prepare(way.at(-1)!)
    pages.splice(0, pages.length, ...way)
    await element.setPages(way.map(viewOf))
    way.at(-1)!.arrived?.()
  }

  /** The code of a page that is opened for the first time may take a while. */
  async function prepare(page: OpenPage) {
    page.component ??= await loader.during(loadPage(page.address))
  }
}

/** The element knows its views by name; the outlet looks at the page that comes with it. */
const view = 'page'
const viewOf = (page: OpenPage) => ({ component: view, componentProps: { page } })
