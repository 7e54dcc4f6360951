import type { TxnDef } from 'core/lib/vyx-doctypes'

/** Who gets a transaction among the partners. */
export interface Sharing {
  sharedGroups?: string[]
  sharedPermissions?: string
}

/** Who may change a record has to see it, and who sees one may print it. */
const pairs: [from: string, to: string[]][] = [
  ['view', ['print']],
  ['print', ['view']],
  ['create', ['view', 'print']],
  ['edit', ['view', 'print']],
  ['delete', ['view', 'print']],
]

/**
 * The folder's transactions with what was chosen for each. One that nobody gets takes over the groups of those that need it, also
 * where the folder does not name it yet, as those made from "Blank" do not name "Print".
 */
export function sharedTxns(
  stored: Record<string, TxnDef>,
  chosen: Record<string, Sharing>,
  shareable: string[] = [],
): Record<string, TxnDef> {
  const txns = { ...stored }
  for (const id of shareable) txns[id] ??= { id, sharedGroups: null, sharedPermissions: null }
  for (const [id, { sharedGroups, sharedPermissions }] of Object.entries(chosen)) {
    txns[id] = { ...(txns[id] ?? { id }), sharedGroups: sharedGroups ?? null, sharedPermissions: sharedPermissions?.trim() || null }
  }
  for (const [from, targets] of pairs) {
    for (const to of targets) {
      const [source, target] = [txns[from], txns[to]]
      if (!source || !target || target.sharedGroups?.length) continue
      txns[to] = {
        ...target,
        sharedGroups: source.sharedGroups?.length ? source.sharedGroups : target.sharedGroups,
        sharedPermissions: source.sharedPermissions ?? target.sharedPermissions,
      }
    }
  }
  return txns
}
