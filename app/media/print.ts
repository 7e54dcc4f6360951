/** What the pages around printing share: which records are printed, and where their PDF lies. */
import { folderRef } from 'app/data/folder-ref'
import { type Folder, folderService } from 'app/data/folder-service'
import type { Services } from 'app/services'
import type { PrintChoices, PrintedRecord } from 'core/utils/vyx-print'

export interface PrintPageOptions {
  doctypeId: string
  txnId: string
  targetBusinessId?: number
  /** A record, several as a list of ids in `id`, or the records themselves. */
  row: { id?: unknown } | { id?: unknown }[]
  /** What was chosen on an options page. */
  previewRowQueryUserInput?: PrintInput
  /** `row` is complete for its layout already. */
  fullRow?: boolean
}

type PrintInput = PrintChoices & { printTemplate?: unknown }

export const printFolder = (services: Services, { doctypeId, targetBusinessId }: PrintPageOptions) =>
  folderService(services, folderRef(doctypeId, targetBusinessId))

export const printedIds = ({ row }: PrintPageOptions): (string | number)[] =>
  (Array.isArray(row) ? row.map(({ id }) => id) : [row.id].flat()) as (string | number)[]

/** The records in the order asked, complete for their layout. */
export async function fetchPrinted(folder: Folder, ids: (string | number)[], input: PrintInput = {}): Promise<PrintedRecord[]> {
  const records = await folder.applyTransaction({ txnId: 'print', id: ids, userInput: { id: ids, ...input } })
  return records as unknown as PrintedRecord[]
}

interface MadePdf {
  url: string
  timestamp: string
}

interface PdfOptions {
  perPage: 1 | 2
  previewRowQueryUserInput?: PrintInput
  /** For a link that lasts for days. */
  isEmail?: boolean
}

/** Lets the server make one PDF of the records. */
export async function makePdf(folder: Folder, ids: (string | number)[], options: PdfOptions) {
  const { doctypeId, businessId } = folder.ref
  const id = businessId ? `${doctypeId}__${businessId}` : doctypeId
  const { url, timestamp } = await folder.getDownloadUrl<MadePdf>({ doctypeId: id, id: ids, options })
  return { url, name: `${doctypeId}_${ids.length === 1 ? ids[0] : ids.length}_${timestamp}.pdf` }
}

/** "Unable to ...", and why on a line of its own. */
export const failureText = (what: string, failure: unknown) => ({ message: `${what}\n${(failure as Error).message}` })
