import { createHash } from 'node:crypto'

/** Tells whether a record that was computed would be computed in the same way again. */
export const fingerprint = (values: object) => createHash('sha256').update(JSON.stringify(values)).digest('base64url').slice(0, 22)
