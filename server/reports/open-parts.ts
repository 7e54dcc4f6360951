import type { ReportPeriod } from 'core/utils/vyx-reports-core'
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
export async function refreshSources(system: System, session: Session, { parts, config }: ReportDefinition): Promise<void> {
  if (!parts.some(({ dataSource }) => dataSource === 'attendancesheets')) return
  const businessId = businessOf(session)
  for (const month of monthsToRefresh(session.timezone, config.period)) {
    await keepAttendanceSheets(system, { businessId, createdBy: session.userId, ...month })
  }
}

/** The chosen month, and else the last one and the present. Nobody has attended in those to come. */
function monthsToRefresh(timezone: string, period?: ReportPeriod): { month: number; year: number }[] {
  const now = vyxUtility.translateDateToBusinessTimezone(new Date(), timezone)
  const present = now.getFullYear() * 12 + now.getMonth()
  const months = period?.month ? [Number(period.year) * 12 + Number(period.month) - 1] : [present - 1, present]
  return months.filter((month) => month <= present).map((month) => ({ month: (month % 12) + 1, year: Math.floor(month / 12) }))
}
