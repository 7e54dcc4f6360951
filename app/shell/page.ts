import { useEvent } from 'app/data/use-event'
import { useServices } from 'app/services'
import { defineComponent, h, type InjectionKey, inject, onScopeDispose, type PropType, provide } from 'vue'
import type { OpenPage, PageOptions } from './navigator/page-stack'

interface PageWishes {
  /** Covers the page with the loader until it is ready. */
  loader?: boolean
  /** What makes it ready: its arrival on the screen, the first rows of its list or sheet, or a call of `ready`. */
  readyOn?: 'navigator' | 'vscroll' | 'custom'
  /** Makes the page a step of the way, with a breadcrumb, to which a reload returns. Its options must be plain data. */
  record?: boolean
  /** Asked before the page closes, whatever closes it. `false` keeps it open. Other pages may lie over it without a question. */
  mayLeave?: () => Promise<boolean>
}

interface Page<Options> {
  /** What the caller passed. */
  options: Options
  ready(): void
  /** Changes options, so that a recorded page opens again as it is now. They must be plain data. */
  keep(options: Partial<Options>): void
  /** False when the user has left the page, for instance while it waited for an answer. */
  isOpen(): boolean
  /** Closes this page and no other one: nothing happens when it has gone already. */
  close(): Promise<void>
  /** Opens another page in the place of this one, unless this one has gone already. */
  replaceWith(address: string, options?: PageOptions): Promise<void>
  /** Opens this page once more, after it has closed. */
  openAgain(options: Partial<Options>): Promise<void>
}

export const pageKey: InjectionKey<OpenPage> = Symbol('page')

/** Says once, while the page is made, what it wants. Components on a page call it without wishes. */
export function usePage<Options extends object = PageOptions>(wishes: PageWishes = {}): Page<Options> {
  const { loader, navigator } = useServices()
  const page = inject(pageKey)
  if (!page) throw new Error('This is no page of the navigator.')

  if (wishes.record) navigator.record(page)
  if (wishes.mayLeave) page.mayLeave = wishes.mayLeave
  const ready = wishes.loader ? coverUntilReady(loader) : () => {}
  if (wishes.loader) readySources[wishes.readyOn ?? 'navigator'](page, ready)
  return {
    options: page.options as Options,
    ready,
    keep: (options) => navigator.keep(page, options),
    isOpen: () => navigator.isOpen(page),
    close: () => navigator.close(page),
    replaceWith: (address, options) => navigator.replacePage(page, address, options),
    openAgain: (options) => navigator.push(page.address, { ...page.options, ...options }),
  }
}

function coverUntilReady(loader: { during(work: Promise<void>): Promise<void> }): () => void {
  let ready = () => {}
  loader.during(
    new Promise((resolve) => {
      ready = resolve
    }),
  )
  // A page that leaves before it is ready takes its share of the loader with it.
  onScopeDispose(ready)
  return ready
}

type ReadySource = (page: OpenPage, ready: () => void) => void

const readySources: Record<NonNullable<PageWishes['readyOn']>, ReadySource> = {
  navigator(page, ready) {
    page.arrived = ready
  },
  vscroll(_page, ready) {
    useEvent('vscroll-init', ready)
    useEvent('vscroll-refresh', ready)
    useEvent('gridDataReady', ready)
    useEvent('vyxRowsetFailed', ready)
  },
  custom() {},
}

/** Stands around every page and tells it which one it is. */
export const PageFrame = defineComponent({
  name: 'PageFrame',
  props: { page: { type: Object as PropType<OpenPage>, required: true } },
  setup({ page }) {
    provide(pageKey, page)
    return () => page.component && h(page.component)
  },
})
