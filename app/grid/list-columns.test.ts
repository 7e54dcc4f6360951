import { expect, test } from 'vitest'
import { type ColumnPlaces, type ListColumn, nextOrder, type SortState, vyxDataColumns } from './list-columns'

const column = (key: string, check = true, sortable?: boolean): ListColumn => ({
  [key]: () => ({ check, sortable, name: key.toUpperCase(), columnData: () => '' }),
})
const columns = [column('a'), column('hidden', false), column('b', true, false), column('c')]

test('only offered columns take part, the last leads to the first', () => {
  const map: ColumnPlaces = {}
  const sorts: Record<string, SortState> = {}
  vyxDataColumns.buildMap(columns, map)
  vyxDataColumns.getSortableColumns(columns, sorts)
  expect(['a', 'b', 'c', 'hidden', undefined].map((key) => vyxDataColumns.getNextColumn(key, map))).toEqual(['b', 'c', 'a', 'a', undefined])
  expect(['c', 'hidden', 5].map(vyxDataColumns.getColumnName(columns, map))).toEqual(['C', 'n/a', 'n/a'])
  expect(sorts).toEqual({ a: '', b: 'none', c: '' })
})

test('a column sorts up, down and not at all, and takes over from another one', () => {
  const orderBy = [{ id: 'b', order: 'desc' as 'asc' | 'desc' }]
  const seen = [1, 2, 3].map(() => {
    nextOrder(orderBy, 'a')
    return orderBy.map(({ id, order }) => `${id} ${order}`).join()
  })
  expect(seen).toEqual(['a asc', 'a desc', ''])
})
