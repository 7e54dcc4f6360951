/** The sheets of a folder's workbook: one for the records, and one for each list that they hold. */
import { askFolder, compiledFolder, type FieldDef, newRecord, type VyxDoctypes } from 'core/lib/vyx-doctypes'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import { labelOf } from 'server/records/values'
import { isReadable } from './cells'

export interface SheetPlan {
  name: string
  columns: Column[]
  /** The field that its lines fill. None for the records themselves. */
  list?: FieldDef
}

export interface Column {
  field: FieldDef
  heading: string
}

/** The first column of every sheet. In a list it names the record that a line belongs to. */
export const numberHeading = 'No.'
export const choicesSheet = 'Choices'

export function sheetsOf(doctypes: VyxDoctypes, folder: Folder): [SheetPlan, ...SheetPlan[]] {
  const fields = enteredFields(doctypes, folder)
  const lists = fields.filter(({ type }) => type === 'recordset')
  const records = { name: sheetName(folder.label), columns: columnsOf(fields) }
  return [records, ...lists.map((list) => ({ name: sheetName(labelOf(list)), columns: columnsOf(list.recordDef ?? []), list }))]
}

/** Those that people may fill in a new record. Whether one shows may depend on others, so only what never shows is left out. */
function enteredFields(doctypes: VyxDoctypes, folder: Folder): FieldDef[] {
  const { args, id } = folder
  const fields = askFolder<FieldDef[]>(doctypes, args, id, 'fields', { selTxn: 'create' }) ?? []
  const row = newRecord(fields, { id: 0, type: id, attributes: { customFields: {} } })
  const transpiledFns = compiledFolder(doctypes, args)(id, 'create').customField
  doctypes.evaluateFields(args)(id, fields, { row, transpiledFns, selTxn: 'create', excludeProps: ['expr', 'dataExpr'] })
  return fields.filter(({ readonly, visibleExpr }) => readonly !== true && visibleExpr?.trim() !== 'false')
}

function columnsOf(fields: FieldDef[]): Column[] {
  const readable = fields.filter(isReadable)
  const isShared = (field: FieldDef) => readable.filter((each) => labelOf(each) === labelOf(field)).length > 1
  return readable.map((field) => ({ field, heading: isShared(field) ? `${labelOf(field)} (${fieldId(field)})` : labelOf(field) }))
}

/** Spreadsheet programs take 31 characters, and some signs not at all. */
const sheetName = (label: string) =>
  label
    .replace(/[[\]/\\:*?']/g, ' ')
    .trim()
    .slice(0, 28)
