import { hasPage } from 'app/shell/pages'
import type { TxnDef } from 'core/lib/vyx-doctypes'
import type { ReportRow } from './reports-service'

/** Sources that the server computes. They have no columns that could be chosen. */
export const isServerSource = (dataSource = '') => ['gps_attendance', 'avReport'].includes(dataSource)

const pages: Record<string, string> = {
  configure: 'partials/report-config-ui.html',
  create: 'partials/edit-report.html',
  edit: 'partials/edit-report.html',
  copy: 'partials/edit-report.html',
}

export const screenOf = (txnId: string): string => pages[txnId] ?? ''

/** What one can do with the open report, beside what it was opened for. */
export function reportMenu(permitted: TxnDef[], { config }: ReportRow, openedFor: string): (TxnDef & { name: string })[] {
  return permitted
    .filter(({ id }) => id !== openedFor && (id === 'delete' ? config.predefined !== true : hasPage(screenOf(id))))
    .filter(({ id }) => id !== 'configure' || !isServerSource(config.dataSource))
    .map((txn) => ({ ...txn, name: txn.label ?? txn.id }))
}
