import type { VyxDoctypes } from 'core/lib/vyx-doctypes'
import { filterProblem, refuseBarePicks } from 'core/utils/vyx-reports-core'
import type { Folder } from 'server/records/folder'
import { readCondition } from 'server/records/rights'
import { Refusal } from 'server/refusal'
import type { ReportRights } from './report-rights'

/** The filter of a report over the folder's own table. An empty one finds every record. */
export function filterCondition(doctypes: VyxDoctypes, folder: Folder, rights: ReportRights, text: string): string[] {
  if (!text) return []
  try {
    const { condition, reads } = readCondition(doctypes, folder.args, folder.id, text)
    refuseBarePicks(folder.fields, text)
    rights.check(reads)
    return [`(${condition})`]
  } catch (failure) {
    if (failure instanceof Refusal) throw failure
    throw new Refusal(422, filterProblem(folder.fields, text, failure as Error))
  }
}
