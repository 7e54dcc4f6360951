/** What tabular reports are made of. */

export interface TabularColumn {
  label: string
  type: string
  /** The keys that lead from a row to the value; the last one is the column's id. */
  path: (string | number)[]
  /** Columns stand in ascending order. */
  order?: number
  /** printf form, applied last. */
  format?: string | null
  includeInTotal?: boolean
  includeInSubTotal?: boolean
  [key: string]: unknown
}

/** The values of a saved filter, as far as reports read them. */
export interface ReportFilterValues {
  reportId?: string
  /** Id of the recordset field whose items become the lines of a register. */
  recordset?: string
  /** `month` is "01" to "12", or its option. Under the recordset's id stands the filter of its items. */
  attributes?: { customFields?: { month?: string | { id: string }; year?: string | number | { id: string }; [key: string]: unknown } }
  displayProperties?: { hideRows?: boolean; [key: string]: unknown }
  [key: string]: unknown
}

export interface ReportEnv {
  timezone?: string
  businessRow?: Record<string, unknown>
  [key: string]: unknown
}

/** A folder record, or a "group" or "subGroup" row with totals. */
export type ReportRow = Record<string, any>

/** False for each column in which a value failed its test. */
export type Validity = Record<string, boolean>
