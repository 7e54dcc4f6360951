/** What a definition may read. It comes from anybody who is signed in, so nothing in it counts as allowed. */
import { undeclaredValues, type VyxDoctypes } from 'core/lib/vyx-doctypes'
import type { Folder } from 'server/records/folder'
import { folderPlan } from 'server/records/folder-plan'
import { fieldsRead, visibleFields } from 'server/records/hidden-fields'
import { ruleCondition } from 'server/records/rights'
import { shownFields } from 'server/records/shown-fields'
import { labelOf } from 'server/records/values'
import { Refusal } from 'server/refusal'

export interface ReportRights {
  /** Refuses a text that reads what the caller does not see. Whoever may sort by a salary knows it. */
  checkText(text: string): void
  /** The same for a field of a picked record. */
  checkPicked(folderId: string, id: string): void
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
    checkText(text) {
      for (const [id, field, isPicked] of fieldsRead(doctypes, args, folderId, text)) {
        if (!(isPicked ? isVisible(id, field.id ?? '') : isInRow(field.id ?? ''))) refuse(labelOf(field), id)
      }
    },
    checkPicked(id, field) {
      const label = folderPlan(doctypes, args, id)?.fields.find((each) => each.id === field)?.label
      if (!isVisible(id, field)) refuse(label || field, id)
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
