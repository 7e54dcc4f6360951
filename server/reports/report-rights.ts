/** What a definition may read. It comes from anybody who is signed in, so nothing in it counts as allowed. */
import { undeclaredValues, type VyxDoctypes } from 'core/lib/vyx-doctypes'
import type { FieldRead } from 'expressions/compile/sql'
import type { Folder } from 'server/records/folder'
import { fieldId, folderPlan } from 'server/records/folder-plan'
import { computesUnseen, visibleFields } from 'server/records/hidden-fields'
import { ruleCondition } from 'server/records/rights'
import { shownFields } from 'server/records/shown-fields'
import { labelOf } from 'server/records/values'
import { Refusal } from 'server/refusal'

export interface ReportRights {
  /** Refuses a text that reads what the caller does not see. Whoever may sort by a salary knows it. */
  check(reads: FieldRead[]): void
  /** The same for a stored value that no field declares. */
  checkPath(path: string[]): void
}

/** `mayList`: the caller finds all records, also those that he may not view. Without it he may view each one that he finds. */
export function reportRights(doctypes: VyxDoctypes, folder: Folder, mayList: boolean): ReportRights {
  const { args, id: folderId } = folder
  const isVisible = visibleFields(doctypes, args)
  const shown = !mayList || ruleCondition(doctypes, args, folderId, 'view') === true ? 'all' : shownFields(doctypes, args, folder).inList
  const isInRow = (id: string) => ['id', 'name', 'txnDate', 'createdBy'].includes(id) || shown === 'all' || shown.has(id)

  return {
    check(reads) {
      for (const { doctypeId, field, reach } of reads) {
        if (!(reach === 'row' ? isInRow(fieldId(field)) : isVisible(doctypeId, fieldId(field)))) refuse(labelOf(field), doctypeId)
      }
      if (computesUnseen(doctypes, args, reads)) throw new Refusal(403, 'You may not compute with records that you do not see.')
    },
    checkPath(path) {
      const isKnown = undeclaredValues[folderId]?.includes(path.join('.'))
      if (!isKnown || !isInRow(path.at(-1)!)) refuse(path.at(-1) ?? '', folderId)
    },
  }

  function refuse(label: string, id: string): never {
    throw new Refusal(403, `You may not see "${label}" of ${folderPlan(doctypes, args, id)?.label ?? id}.`)
  }
}
