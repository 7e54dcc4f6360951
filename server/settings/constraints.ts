import { patiently } from 'server/db/patience'
import { fillUniqueValues, uniqueFieldsIn } from 'server/instance/unique-values'
import { folderPlan } from 'server/records/folder-plan'
import type { Change } from './change'

/** A new rule of uniqueness counts for the records that are there already. */
export function followConstraints({ system, db, businessId, before, afterwards }: Change, folderId: string, constraints?: string) {
  afterwards(async () => {
    const folder = folderPlan(system.doctypes, before, folderId)
    if (folder) await patiently(() => fillUniqueValues(db, businessId, folder, uniqueFieldsIn(constraints)))
  })
}
