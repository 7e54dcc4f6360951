import type { DoctypeArgs } from 'core/utils/vyx-utility/records'

/** What the language asks of the doctype library: where the fields and settings of a business stand. */
export interface DoctypeLibrary {
  /** Entries of one setting type of a business, by id. */
  getBsettings(args: DoctypeArgs): (application: string, type: string, businessId?: number) => Record<string, unknown>
  getDocTemplateId(args: DoctypeArgs): (doctypeId: string) => string
  /** `library.queryDoctype(args)('orders', [{ fields: '$fields' }], [[{ selTxn: 'filter' }]])` gives the folder's fields for conditions. */
  queryDoctype(args: DoctypeArgs): (doctypeId: string, query: [Record<string, unknown>], data?: [Record<string, unknown>][]) => unknown
}

/** The same library bound to one business. */
export type BoundDoctypeLibrary = { [Member in keyof DoctypeLibrary]: ReturnType<DoctypeLibrary[Member]> }
