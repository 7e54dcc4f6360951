/** Settings are tried before they are stored: one text that cannot be read would close its folder for everybody. */
import { expressionsOf } from 'core/brxl/components/per-library'
import {
  compiledFolder,
  type DoctypeArgs,
  type FieldDef,
  type FolderRow,
  reasonOf,
  type VyxDoctypes,
  writtenText,
} from 'core/lib/vyx-doctypes'
import { checkTemplate, type TemplateKind } from 'core/utils/vyx-template'
import { outsideCalls } from 'expressions/run/outside-calls'
import { Refusal } from 'server/refusal'
import { entryOf, folderKey } from './tree'

/** Composes the folder, compiles its texts and asks for its transactions, with a record and without one, for its owner and for partners. */
export function refuseBrokenFolder(doctypes: VyxDoctypes, args: DoctypeArgs, folderId: string) {
  const { label, constraints, txn } = entryOf<FolderRow>(args.bsettings ?? {}, folderKey(args.businessId!, folderId)) ?? {}
  try {
    for (const selTxn of ['create', 'edit', 'filter']) compiledFolder(doctypes, args)(folderId, selTxn)
    for (const shared of [false, true]) {
      for (const row of [null, { id: 1, attributes: { customFields: {} } }]) {
        doctypes.queryDoctype({ ...args, shared })(folderId, [{ permittedTxns: 1 }], [[{ row }]])
      }
    }
    const actions = Object.values(txn ?? {}).map((each) => writtenText(each?.actions))
    for (const text of [constraints, ...actions]) refuseUnreadable(doctypes, args, folderId, text)
  } catch (failure) {
    throw new Refusal(422, `The folder "${label ?? folderId}" could not be opened any more. ${reasonOf(failure)}`)
  }
}

/** Refuses a text that has no meaning in the folder. */
export function refuseUnreadable(doctypes: VyxDoctypes, args: DoctypeArgs, doctypeId: string, text: unknown) {
  if (typeof text !== 'string' || text.trim() === '') return
  const fields = doctypes.queryDoctype(args)<FieldDef[]>(doctypeId, [{ fields: 1 }], [[{ selTxn: 'brixel' }]]) ?? []
  expressionsOf(doctypes).transpile({ doctypeId, fields }, args)({ expr: text })
  for (const { name, args: values } of outsideCalls(text)) {
    // The check of a number is a text of its own.
    if (name === 'seq.nextval') refuseUnreadable(doctypes, args, doctypeId, values[1])
  }
}

export function refuseTemplate(name: string, kind: TemplateKind, text: unknown) {
  if (text === undefined || text === null) return
  if (typeof text !== 'string') throw new Refusal(400, `${name} must be a text.`)
  const fault = checkTemplate(kind, text)
  if (fault) throw new Refusal(422, `${name} cannot be shown. Line ${fault.line}: ${fault.message}`)
}
