import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import { createListView } from 'app/folders/list-view'
import { startApp } from 'app/testing/start-app'
import { bench, describe, vi } from 'vitest'
import { createFolderGrid } from './folder-grid'

/** The time from an edit to the row that is to be drawn anew. */
async function openSheet(count: number) {
  const result = Array.from({ length: count }, (_, at) => ({
    id: at + 1,
    attributes: { customFields: { penalty: at, otherDeductions: 0 } },
  }))
  const list = ({ controlParams: { offset, limit } }: { controlParams: { offset: number; limit: number } }) => ({
    result: result.slice(offset, offset + limit),
    rowCount: count,
  })
  const { services } = await startApp({ answers: { '/txn/list': list } })
  const folder = folderService(services, folderRef('deductions'))
  const view = createListView(
    folder,
    { filterParams: { template: 'vgrid' } },
    () => {},
    () => true,
  )
  const sheet = createFolderGrid({ folder, view, customization: {} })
  await vi.waitFor(() => services.vyxRowset.isWhole(view.name) || Promise.reject(new Error('not yet')))
  let redrawn = 0
  sheet.screen = {
    redraw: (rows) => void (redrawn += rows.length),
    shownRows: () => sheet.rows,
    showRows() {},
    focus() {},
    hasFocus: () => false,
    acceptEdit() {},
    openFilter() {},
  }
  const { field } = sheet.columns.find(({ id }) => id === 'penalty')!
  let value = 0
  return () => {
    sheet.updateRow(sheet.rows[++value % 40]!, field!, value)
    if (redrawn === 0) throw new Error('Nothing was redrawn.')
  }
}

const [few, many] = [await openSheet(50), await openSheet(5000)]

describe('one changed cell', () => {
  bench('among 5,000 rows', many)
  bench('among 50', few)
})
