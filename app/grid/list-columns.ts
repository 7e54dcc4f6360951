/** The columns of which a narrow list shows one at a time. */

/** The key of a column, and what is known of it. */
export type ListColumn = Record<string, () => ListColumnDescriptor>

interface ListColumnDescriptor {
  /** Offered when true. */
  check: boolean
  sortable?: boolean
  name: string
  columnData(row: Record<string, unknown>): string
}

export type SortState = '' | 'asc' | 'desc' | 'none'
export type ColumnPlaces = Record<string, number>

const entries = (columns: ListColumn[]) =>
  columns.map((column) => Object.entries(column)[0]!).map(([key, describe]) => [key, describe()] as const)

export const vyxDataColumns = {
  /** Enters the offered columns with their places. */
  buildMap(columns: ListColumn[], map: ColumnPlaces) {
    for (const [place, [key, { check }]] of entries(columns).entries()) if (check) map[key] = place
  },
  getSortableColumns(columns: ListColumn[], sorts: Record<string, SortState>) {
    for (const [key, { check, sortable }] of entries(columns)) if (check) sorts[key] = sortable === false ? 'none' : ''
  },
  getSortedKeys: (map: ColumnPlaces) => Object.keys(map).sort((one, other) => map[one]! - map[other]!),
  getColumnName: (columns: ListColumn[], map: ColumnPlaces) => (key: unknown) =>
    typeof key === 'string' && Object.hasOwn(map, key) ? columns[map[key]!]![key]!().name : 'n/a',
  /** The one after the last is the first. */
  getNextColumn(current: string | undefined, map: ColumnPlaces): string | undefined {
    const keys = vyxDataColumns.getSortedKeys(map)
    return current ? keys[(keys.indexOf(current) + 1) % keys.length] : undefined
  },
}

/** Not sorted, up, down, and not sorted again. At most one column sorts the list. */
export function nextOrder(orderBy: { id: string; order: 'asc' | 'desc' }[], id: string) {
  const before = orderBy.find((each) => each.id === id)?.order
  orderBy.splice(0, orderBy.length, ...(before === 'desc' ? [] : [{ id, order: before ? ('desc' as const) : ('asc' as const) }]))
}
