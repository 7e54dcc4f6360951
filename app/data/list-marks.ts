import { clone } from 'core/utils/vyx-utility/objects'

/** What a list notes on its rows. */
export const listMarks = ['rowIndex', '_ident', 'rowCount', 'showLoader', 'isRowDirty', 'dirty']

/** A record as a form or a copy may change it. */
export function withoutListMarks<Row extends Record<string, unknown>>(row: Row): Row {
  const copy: Record<string, unknown> = clone(row)
  for (const mark of listMarks) delete copy[mark]
  return copy as Row
}
