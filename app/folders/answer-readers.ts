import type { Folder } from 'app/data/folder-service'
import type { Row } from 'app/data/vyx-rowset'

type ReadAnswer = (rows: Row[], folder: Folder) => Promise<void>

/** By step: what it answers, or has made besides, is there to be read. Capabilities enter theirs by name. */
export const answerReaders: Record<string, ReadAnswer | undefined> = {
  attendanceSummary: async (rows, folder) => (await import('app/rosters')).showAttendanceSummary(rows, folder),
  approve: async (rows, { ref, services }) => {
    if (ref.doctypeId !== 'quotations' || ref.shared) return
    services.dialogs.showNotice(`${rows.length > 1 ? 'Their contracts stand' : 'Its contract stands'} in "Contracts".`)
  },
}
