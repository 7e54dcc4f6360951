/** Documents that people take along: PDF, spreadsheet, csv text. */
export { csvOf } from './csv'
export { pdfOf } from './pdf'
export { type Cell, type CellValue, cellRecord, type Sheet } from './sheets'
export { workbookOf, workbookType } from './workbook'
