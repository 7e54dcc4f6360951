/** What conditions need to know about folders: their fields and their tables. */
import type { DoctypeArgs, FieldDef } from 'core/utils/vyx-utility/records'
import type { DoctypeLibrary } from 'expressions/run/doctype-library'
import { quote } from './sql-text'

/** The questions that conditions ask the doctype library. */
export type FolderLibrary = Pick<DoctypeLibrary, 'queryDoctype' | 'getDocTemplateId'>

/** Where the records of a folder are stored, and the tests that pick them out of their table. */
export interface Table {
  schema: string
  table: string
  businessId: string
  /** The folder id as a text literal. Contacts hold their kind in that column, so they have none. */
  type?: string
}

/** What folders are made of, asked once for each folder of a compilation. */
export interface Folders {
  field(doctypeId: string, id: string): FieldDef | undefined
  table(doctypeId: string): Table
  /** What the ids of the folder's records are. */
  idType(doctypeId: string): 'number' | 'string'
}

/** Kinds of folder whose records are named by their business. All other records are numbered. */
const namedKinds = ['groups', 'devices']

export function createFolders(library: FolderLibrary, args: DoctypeArgs): Folders {
  const ask = library.queryDoctype(args)
  const known = new Map<string, Map<string, FieldDef>>()
  const businessId = Number(args.businessId ?? args.env?.businessId)

  return {
    field(doctypeId, id) {
      if (!known.has(doctypeId)) known.set(doctypeId, getFields(doctypeId))
      return known.get(doctypeId)?.get(id)
    },
    table(doctypeId) {
      const config = ask(doctypeId, [{ serverConfig: '$serverConfig' }]) as { schema: string; table: string } | null | undefined
      if (!config) throw new Error(`unable to determine table name for doctypeID${doctypeId}`)
      const type = library.getDocTemplateId(args)(doctypeId) === 'addressbook' ? undefined : quote(doctypeId)
      return { schema: config.schema, table: config.table, businessId: Number.isFinite(businessId) ? String(businessId) : 'null', type }
    },
    idType: (doctypeId) => (namedKinds.includes(library.getDocTemplateId(args)(doctypeId)) ? 'string' : 'number'),
  }

  function getFields(doctypeId: string): Map<string, FieldDef> {
    const fields = ask(doctypeId, [{ fields: '$fields' }], [[{ selTxn: 'filter' }]]) as FieldDef[] | null | undefined
    if (!fields?.length) throw new Error(`Unable to execute field query for doctypeId:${doctypeId}`)
    return new Map(fields.map((field) => [field.id ?? '', field]))
  }
}
