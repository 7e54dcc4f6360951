/** What may run beside the server's own thread, by name. Input and result are plain data. */
import { workbookFile } from 'server/documents/workbook-file'
import { readWorkbook } from 'server/imports/read-workbook'
import { pdfPicture } from 'server/media/pdf-picture'

export const jobs = {
  workbook: workbookFile,
  pdfPicture,
  readWorkbook,
} satisfies Record<string, (input: any) => Promise<unknown>>

export type JobName = keyof typeof jobs
