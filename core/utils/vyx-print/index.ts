/** Printed records. One function completes a record for its layout, one renders it; preview and PDF are made by both. */
export { type PrintChoices, printedRecord } from './printed-record'
export { type PrintFrame, renderPrint } from './render-print'
export type { PrintedRecord } from './values'
