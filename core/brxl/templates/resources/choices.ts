/** What the editors of definitions offer to choose from: data sources, folders and their fields. */
import { askFolder } from 'core/brxl/components/ask-folder'
import type { DataSourceDef, DoctypeArgs, FieldDef, FolderRow, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { getDataSources } from '../../components/resources/data-sources'

export type Choice = { text?: string; value?: string }

/** A business at work, seen through the library. */
export interface Workplace {
  vyxDoctypes: VyxDoctypes
  args: DoctypeArgs
}

export const capitalised = (text = '') => text.slice(0, 1).toUpperCase() + text.slice(1)

/** While a form is edited, a select may hold the whole option in place of its value. */
export function chosenValue(value: unknown): string | undefined {
  const option = value as { value?: string; id?: string } | string | null | undefined
  return typeof option === 'object' && option !== null ? (option.value ?? option.id) : (option ?? undefined)
}

export const isStatic = ({ data }: DataSourceDef) => Array.isArray(data) && data.length > 0

/** Without the lines that were begun and never filled in. */
export const writtenOptions = (data: unknown): Record<string, unknown>[] =>
  (Array.isArray(data) ? data : []).filter((option) => [option?.id, option?.label].some((text) => String(text ?? '').trim()))

export function dataSourceChoices(args: DoctypeArgs, isOffered: (source: DataSourceDef) => boolean = () => true): Choice[] {
  const sources = getDataSources(args)
  return Object.keys(sources)
    .sort()
    .filter((name) => isOffered(sources[name]))
    .map((name) => ({ value: name, text: sources[name].label || capitalised(name) }))
}

/** Fields of a folder, of all types or of those listed. */
export function fieldsOfFolder({ vyxDoctypes, args }: Workplace, folder?: string | null, selTxn?: string): FieldDef[] {
  if (!folder) return []
  return askFolder<FieldDef[]>(vyxDoctypes, args, folder, 'fields', selTxn ? { selTxn } : {}) ?? []
}

/** The members of a data source's options: fields of its folder, the columns of record lists included, or keys of its static rows. */
export function sourceFieldChoices(workplace: Workplace, sourceName: string | undefined, types: string[]): Choice[] {
  const source = vyxUtility.getObjectValueByKey<DataSourceDef>(getDataSources(workplace.args), [sourceName ?? ''])
  if (!source) return []
  if (source.doctypeId) {
    return fieldsOfFolder(workplace, source.doctypeId)
      .filter(({ type }) => types.includes(type ?? 'text'))
      .sort(byLabel)
      .flatMap((field) => (field.type === 'recordset' ? columnChoices(field) : { text: field.label, value: field.id }))
  }
  const [row] = source.data ?? []
  return row ? Object.keys(row).map((key) => ({ text: key, value: key })) : [{ text: 'label', value: 'id' }]
}

export function folderChoices({ vyxDoctypes, args }: Workplace) {
  return idsAndLabels(askFolder<FolderRow[]>(vyxDoctypes, args, 'folders', 'availableFolders'))
}

export function txnChoices({ vyxDoctypes, args }: Workplace, folder?: string) {
  return folder ? idsAndLabels(askFolder<{ id?: string; label?: string }[]>(vyxDoctypes, args, folder, 'txns')) : []
}

const idsAndLabels = (rows: { id?: string; label?: string }[] | null) => (rows ?? []).map(({ id, label }) => ({ id, label }))

const columnChoices = (recordset: FieldDef): Choice[] =>
  (recordset.recordDef ?? []).map(({ id, label }) => ({ text: `${recordset.label}.${label}`, value: `${recordset.id}.${id}` }))

function byLabel({ label: a = '' }: FieldDef, { label: b = '' }: FieldDef): number {
  return a === b ? 0 : a < b ? -1 : 1
}
