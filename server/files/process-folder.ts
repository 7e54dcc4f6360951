import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

let folder: string | undefined

/** A folder that goes with this process. */
export function folderOfProcess(): string {
  if (folder) return folder
  const made = mkdtempSync(join(tmpdir(), 'brixholm-files-'))
  process.once('exit', () => rmSync(made, { recursive: true, force: true }))
  folder = made
  return made
}
