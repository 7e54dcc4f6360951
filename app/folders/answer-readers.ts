import type { Folder } from 'app/data/folder-service'
import type { Row } from 'app/data/vyx-rowset'
import type { ServerFunction } from 'core/brxl/components/txns/server-functions'

type ReadAnswer = (rows: Row[], folder: Folder) => unknown

/** By what the server does in a step: its answer, or what it has made besides, is there to be read. Capabilities enter theirs. */
const answerReaders: Partial<Record<ServerFunction, ReadAnswer>> = {
  vyx_get_contract_attendance_summary: async (rows, folder) => (await import('app/rosters')).showAttendanceSummary(rows, folder),
  vyx_quotations_approve: (rows, { ref, services }) => {
    // A partner does not see the contracts of the firm.
    if (!ref.shared) services.dialogs.showNotice(`${rows.length > 1 ? 'Their contracts stand' : 'Its contract stands'} in "Contracts".`)
  },
}

export async function readAnswer(folder: Folder, txnId: string, rows: Row[]) {
  await answerReaders[folder.getTxnConfig(txnId)?.txnServerHandler as ServerFunction]?.(rows, folder)
}
