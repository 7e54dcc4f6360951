/** A list report while somebody makes it: its columns, order and texts, and the fields that it can show. */
import type { BusinessDoctypes } from 'app/data/business-doctypes'
import type { AliasTable } from 'core/brxl/components/reports/report-aliases'
import type { FieldDef, FolderRow } from 'core/lib/vyx-doctypes'
import {
  type AggregateOperation,
  filterProblem,
  type ListReportConfig,
  type ReportColumn,
  type ReportOrder,
  refuseBarePicks,
} from 'core/utils/vyx-reports-core'
import { usualDisplay, usualExport } from 'core/utils/vyx-reports-core/usual-look'

/** A field that can become a column. Its `id` is the path from the data source. */
export interface FieldEntry {
  id: string
  label: string
  type?: string
  format?: string | null
}

export interface FieldGroup {
  label: string
  fields: FieldEntry[]
}

/** What can be added up, by the type of a column. The first one is the usual. */
export const types: Partial<Record<string, AggregateOperation[]>> = {
  number: ['sum', 'count', 'avg', 'min', 'max'],
  string: ['count'],
  boolean: ['count'],
  date: ['max', 'min'],
}

export const newDefinition = (dataSource?: string): ListReportConfig => ({
  title: undefined,
  projections: { cols: [] },
  dataSource,
  displayProperties: { ...usualDisplay },
  exportOptions: { ...usualExport },
})

/** The folders that one can report on, in their usual order. */
export function reportFolders(doctypes: BusinessDoctypes): FolderRow[] {
  const folders = doctypes.ask<FolderRow[]>('folders', 'availableFolders') ?? []
  return folders
    .filter(({ id = '' }) => !id.includes('__') && !/notifications|pending|print/i.test(id))
    .sort((one, other) =>
      one.displayOrder != null && other.displayOrder != null
        ? one.displayOrder - other.displayOrder
        : (one.label ?? '').toLowerCase().localeCompare((other.label ?? '').toLowerCase()),
    )
}

/** The fields of the folder, of those that it picks from, and of those behind them, as far as a column can show them. */
export function reportFields(doctypes: BusinessDoctypes, folderId: string): FieldGroup[] {
  const aliases = doctypes.reportAliases(folderId)
  const labelOf = (id: string) => doctypes.getBsettings<FolderRow>('folders', 'folder')[id]?.label ?? id
  const group = (id: string, prefix = ''): FieldGroup => ({
    label: prefix ? `${labelOf(id)} ( ${prefix} )` : labelOf(id),
    fields: (doctypes.ask<FieldDef[]>(id, 'fields', { selTxn: 'filter' }) ?? [])
      .flatMap(entriesOf)
      .map((entry) => ({ ...entry, id: prefix + (prefix && '.') + entry.id }))
      .filter(({ id }) => canBeColumn(doctypes, aliases, folderId, id)),
  })
  const behind = (id: string) =>
    (doctypes.getReferencePaths(id) ?? []).flatMap(({ doctypeId, path }) =>
      doctypeId ? [{ doctypeId, prefix: path.replace('attributes.customFields.', '').replace('[{rowIndex}]', '') }] : [],
    )
  return [
    group(folderId),
    ...behind(folderId)
      .filter(({ doctypeId }) => doctypeId !== 'printTemplate')
      .flatMap((first) => [
        group(first.doctypeId, first.prefix),
        ...behind(first.doctypeId).map((second) => group(second.doctypeId, `${first.prefix}.${second.prefix}`)),
      ]),
  ]
}

function canBeColumn(doctypes: BusinessDoctypes, aliases: AliasTable, folderId: string, path: string): boolean {
  const isList = (_step: string, at: number, steps: string[]) => aliases[steps.slice(0, at + 1).join('.')]?.aliasType === 'recordset'
  // Each row shows a line of one list.
  if (path.split('.').filter(isList).length > 1) return false
  try {
    return findType(doctypes, aliases, folderId, path) !== undefined
  } catch {
    return false
  }
}

const leadsElsewhere = ({ type }: FieldDef) => type === 'docpicker' || type === 'link'

function entriesOf(field: FieldDef): FieldEntry[] {
  if (leadsElsewhere(field)) return []
  if (field.type !== 'recordset') return membersOf(field, field.id ?? '')
  return (field.recordDef ?? [])
    .filter((column) => !leadsElsewhere(column))
    .flatMap((column) => membersOf(column, `${field.id}.${column.id}`))
}

