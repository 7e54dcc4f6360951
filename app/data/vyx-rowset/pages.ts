/** Positions from `start` up to, not including, `end`; both are borders of pages. */
export interface PageRange {
  start: number
  end: number
}

/** The server answers no more rows at once. */
const mostRows = 5000

/** The whole pages around two positions. A last position that begins a page takes that page along. */
export function pagesAround(first: number, last: number, size: number): PageRange {
  const start = first - (first % size)
  const end = last + size - (last % size)
  const most = Math.max(size, mostRows - (mostRows % size))
  return { start, end: Math.min(end, start + most) }
}

export function pageStarts({ start, end }: PageRange, size: number): number[] {
  return Array.from({ length: Math.ceil((end - start) / size) }, (_page, index) => start + index * size)
}
