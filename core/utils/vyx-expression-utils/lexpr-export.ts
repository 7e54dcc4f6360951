import { getObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { type EditListExporter, editListExporter } from './edit-list'
import type { FieldLibrary } from './field-places'
import { type RecordExporter, recordExporter } from './input-record'
import { type ConditionExporter, conditionExporter } from './sql-condition'

type Exporter = ConditionExporter | EditListExporter | RecordExporter

const permissions = conditionExporter('txnPermissions')

/** Domain, then format, then target where there are several. */
const exporters = {
  txnPermissions: { sql: { docs: permissions, addressbook: permissions, groups: permissions } },
  txnNotifications: { sql: { team: conditionExporter('txnNotifications') } },
  txnActions: { editObj: editListExporter },
  txnUserInputs: { obj: recordExporter },
  txnUserInputFilters: { obj: recordExporter },
  filter: { sql: conditionExporter('filter') },
}

/** The exporter for a kind of text, bound to a business's doctype library; null where the combination has none. */
export function lexprExportFn(library: FieldLibrary, domain: 'txnActions', format: 'editObj'): EditListExporter
export function lexprExportFn(library: FieldLibrary, domain: 'txnUserInputs' | 'txnUserInputFilters', format: 'obj'): RecordExporter
export function lexprExportFn(library: FieldLibrary, domain: 'filter', format: 'sql'): ConditionExporter
export function lexprExportFn(library: FieldLibrary, domain: string, format: string, target?: string): Exporter | null
export function lexprExportFn(library: FieldLibrary, domain: string, format: string, target?: string): Exporter | null {
  const make = getObjectValueByKey(exporters, target ? [domain, format, target] : [domain, format])
  return typeof make === 'function' ? make(library) : null
}
