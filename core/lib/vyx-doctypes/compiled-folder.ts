import { askFolder } from 'core/brxl/components/ask-folder'
import { expressionsOf } from 'core/brxl/components/per-library'
import { folderRowOf, keptPerSettings } from 'core/brxl/components/settings'
import { transpileFields, transpileTxns } from './field-expressions'
import type { CompiledFields, CompiledTxns, DoctypeArgs, FieldDef, VyxDoctypes } from './types'

export interface CompiledFolder {
  customField: CompiledFields
  txn: CompiledTxns
}

const kept = keptPerSettings<CompiledFolder>()

/** The compiled texts of a folder for `evaluateFields`. Compiled once per version of the settings; nobody else keeps any. */
export function compiledFolder(vyxDoctypes: VyxDoctypes, args: DoctypeArgs): (doctypeId: string, selTxn?: string) => CompiledFolder {
  return (doctypeId, selTxn) =>
    kept(args, `${doctypeId}/${selTxn}`, () => {
      const fields = askFolder<FieldDef[]>(vyxDoctypes, args, doctypeId, 'fields', { selTxn }) ?? []
      const expressions = expressionsOf(vyxDoctypes)
      return {
        customField: transpileFields(expressions, args, doctypeId, fields),
        txn: transpileTxns(expressions, args, doctypeId, fields, folderRowOf(args, doctypeId)?.txn),
      }
    })
}

/** For the rules of a folder's fields. They ask for groups of its firm, and nobody of a partner is in one of these. */
export const argsOfRules = (args: DoctypeArgs): DoctypeArgs => (args.shared ? { ...args, env: { ...args.env, groups: [] } } : args)
