import { vyxUtility } from 'core/utils/vyx-utility'
import type { Session } from 'server/accounts/sessions'
import { businessOf } from 'server/accounts/sessions'
import { keepAttendanceSheets } from 'server/payroll'
import type { System } from 'server/system'
import type { ReportDefinition } from './definition'
import { openPart, type PartReader } from './part-reader'

/** Each part for its caller. One that he may not read refuses the whole, before anything is read. */
export async function openParts(system: System, session: Session, { parts }: ReportDefinition): Promise<PartReader[]> {
  const readers: PartReader[] = []
  for (const part of parts) readers.push(await openPart(system, session, part))
  return readers
}

/** Sheets are made by the payroll. Until then a register of the month would be empty. */
export async function refreshSources(system: System, session: Session, { parts }: ReportDefinition): Promise<void> {
  if (!parts.some(({ dataSource }) => dataSource === 'attendancesheets')) return
  const businessId = businessOf(session)
  const now = vyxUtility.translateDateToBusinessTimezone(new Date(), session.timezone)
  for (const back of [1, 0]) {
    const first = new Date(now.getFullYear(), now.getMonth() - back, 1)
    await system.db.transaction(async (db) => {
      // Two who ask at the same moment would both make the missing sheets.
      await db.rows('select pg_advisory_xact_lock(hashtext($1))', [`attendancesheets ${businessId}`])
      await system.inFirm(businessId, (firm) => keepAttendanceSheets(firm, { month: first.getMonth() + 1, year: first.getFullYear() }), {
        createdBy: session.userId,
        db,
      })
    })
  }
}
