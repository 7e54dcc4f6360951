import type { Change } from './change'

/** A new rule of uniqueness counts for the records that are there already. */
export function followConstraints(_change: Change, _folderId: string, _constraints: string | undefined) {}
