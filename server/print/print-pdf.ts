import { setImmediate } from 'node:timers/promises'
import { type PrintedRecord, type PrintFrame, renderPrint } from 'core/utils/vyx-print'
import { businessOf, type Session } from 'server/accounts/sessions'
import { pdfOf } from 'server/documents'
import type { StoredFile } from 'server/files'
import { mediaPicture } from 'server/media'
import { foreignFiles } from 'server/records/file-fields'
import type { Folder } from 'server/records/folder'
import { Refusal } from 'server/refusal'
import { entryOf, profileKey } from 'server/settings/tree'
import type { System } from 'server/system'
import { type PrintRequest, printedRecords } from './printed-records'

interface PdfRequest extends PrintRequest {
  perPage: 1 | 2
  /** As the file is called. */
  name: string
}

/** Makes one PDF of the records and keeps it. */
export async function printPdf(system: System, session: Session, request: PdfRequest): Promise<StoredFile> {
  const { folder, perPage, name } = request
  const records = await printedRecords(system, session, request)
  const texts = await renderAll(folder, records, frameOf(folder, session))
  const businessId = businessOf(session)
  const content = await pdfOf(texts, {
    asker: session,
    perPage,
    footer: true,
    fitsWidth: true,
    picture: pictureFor(system, session, folder),
  })
  return system.files.keep(content, { businessId, name, type: 'application/pdf' })
}

/** A partner's layout may name any picture, so it gets only those that his firm has. The paper may be on its way to him. */
function pictureFor(system: System, session: Session, { args, ownerBusinessId }: Folder) {
  return async (id: number) => {
    const isForeign = args.shared && (await foreignFiles(system.db, ownerBusinessId, [id])).length > 0
    return isForeign ? undefined : mediaPicture(system, session, id)
  }
}

function frameOf({ row, args, ownerBusinessId }: Folder, { env }: Session): PrintFrame {
  const profile = entryOf(args.bsettings ?? {}, profileKey(ownerBusinessId)) ?? {}
  return { layout: row?.printPreviewTemplate, profile, env: { ...env, webServerBaseUrl: '/media/' } }
}

/** In slices, so that others are served meanwhile. One record that cannot be printed refuses the whole. */
async function renderAll({ label }: Folder, records: PrintedRecord[], frame: PrintFrame): Promise<string[]> {
  const texts: string[] = []
  for (const [index, record] of records.entries()) {
    if (index % 20 === 19) await setImmediate()
    try {
      texts.push(renderPrint(record, frame))
    } catch (failure) {
      throw new Refusal(422, `${label} ${record.id}: ${(failure as Error).message}`)
    }
  }
  return texts
}
