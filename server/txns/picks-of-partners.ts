/**
 * A record tells the names of those that it picked. So who works in a partner's folder names only records that he finds there himself,
 * and what these have picked: else he could learn the names of all that firm's people, number by number.
 */
import { grouped } from 'core/utils/vyx-utility/grouped'
import { isMedia } from 'server/records/file-fields'
import { folderIfOpen } from 'server/records/folder'
import { folderPlan } from 'server/records/folder-plan'
import { visibleRows } from 'server/records/list'
import { picksIn } from 'server/records/records'
import type { Attributes, RecordRow } from 'server/records/tables'
import type { RecordRun } from './txn-run'

type IsHidden = (folderId: string, id: number | string) => boolean

/** Tells which of the posted picks the caller may not name. */
export async function hiddenPicks({ system, db, session, folder }: RecordRun, attributes: Attributes): Promise<IsHidden> {
  if (!session || !folder.args.shared) return () => false
  const inside = { ...system, db }
  const shown = new Set<string>()
  for (const [folderId, picks] of grouped([...picksIn(folder, { attributes } as RecordRow)], ([id]) => id)) {
    const picked = await folderIfOpen(inside, session, folderId, folder.ownerBusinessId)
    if (!picked) continue
    const ids = picks.map(([, id]) => id)
    for (const { row } of await visibleRows(inside, session, picked, ids)) {
      for (const pick of [[folderId, row.id], ...picksIn(picked, row)]) shown.add(pick.join('/'))
    }
  }
  // Who may name a file is asked apart, and groups say no more than their ids.
  const isNumbered = (folderId: string) => {
    const plan = folderPlan(system.doctypes, folder.args, folderId)
    return plan !== null && !isMedia(plan) && !plan.table.named
  }
  return (folderId, id) => !shown.has(`${folderId}/${id}`) && isNumbered(folderId)
}
