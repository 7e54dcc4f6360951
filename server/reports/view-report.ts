import type { ReportRow } from 'core/utils/vyx-reports-core'
import type { Session } from 'server/accounts/sessions'
import type { System } from 'server/system'
import { computing } from './computing'
import { definitionIn } from './definition'
import { openParts, refreshSources } from './open-parts'
import type { PartReader } from './part-reader'
import { readSource } from './read-source'

export interface Page {
  offset: number
  limit: number
}

/** One page of a report; of a combined one the page of each part. Its first row carries the totals of the whole report. */
export async function viewReport(system: System, session: Session, config: unknown, page: Page, queryName: string): Promise<unknown> {
  const definition = definitionIn(config)
  if (definition.source) return readSource(system, session, definition.source, definition.config)
  const readers = await openParts(system, session, definition)
  if (page.offset === 0) await refreshSources(system, session, definition)
  const pages: ReportRow[][] = []
  for (const reader of readers) pages.push(await readPage(system, session, reader, page, queryName))
  return definition.isCombined ? pages : pages[0]
}

function readPage({ db }: System, { timezone }: Session, reader: PartReader, page: Page, queryName: string): Promise<ReportRow[]> {
  return computing(reader, queryName, db, timezone, async (transaction) => {
    const keys = await reader.keys(transaction, page)
    const rows = await reader.rows(transaction, keys)
    if (!rows.length) return rows
    const isWhole = page.offset === 0 && keys.length < page.limit && !reader.hasTotals
    const { rowCount, ...totals } = isWhole ? { rowCount: keys.length } : await reader.summary(transaction)
    return rows.map((row, at) => ({ ...row, ...(at === 0 && totals), rowCount }))
  })
}
