/** What may run beside the server's own thread, by name. Input and result are plain data. */
import { workbookFile } from 'server/documents/workbook-file'
import { readWorkbook } from 'server/imports/read-workbook'
import { pdfPicture } from 'server/media/pdf-picture'
import type { MonthToPlan } from 'server/rosters/month-board'
import { planMonth } from 'server/rosters/plan-month'

export const jobs = {
  workbook: workbookFile,
  pdfPicture,
  readWorkbook,
  planMonth: async (month: MonthToPlan) => planMonth(month),
} satisfies Record<string, (input: any) => Promise<unknown>>

export type JobName = keyof typeof jobs
