import type { DoctypeArgs, VyxDoctypes } from 'core/lib/vyx-doctypes'

/** Asks a query of a folder: `askFolder<FieldDef[]>(doctypes, args, 'visits', 'fields', { selTxn: 'edit' })`. Null when it does not know it. */
export function askFolder<Answer>(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string, query: string, inputs = {}): Answer | null {
  return doctypes.queryDoctype(args)<Answer>(folderId, [{ [query]: 1 }], [inputs])
}
