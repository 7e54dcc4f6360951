/** Simple brixel texts in other forms: conditions as SQL, actions as a list of edits, a link's inputs as a new record. */
import { inOrder } from './in-order'
import { lexprExportFn } from './lexpr-export'

export const vyxExpressionUtils = { inOrder, lexprExportFn }
