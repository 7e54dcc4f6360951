import { type FolderRef, folderRef, inFolder } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import type { PendingTxnRow } from 'app/data/offline/waiting-records'
import type { RecordForm } from 'app/forms/record-form'
import type { Services } from 'app/services'

/** Opens a record that waits on this phone in its form. What is saved there takes its place. */
export async function correctWaiting(services: Services, row: PendingTxnRow) {
  const { dialogs, loader, navigator, vyxPendingtxnsService } = services
  const ref = folderRef(row.doctypeId, row.row!.targetBusinessId)
  try {
    const waiting = await vyxPendingtxnsService.records()
    await loader.during(freshRules(services, ref))
    await navigator.push(folderService(services, ref).screenOf('create')!, {
      ...inFolder(ref),
      label: row.label,
      txnId: 'create',
      row: await waiting.open(row),
      keepsDate: true,
      save: (form: RecordForm) => waiting.correct(row, form.changes()),
    })
  } catch (failure) {
    dialogs.showAlert(failure as Error)
  }
}

/** The rule by which a record was refused may be newer than what this phone knows. */
const freshRules = ({ vyxShell }: Services, { businessId }: FolderRef) =>
  businessId ? vyxShell.loadBusiness(businessId) : vyxShell.refreshSettings().catch(() => {})
