import { clone, isEqual } from 'core/utils/vyx-utility/objects'
import type { Row } from './vyx-rowset'

/** Nobody loses more answers in a row. */
const mostKept = 10

/**
 * What was sent for a stored record and never answered, the newest last. Any of it may be stored: the server is told under
 * `before.unanswered`, and takes it for no colleague's.
 */
export function withUnanswered(earlier: Row[] = [], sent: Row): Row[] {
  return [...earlier.filter((each) => !isEqual(each, sent)), clone(sent)].slice(-mostKept)
}
