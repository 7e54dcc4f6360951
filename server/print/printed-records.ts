/** The records of a print, each as far as its caller may see it and complete for its layout. */
import { type PrintChoices, type PrintedRecord, printedRecord } from 'core/utils/vyx-print'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import type { Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import { createAnswers } from 'server/records/answers'
import type { Folder } from 'server/records/folder'
import { visibleRows } from 'server/records/list'
import { createRecords } from 'server/records/records'
import { rightOn } from 'server/records/rights'
import type { RecordRow } from 'server/records/tables'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'

const mostRecords = 1000

export interface PrintRequest {
  folder: Folder
  ids: (number | string)[]
  choices: PrintChoices
  /** The records of the folder Print Templates that were chosen. */
  layouts: number[]
}

export async function printedRecords(system: System, session: Session, request: PrintRequest): Promise<PrintedRecord[]> {
  const { folder, ids, choices } = request
  // Nobody picks among the layouts of another firm.
  const layouts = folder.args.shared ? [] : request.layouts
  const { doctypes, db } = system
  if (!ids.length) throw new Refusal(422, 'Choose at least one record.')
  if (ids.length > mostRecords) throw new Refusal(422, `Please print at most ${mostRecords} records at a time.`)
  const found = new Map((await visibleRows(system, session, folder, ids)).map((each) => [each.row.id, each]))
  const visible = ids.map((id) => found.get(id) ?? refuseMissing(folder, id))
  const rows = visible.map(({ row }) => row)

  const records = createRecords(doctypes, folder.args, { db })
  await records.follow(folder, rows)
  const whole = rows.map((row) => records.whole(folder, row))
  const mayPrint = rightOn(doctypes, folder.args, folder.id, 'print')
  const locked = whole.find((record) => !mayPrint(record))
  if (locked) throw new Refusal(403, `You may not print ${folder.label} ${locked.id}.`)
  const answer = createAnswers(doctypes, folder, records)
  const texts = await layoutTexts(db, folder, [...layouts, ...rows.flatMap(pickedLayouts)])
  return visible.map(({ row, mayView }, at) => {
    const layout = [...layouts, ...pickedLayouts(row)].map((id) => texts.get(id)).find(Boolean)
    const stored = whole[at] as PrintedRecord
    return printedRecord(folder.fields, answer(whole[at], mayView) as PrintedRecord, choices, layout, stored)
  })
}

function refuseMissing({ label }: Folder, id: number | string): never {
  throw new Refusal(422, `${label} ${id}: This record does not exist.`)
}

const pickedLayouts = (row: RecordRow): number[] => idsIn(valuesOf(row).printPreviewTemplate)

/** Whoever may print a record sees it in its layout, also when he may not open the layouts themselves. */
async function layoutTexts(db: Db, { ownerBusinessId }: Folder, ids: number[]): Promise<Map<number, string>> {
  if (!ids.length) return new Map()
  const found = await db.rows<{ id: number; text: string | null }>(
    `select id, attributes #>> '{customFields,printPreviewTemplate}' as text from applications.docs
     where owner_business_id = $1 and type = 'printTemplate' and id = any($2::bigint[]) and deleted_at is null`,
    [ownerBusinessId, ids],
  )
  return new Map(found.map(({ id, text }) => [id, text ?? '']))
}

export const idsIn = (value: unknown): number[] =>
  [value].flat().flatMap((each) => {
    const id = Number(idOf(each) ?? Number.NaN)
    return Number.isSafeInteger(id) ? [id] : []
  })
