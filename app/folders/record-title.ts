import type { Folder } from 'app/data/folder-service'
import type { Row } from 'app/data/vyx-rowset'
import { createRowFilters } from 'app/lists/row-filters'
import { nameOf } from 'core/utils/vyx-template/display-text'

/** How a record is spoken of: "[760] Ganesh Rao". One without a name goes by the first record that it picked. */
export function recordTitle(folder: Folder, row: Row): string {
  const name = nameOf({ ...row, id: undefined }) || createRowFilters(folder).vyxHeading!(row)
  return [`[${row.id}]`, name].filter(Boolean).join(' ')
}
