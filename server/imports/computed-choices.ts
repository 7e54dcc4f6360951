/** Selects whose options a rule makes from the rest of the record, such as the sites of a contract's customer. */
import { askFolder, compiledFolder, type FieldDef } from 'core/lib/vyx-doctypes'
import { valueOfField } from 'core/utils/vyx-utility/record-values'
import type { Folder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import { createRecords } from 'server/records/records'
import { allowFor, inTurns, isUsedUp } from 'server/records/rule-budget'
import type { RecordRow } from 'server/records/tables'
import { labelOf } from 'server/records/values'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import { mergeChanges, readChanges } from 'server/txns/input'
import { choicesOf, findChoice } from './cells'

type Values = Record<string, unknown>

const isComputed = ({ type, dataExpr }: FieldDef) => type === 'select' && Boolean(dataExpr)

type PlaceIn = (list: FieldDef, at: number) => string

/**
 * Puts the ids of the options in the place of what was typed. Answers what is wrong, after the place of its line. One choice may
 * offer the next, as a site does with its shifts, so what was not found is looked for again once something else was.
 */
export async function chooseComputed(system: System, folder: Folder, input: Values, placeIn: PlaceIn): Promise<string[]> {
  for (;;) {
    const before = JSON.stringify(input)
    const faults = await chooseOnce(system, folder, input, placeIn)
    if (!faults.length || JSON.stringify(input) === before) return faults
  }
}

async function chooseOnce(system: System, folder: Folder, input: Values, placeIn: PlaceIn): Promise<string[]> {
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
    const lines = linesIn(input, list)
    // Each line asks for the choices of its own, and a file has many: without steps a rule offers nothing.
    allowFor(args, lines.length, 'changed')
    for await (const [editIdx, line] of inTurns(lines)) {
      // The options are written into the fields, so these are made anew.
      const fields = askFolder<FieldDef[]>(doctypes, args, id, 'fields', { selTxn: 'create' }) ?? []
      const own = fields.filter((field) => field.id === list.id)
      const excludeProps = ['expr', 'readonlyExpr', 'visibleExpr', 'validExpr']
      doctypes.evaluateFields(args)(id, own, { row: record, transpiledFns, selTxn: 'create', excludeProps, editIdx })
      for (const column of own[0]?.recordDef?.filter(isComputed) ?? [])
        faults.push(...choose(column, line).map((text) => placeIn(list, editIdx) + text))
    }
    if (isUsedUp(args)) throw new Refusal(422, `There are too many lines in "${labelOf(list)}". Divide them among several records.`)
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
  if (!unknown.length) line[fieldId(column)] = Array.isArray(typed) ? chosen : chosen[0]
  return unknown.map((text) => `${column.label}: there is no "${text}".`)
}
