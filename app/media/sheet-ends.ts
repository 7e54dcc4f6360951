/** Where a printed document goes on to its next sheet, by the rules of the printer: lines, pictures and what belongs together stay whole. */

interface Box {
  top: number
  bottom: number
}

/** The places from the top of `host`, which holds a document, all in the pixels of the screen. `height` is what a sheet holds. */
export function sheetEnds(host: Element, height: number): number[] {
  const { top, bottom } = host.getBoundingClientRect()
  const ends: number[] = []
  let [start, room] = [top, height]
  while (start + room < bottom - 1) {
    const end = wholeAbove(host.shadowRoot!, start + room, start) ?? { place: start + room, headings: 0 }
    ends.push(end.place - top)
    start = end.place
    // The next sheet repeats them.
    room = height - end.headings
  }
  return ends
}

interface End {
  place: number
  headings: number
}

/** The last place above `limit` at which nothing is cut. Nothing where no box lies across it. */
function wholeAbove(parent: Element | ShadowRoot, limit: number, start: number): End | undefined {
  for (const node of parent.childNodes) {
    const box = boxOf(node, limit)
    if (!box || box.top >= limit - 0.5 || box.bottom <= limit + 0.5) continue
    const isWhole = !(node instanceof Element) || staysWhole(node)
    // What is taller than a sheet is cut all the same.
    if (isWhole && box.top > start + 1) return { place: box.top, headings: 0 }
    if (!(node instanceof Element)) continue
    const end = wholeAbove(node, limit, start)
    if (end) return { ...end, headings: end.headings + headingsOf(node) }
  }
  return undefined
}

function boxOf(node: Node, limit: number): Box | undefined {
  if (node instanceof Element) return node.getBoundingClientRect()
  if (!(node instanceof Text)) return undefined
  const range = document.createRange()
  range.selectNodeContents(node)
  return [...range.getClientRects()].find((line) => line.top < limit && line.bottom > limit)
}

const staysWhole = (element: Element) => element instanceof HTMLImageElement || getComputedStyle(element).breakInside === 'avoid'

const headingsOf = (element: Element) => (element instanceof HTMLTableElement ? (element.tHead?.getBoundingClientRect().height ?? 0) : 0)
