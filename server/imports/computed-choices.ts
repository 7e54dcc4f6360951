/** Selects whose options a rule makes from the rest of the record, such as the sites of a contract's customer. */
import { askFolder, compiledFolder, type FieldDef } from 'core/lib/vyx-doctypes'
import { valueOfField } from 'core/utils/vyx-utility/record-values'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import { createRecords } from 'server/records/records'
import type { RecordRow } from 'server/records/tables'
import type { System } from 'server/system'
import { mergeChanges, readChanges } from 'server/txns/input'
import { choicesOf, findChoice } from './cells'

type Values = Record<string, unknown>

const isComputed = ({ type, dataExpr }: FieldDef) => type === 'select' && Boolean(dataExpr)

/** Puts the ids of the options in the place of what was typed. Answers what is wrong. */
export async function chooseComputed(system: System, folder: Folder, input: Values): Promise<string[]> {
  const lists = folder.fields.filter((field) => field.recordDef?.some(isComputed) && linesIn(input, field).length)
  if (!lists.length) return []
  const { doctypes, db } = system
  const { args, id } = folder
  const records = createRecords(doctypes, args, { db })
  const empty = { id: 0, type: id, createdBy: null, attributes: {} } as unknown as RecordRow
  const row = mergeChanges(empty, readChanges(folder, folder.fields, input))
  await records.follow(folder, [row])
  const record = records.whole(folder, row)
  const transpiledFns = compiledFolder(doctypes, args)(id, 'create').customField

  const faults: string[] = []
  for (const list of lists) {
    for (const [editIdx, line] of linesIn(input, list).entries()) {
      // The options are written into the fields, so these are made anew.
      const fields = askFolder<FieldDef[]>(doctypes, args, id, 'fields', { selTxn: 'create' }) ?? []
      const own = fields.filter((field) => field.id === list.id)
      const excludeProps = ['expr', 'readonlyExpr', 'visibleExpr', 'validExpr']
      doctypes.evaluateFields(args)(id, own, { row: record, transpiledFns, selTxn: 'create', excludeProps, editIdx })
      for (const column of own[0]?.recordDef?.filter(isComputed) ?? []) faults.push(...choose(column, line))
    }
  }
  return faults
}

const linesIn = (input: Values, field: FieldDef): Values[] => valueOfField<Values[]>(input, field) ?? []

function choose(column: FieldDef, line: Values): string[] {
  const typed = line[fieldId(column)]
  if (typed === undefined) return []
  const offered = choicesOf({ ...column, dataExpr: undefined })
  const chosen = [typed].flat().map((text) => findChoice(offered, String(text)))
  const unknown = [typed].flat().filter((_, at) => chosen[at] === undefined)
  line[fieldId(column)] = Array.isArray(typed) ? chosen : chosen[0]
  return unknown.map((text) => `${column.label}: there is no "${text}".`)
}
