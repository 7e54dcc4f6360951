import type { ReportPeriod } from 'core/utils/vyx-reports-core'
import { vyxUtility } from 'core/utils/vyx-utility'
import type { Session } from 'server/accounts/sessions'
import { recordIn } from 'server/body'
import type { System } from 'server/system'
import { computing } from './computing'
import { definitionIn } from './definition'
import { openParts, refreshSources } from './open-parts'

/** How far back somebody may have filed last. */
const monthsBack = 24

/** The last month for which a report has rows, where the chosen one has none. Of a report over a year the last year. */
export async function lastPeriod(system: System, session: Session, given: unknown, queryName: string): Promise<ReportPeriod | undefined> {
  const config = recordIn(given)
  const { config: asked, source } = definitionIn(config)
  if (!asked.period || source) return undefined
  for (const [at, period] of periodsBack(asked.period, session.timezone).entries()) {
    const definition = definitionIn({ ...config, period })
    const readers = await openParts(system, session, definition)
    // Sheets of earlier months were made when those were reported.
    if (at < 2) await refreshSources(system, session, definition)
    for (const reader of readers) {
      const found = await computing(reader, queryName, system.db, session.timezone, (db) => reader.keys(db, { offset: 0, limit: 1 }))
      if (found.length) return period
    }
  }
  return undefined
}

/** From the present one on, the latest first. */
function periodsBack({ month }: ReportPeriod, timezone: string): ReportPeriod[] {
  const now = vyxUtility.translateDateToBusinessTimezone(new Date(), timezone)
  const months = Array.from({ length: monthsBack }, (_, back) => new Date(now.getFullYear(), now.getMonth() - back, 1))
  const years = [...new Set(months.map((first) => String(first.getFullYear())))]
  if (!month) return years.map((year) => ({ year }))
  return months.map((first) => ({ month: String(first.getMonth() + 1).padStart(2, '0'), year: String(first.getFullYear()) }))
}
