import { isPlainObject } from 'core/utils/vyx-utility/members'
import { firstPicked, idOf, personName, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { EmployeesReport, LocatedRecord } from 'core/utils/vyx-utility/team-answers'
import { businessOf, type Session } from 'server/accounts/sessions'
import type { TrackWindow } from 'server/location'
import { type Folder, openFolder } from 'server/records/folder'
import { fieldId, isCustom } from 'server/records/folder-plan'
import { listRecords } from 'server/records/list'
import { rightOn } from 'server/records/rights'
import type { StoredRecord } from 'server/records/stored-record'
import { foldersOf } from 'server/settings/tree'
import type { System } from 'server/system'
import { checkWaiting } from './asker'

/** The part of a map that shows them. */
export type LocatedRecords = Pick<EmployeesReport, 'docs' | 'hasOlder'>

interface Place {
  /** Without them: all folders whose records have a position. */
  folderIds?: string[]
  asker: AbortSignal
}

const mostRecords = 500

/** The newest ones of that time and those people, as far as the caller may view them. */
export async function locatedRecords(
  system: System,
  session: Session,
  { from, to, employeeIds }: TrackWindow,
  { folderIds, asker }: Place,
): Promise<LocatedRecords> {
  const found: StoredRecord[] = []
  let hasOlder = false
  const txnDate = { min: new Date(from).toISOString(), max: new Date(to - 1).toISOString() }
  const filters = { txnDate, createdBy: employeeIds }
  for (const id of folderIds ?? (await ownFolders(system, session))) {
    checkWaiting(asker)
    const folder = await openFolder(system, session, id)
    if (!hasPosition(folder)) continue
    const { result, rowCount } = await listRecords(system, session, folder, { filters, page: { offset: 0, limit: mostRecords } })
    const mayView = rightOn(system.doctypes, folder.args, folder.id, 'view')
    found.push(...result.filter((record) => isPlainObject(valuesOf(record).location) && mayView(record)))
    hasOlder ||= rowCount > result.length
  }
  const newest = found.sort((one, other) => String(other.txnDate).localeCompare(String(one.txnDate))).slice(0, mostRecords)
  return { docs: newest.map(shownRecord), hasOlder: hasOlder || found.length > newest.length }
}

async function ownFolders(system: System, session: Session): Promise<string[]> {
  const businessId = businessOf(session)
  const folders = foldersOf(await system.settings.treeOf(system.db, businessId, session.settingsVersion), businessId)
  return Object.keys(folders).filter((id) => folders[id].enabled && folders[id].customField?.location?.type === 'location')
}

const hasPosition = ({ fields }: Folder) =>
  fields.some((field) => fieldId(field) === 'location' && field.type === 'location' && isCustom(field))

function shownRecord(record: StoredRecord): LocatedRecord {
  const { id, type, createdBy } = record
  const { location, photo } = valuesOf(record)
  return {
    ...{ id, type: type!, created_by: Number(idOf(createdBy)) },
    createdBy: { name: personName(firstPicked(createdBy)) },
    attributes: { customFields: { location, photo } as LocatedRecord['attributes']['customFields'] },
  }
}
