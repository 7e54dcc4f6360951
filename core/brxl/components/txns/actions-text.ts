import type { TxnDef } from 'core/lib/vyx-doctypes'

/** The assignments of a transaction. Older ones hold their text in `data`. */
export const actionsText = (actions: TxnDef['actions']): string | null | undefined =>
  typeof actions === 'string' ? actions : actions?.data