function membersOf({ type, label = '', format }: FieldDef, path: string): FieldEntry[] {
  const entry = (id: string, name = label) => ({ id, label: name, type, format })
  if (type === 'select') return [entry(`${path}.id`), entry(`${path}.label`)]
  if (type === 'range') return [entry(`${path}.min`, `${label} (min)`), entry(`${path}.max`, `${label} (max)`)]
  return [entry(path)]
}

/** Those whose label or path holds the text. Without one only the folder's own fields are offered. */
export function findFields(groups: FieldGroup[], searched: string): FieldGroup[] {
  const text = searched.trim().toLowerCase()
  if (text.length < 2) return groups.slice(0, 1)
  const isFound = ({ id, label }: FieldEntry) => id.toLowerCase().includes(text) || label.toLowerCase().includes(text)
  return groups.map(({ label, fields }) => ({ label, fields: fields.filter(isFound) })).filter(({ fields }) => fields.length > 0)
}

/** What the values of a path are. Throws when it cannot stand in a report. */
export function findType(doctypes: BusinessDoctypes, aliases: AliasTable, dataSource: string, path: string): ReportColumn['type'] {
  const copy = Object.fromEntries(Object.entries(aliases).map(([id, alias]) => [id, { ...alias }]))
  return doctypes.parseExprToSql(path, { doctypeId: dataSource, aliases: copy })[0]?.type as ReportColumn['type']
}

/** Columns that were written without a type get that of their values: it says how they can be added up. */
export function typeColumns(doctypes: BusinessDoctypes, aliases: AliasTable, { dataSource, projections }: ListReportConfig) {
  for (const column of projections?.cols ?? []) {
    try {
      column.type ??= findType(doctypes, aliases, dataSource!, column.expr ?? '')
    } catch {
      // A column of a field that is gone can still be removed.
    }
  }
}

/** Sums without a format of their own are written like their fields. One that was emptied stays empty. */
export function formatSums(doctypes: BusinessDoctypes, { dataSource = '', projections }: ListReportConfig) {
  const sums = (projections?.cols ?? []).filter(({ agg, format }) => agg && format === undefined)
  if (sums.length === 0) return
  const fields = doctypes.ask<FieldDef[]>(dataSource, 'fields', { selTxn: 'filter' }) ?? []
  for (const column of sums) column.format = fields.find(({ id, type }) => id === column.expr && type === 'number')?.format
}

export function newColumn({ id, format }: FieldEntry, header: string, type: ReportColumn['type']): ReportColumn {
  return { expr: id, header, show: true, type, agg: false, op: null, format: type === 'date' ? 'dd-MM-yyyy' : format }
}

/** What is wrong with a name for a column, if anything. */
export function validateProjections(cols: ReportColumn[], header: string): string | undefined {
  if (!header) return 'Column Name Cant be empty'
  return cols.some((column) => column.header === header) ? 'Column Name Already Present' : undefined
}

/** Gives the column another name, in the order as well. */
export function changeHeader({ orderBy }: ListReportConfig, column: ReportColumn, header: string) {
  for (const order of orderBy ?? []) if (order.header === column.header) order.header = header
  column.header = header
}

export function onDeleteProjection(config: ListReportConfig, { header }: ReportColumn) {
  const { cols } = config.projections!
  cols.splice(
    cols.findIndex((column) => column.header === header),
    1,
  )
  if (config.orderBy) config.orderBy = config.orderBy.filter((order) => order.header !== header)
}

export function addOrderBy(config: ListReportConfig, header: string) {
  const orders: ReportOrder[] = config.orderBy ?? []
  if (header && !orders.some((order) => order.header === header)) config.orderBy = [...orders, { header, order: 'DESC' }]
}

/** What stands against showing the report, if anything. Blank filters find every record. */
export function definitionFault(doctypes: BusinessDoctypes, config: ListReportConfig): string | undefined {
  config.filters = config.filters?.trim() || null
  const fault = config.filters && filterFault(doctypes, config.filters, config.dataSource!)
  if (fault) return fault
  if (!config.title) return 'Enter Report Title'
  return config.projections?.cols.length ? undefined : 'Enter atleast one column'
}

function filterFault(doctypes: BusinessDoctypes, text: string, doctypeId: string): string | undefined {
  const fields = doctypes.ask<FieldDef[]>(doctypeId, 'fields') ?? []
  try {
    const statements = doctypes.parseExprToSql(text, { doctypeId, isSearch: true })
    if (statements.length !== 1 || statements[0]!.type !== 'boolean') throw new Error('It must be one condition.')
    refuseBarePicks(fields, text)
    return undefined
  } catch (failure) {
    return filterProblem(fields, text, failure as Error)
  }
}
