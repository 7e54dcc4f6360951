/**
 * A record opens its files, and a firm's own texts write into records: actions, defaults, computed fields. So whatever a record
 * names is looked at once more before it is stored, wherever it came from.
 */
import { openableFile } from 'server/records/file-access'
import { type ForeignFile, fileFields, filesOf, foreignFiles } from 'server/records/file-fields'
import type { RecordRow } from 'server/records/tables'
import { Refusal } from 'server/refusal'
import type { RecordRun } from './txn-run'

/** Refuses files that the folder's firm does not have, unless the caller may give them to it. */
export async function refuseFilesOfOthers(txn: RecordRun, before: RecordRow[], rows: RecordRow[]) {
  const { system, db, folder } = txn
  const fields = fileFields(system.doctypes, folder.args, folder)
  const filesIn = (some: RecordRow[]) => some.flatMap((row) => filesOf(folder, fields, row))
  const foreign = await foreignFiles(db, folder.ownerBusinessId, filesIn(rows))
  if (!foreign.length) return
  // A record keeps the numbers of files that are gone. Its own number can never become that of a file.
  const known = new Set([...filesIn(before), ...rows.map(({ id }) => id)])
  for (const file of foreign) {
    const isOpen = file.uploadedBy === null ? known.has(file.id) : await mayGive(txn, file)
    if (!isOpen) throw new Refusal(422, 'This file does not exist.')
  }
}

/**
 * In his own firm somebody names what partners let him open. In a partner's folder he leaves only what he has just uploaded for
 * it: that firm's texts may name any of his files, and he would not see it.
 */
async function mayGive({ system, db, session, folder }: RecordRun, { id, uploadedBy, isUsed }: ForeignFile): Promise<boolean> {
  if (!session) return false
  if (session.businessId !== folder.ownerBusinessId) return uploadedBy === session.userId && !isUsed
  return (await openableFile({ ...system, db }, session, id)) !== undefined
}
