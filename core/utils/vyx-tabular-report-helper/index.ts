/** What tabular reports show beyond the rows that the server sends: cells, headings, statutory columns and registers. */
import { createCells, getTimePeriod } from './cells'
import { createRegisters, filterRecordset, globalSalRegHeader } from './registers'
import { getCustomExportData, getStockRegisterMetaData, getStockRegisterModeLabel } from './stock-register'

export { hasOwnLines, type LaidOutTable, layoutMarkup, layoutOf, ownLines } from './own-layout'
export type * from './records'
export type { InvoiceSummary, RegisterCell } from './registers'
export { type TableLine, type TableReply, tableLayout, tableLines, withAdditionalCols } from './table-lines'

/** The helper for a business whose clock shows `timezone`. Its functions can be handed over alone. */
export function createTabularReportHelper(timezone?: string) {
  const { getAdditionalCols, getFieldValue, getGroupFieldValue } = createCells(timezone)
  const { getTabularRecordsetRecord, getSummaryInvoice, getGlobalSalReg } = createRegisters(getFieldValue)
  return {
    getAdditionalCols,
    getTimePeriod,
    getFieldValue,
    getGroupFieldValue,
    /** Called with each reply of the server. Pay data stays out of logs, so it does nothing. */
    tagRows(_reply: unknown): void {},
    filterRecordset,
    getSummaryInvoice,
    getTabularRecordsetRecord,
    getStockRegisterMetaData,
    getStockRegisterModeLabel,
    getCustomExportData,
    globalSalRegHeader,
    getGlobalSalReg,
  }
}

export type TabularReportHelper = ReturnType<typeof createTabularReportHelper>

/** Without a time zone: dates go by the machine's clock. */
export const vyxTabularReportHelper = createTabularReportHelper()
