import type { Folder } from 'app/data/folder-service'
import type { Row } from 'app/data/vyx-rowset'
import { createRowFilters } from 'app/lists/row-filters'
import { nameOf } from 'core/utils/vyx-template/display-text'

/** How a record is spoken of: "[760] Ganesh Rao". */
export const recordTitle = (folder: Folder, row: Row) => [`[${row.id}]`, recordName(folder, row)].filter(Boolean).join(' ')

/** One without a name goes by the first record that it picked. */
export const recordName = (folder: Folder, row: Row) =>
  nameOf({ ...row, id: undefined }) || String(createRowFilters(folder).vyxHeading!(row) ?? '')
