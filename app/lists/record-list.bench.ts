import { Virtualizer } from '@tanstack/vue-virtual'
import { bench, describe } from 'vitest'

/** The layout of a long list without a browser: `jump` goes to an offset, measures the rows there and lays out again. */
function longList(count: number) {
  let scrolled: (offset: number, isScrolling: boolean) => void = () => {}
  const rows = Array.from({ length: count }, (_, index) => ({ _ident: String(count - index) }))
  const list = new Virtualizer<HTMLElement, HTMLElement, string | number>({
    count,
    overscan: 6,
    getScrollElement: () => ({ scrollTo: () => {}, ownerDocument: {} }) as unknown as HTMLElement,
    estimateSize: () => 72,
    getItemKey: (index) => rows[index]!._ident,
    scrollToFn: () => {},
    observeElementRect: (_list, notify) => notify({ width: 1280, height: 800 }),
    observeElementOffset: (_list, notify) => {
      scrolled = notify
    },
  })
  list._willUpdate()
  let height = 70
  return (row: number) => {
    scrolled(row * 72, false)
    height = height === 70 ? 74 : 70
    for (const { index } of list.getVirtualItems()) list.resizeItem(index, height)
    list.getVirtualItems()
  }
}

describe('a jump in a list of 80,000 records', () => {
  const jump = longList(80_000)
  bench('to its end', () => jump(79_980))
  bench('within its first page', () => jump(400))
})
