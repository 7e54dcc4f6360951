/** A partner is known by the number of his business: he may take another handle, and a stranger his old one. */
import type { RecordRow } from 'server/records/tables'
import { Refusal } from 'server/refusal'
import type { RecordRun } from './txn-run'

const handleOf = (row?: RecordRow) =>
  String(row?.attributes.customFields?.bxhandle ?? '')
    .trim()
    .toLowerCase()

/** Puts the number beside each handle that is entered. */
export async function findPartners({ folder, db }: RecordRun, before: RecordRow[], rows: RecordRow[]): Promise<RecordRow[]> {
  if (folder.id !== 'partners') return rows
  const known = new Map(before.map((row) => [row.id, row]))
  const isEntered = (row: RecordRow) => handleOf(row) !== handleOf(known.get(row.id))
  const entered = rows.filter(isEntered).map(handleOf).filter(Boolean)
  const owners = entered.length
    ? await db.rows<{ id: number; handle: string }>(
        'select id, lower(handle) as handle from directory.businesses where lower(handle) = any($1::text[])',
        [entered],
      )
    : []
  const numbers = new Map(owners.map(({ handle, id }) => [handle, id]))
  if (entered.some((handle) => !numbers.has(handle))) throw new Refusal(422, 'There is no business with this handle.')
  return rows.map((row) =>
    isEntered(row) ? { ...row, attributes: { ...row.attributes, partnerBusinessId: numbers.get(handleOf(row)) } } : row,
  )
}
