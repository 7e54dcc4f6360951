import type { ListReportConfig } from 'core/utils/vyx-reports-core'
import { businessOf, type Session } from 'server/accounts/sessions'
import { startOfDay } from 'server/records/dates'
import { openFolder } from 'server/records/folder'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import type { Day, ReportSource } from './sources'

/** What a source answers for the business day of the definition's date, or of today. */
export async function readSource(system: System, session: Session, source: ReportSource, { date }: ListReportConfig): Promise<unknown> {
  const day = dayOf(date, session.timezone)
  if (source.readForBuyer && session.env.role.includes('buyer')) return readShared(system, session, source, day)
  return system.inFirm(businessOf(session), (firm) => source.read(firm, session, day), { createdBy: session.userId })
}

function dayOf(date: unknown, timezone: string): Day {
  const start = startOfDay(date || new Date(), timezone)
  if (!start) throw new Refusal(422, 'Please choose a day.')
  return { start, end: new Date(new Date(start).getTime() + 24 * 3600_000).toISOString() }
}

/** From each firm whose attendance the caller's business has taken, and which still shares it. */
async function readShared(system: System, session: Session, source: ReportSource, { start }: Day): Promise<unknown[]> {
  const own = businessOf(session)
  const { folders } = await system.settings.treeOf(system.db, own, session.settingsVersion)
  const owners = Object.entries(folders?.folder ?? {}).flatMap(([id, taken]) =>
    Number(id) !== own && Object.hasOwn(taken ?? {}, 'attendance') ? [Number(id)] : [],
  )
  const answers: unknown[] = []
  for (const owner of owners) {
    const partner = await openFolder(system, session, 'attendance', owner).then(
      ({ args }) => args.partnerEnv?.id,
      () => undefined,
    )
    if (partner === undefined) continue
    const read = system.inFirm(owner, (firm) => source.readForBuyer!(firm, partner, dayOf(start, firm.timezone)), {
      createdBy: session.userId,
    })
    answers.push(...((await read) as unknown[]))
  }
  return answers
}
