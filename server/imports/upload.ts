/** Imports a spreadsheet into a folder. Each line is a creation like any other, with the folder's rules, numbers and accounts. */
import { createHash } from 'node:crypto'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { formatBusinessDate } from 'core/utils/vyx-template/business-date'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { businessOf, type Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import { type Folder, openFolder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import { labelOf } from 'server/records/values'
import { ourFault, Refusal } from 'server/refusal'
import type { Turn } from 'server/runs'
import type { System } from 'server/system'
import { inThread } from 'server/threads'
import { applyBatch } from 'server/txns/apply'
import { hashPasswords } from 'server/txns/input'
import { neededName } from 'server/txns/rules'
import { type Agreements, readAgreements } from './agreements'
import { cellText, isPicked, readCell, refuseError } from './cells'
import { chooseComputed } from './computed-choices'
import { type Cells, type Line, linesOf } from './lines'
import { type Namesakes, readNamesakes } from './namesakes'
import { createPickedRecords, type PickedRecords } from './picked-records'
import type { ReadSheet } from './read-workbook'
import { endUpload, settleInterrupted } from './results'
import { refuseWithoutRight } from './right'
import { sheetsOf } from './sheets'

const mostLines = 20_000
/** So many lines are stored together, with those of their lists, and then others have their turn. */
const linesAtOnce = 50

interface Upload {
  id: number
  system: System
  session: Session
  folder: Folder
  turn: Turn
}

/** Answers when the file is read and its lines are counted. The import then goes on by itself. */
export async function startUpload(system: System, session: Session, folderId: string, file: { name: string; content: Uint8Array }) {
  const folder = await openFolder(system, session, folderId)
  refuseWithoutRight(system, folder, 'uploadData')
  if (folder.args.shared) throw new Refusal(422, 'Only folders of your own business can be filled from a spreadsheet.')
  await new Promise<void>((counted, refused) => {
    const work = async (turn: Turn) => {
      await turn.transaction((db) => settleInterrupted(system, session, db))
      const sheets = await inThread<ReadSheet[]>('readWorkbook', file.content)
      const lines = linesOf(sheetsOf(system.doctypes, folder), sheets)
      if (lines.length > mostLines)
        throw new Refusal(422, `A file may have up to ${mostLines.toLocaleString('en')} lines. This one has ${lines.length}.`)
      const id = await turn.transaction((db) => noteUpload(system, session, db, { folder, name: file.name, total: lines.length }))
      counted()
      await importLines({ id, system, session, folder, turn }, lines)
    }
    system.runs.inTurn(businessOf(session), 'upload', work).catch(refused)
  })
}

async function noteUpload(
  system: System,
  { userId, timezone }: Session,
  db: Db,
  { folder, name, total }: { folder: Folder; name: string; total: number },
): Promise<number> {
  const now = new Date()
  const values = {
    fileName: name,
    doctypeId: folder.id,
    uploadDate: now,
    uploadTime: formatBusinessDate(now, 'HH:mm', timezone),
    uploadStatus: 'In progress',
    uploadEmployeeId: [userId],
  }
  const { id } = await system.inFirm(folder.ownerBusinessId, (firm) => firm.create('uploadData', values, { name }), {
    createdBy: userId,
    db,
  })
  await db.rows('insert into applications.uploads (id, owner_business_id, doctype_id, total) values ($1, $2, $3, $4)', [
    id,
    folder.ownerBusinessId,
    folder.id,
    total,
  ])
  return id
}

async function importLines(upload: Upload, lines: Line[]) {
  const { id, system, session, folder, turn } = upload
  let error: string | undefined
  try {
    const known: Known = {
      picked: createPickedRecords(system.doctypes, folder.args),
      namesakes: await readNamesakes(system.db, folder),
      agreements: await readAgreements(system.db, folder),
    }
    const { namesakes, agreements } = known
    const rows = new Map<string, number>()
    const hashed = lines.map((line): HashedLine => {
      const hash = hashOf(folder, line)
      const twin = rows.get(hash)
      if (!twin) rows.set(hash, line.row)
      return { line, hash, twin }
    })
    const keysOf = ({ line, hash }: HashedLine) => [hash, ...namesakes.keysOf(line.cells), ...agreements.keysOf(line.cells)]
    for (const block of blocksOf(hashed, keysOf)) await importBlock(upload, known, block)
  } catch (failure) {
    if (!(failure instanceof Refusal)) console.error('An upload failed:', failure)
    error = failure instanceof Refusal ? failure.message : ourFault
  }
  await turn
    .transaction((db) => endUpload(system, session, db, id, error))
    .catch((failure) => console.error('The end of an upload was not stored:', failure))
}

interface HashedLine {
  line: Line
  hash: string
  /** The row of the same file that says the same. Two guards of one name may stand there, or one twice. */
  twin?: number
}

/** Lines that share a key never stand in one block, so that the second finds what became of the first. */
function* blocksOf(lines: HashedLine[], keysOf: (line: HashedLine) => string[]): Generator<HashedLine[]> {
  let block: HashedLine[] = []
  let taken = new Set<string>()
  let size = 0
  for (const line of lines) {
    const keys = keysOf(line)
    if (size >= linesAtOnce || keys.some((key) => taken.has(key))) {
      yield block
      block = []
      taken = new Set()
      size = 0
    }
    block.push(line)
    size += line.line.lists.reduce((sum, list) => sum + list.lines.length, 1)
    for (const key of keys) taken.add(key)
  }
  if (block.length) yield block
}

/** Tells equal lines, in whatever order their columns stand. Passwords are left out: a hash of little else would give them away. */
function hashOf({ id }: Folder, { cells, lists }: Line): string {
  const texts = (line: Cells) =>
    line
      .filter(([{ type }]) => type !== 'password')
      .map(([field, cell]) => [fieldId(field), cellText(cell)])
      .sort(([a], [b]) => (a < b ? -1 : 1))
  const content = [id, texts(cells), lists.map(({ field, lines }) => [fieldId(field), lines.map(texts)])]
  return createHash('sha256').update(JSON.stringify(content)).digest('base64')
}

interface Outcome {
  line: number
  hash: string
  message: string
  recordId?: number
}

/** What the lines of a file are compared with. */
interface Known {
  picked: PickedRecords
  namesakes: Namesakes
  agreements: Agreements
}

async function importBlock({ id, system, session, folder, turn }: Upload, known: Known, block: HashedLine[]) {
  const { picked, namesakes, agreements } = known
  await picked.look(
    system.db,
    block.flatMap(({ line }) => pickedCells(line)),
  )
  const read = await Promise.all(block.map(({ line }) => inputOf({ system, session, folder }, picked, line).catch(reasonOf)))
  await turn.transaction(async (db) => {
    const [going] = await db.rows('select id from applications.uploads where id = $1 and not ended for share', [id])
    if (!going) throw new Refusal(422, 'The upload was rolled back.')
    const imported = await importedBefore(db, folder, block)
    const alike = block.map(({ line }) => namesakes.find(line.cells))
    const reasons = read.map((input, at) => {
      const { line, hash, twin } = block[at]
      if (imported.has(hash)) return twin ? sameAs(line, twin) : 'imported already'
      if (typeof input === 'string') return input
      const same = alike[at]?.isMeant ? alike[at].id : agreements.find(input)
      if (same) return `${nameOf(line)} is here already, with the number ${same}. Change that record.`
      return whosePapers(folder, namesakes, line)
    })
    const posted = read.filter((_, at) => !reasons[at])
    const bodies = posted.map((userInput) => ({ doctypeId: folder.id, txnId: 'create', userInput }))
    const answers = bodies.length ? await applyBatch({ ...system, db }, session, bodies) : []
    const refused = (answers.pop() as { message: { err: string }[] } | undefined)?.message ?? []
    const outcomes = block.map(({ line, hash }, at): Outcome => {
      const record = reasons[at] ? null : (answers.shift() as { id: number } | null)
      const reason = reasons[at] ?? (record ? undefined : refused.shift()?.err.replaceAll('\n', ' '))
      if (record) {
        namesakes.add(line.cells, record.id)
        agreements.add(read[at] as Record<string, unknown>, record.id)
      }
      // Two of one name in the same file are two people. One from before may be the same, with another phone.
      const other = Number(alike[at]?.id) < id ? [`Another of this name has the number ${alike[at]!.id}.`] : []
      const notes = record ? [...other, ...computedIn(line, read[at], record)].join(' ') : ''
      return { line: line.row, hash, message: reason ?? [nameOf(line), notes].filter(Boolean).join('. '), recordId: record?.id }
    })
    await noteLines(db, id, folder, outcomes)
  })
}

/** Who adds something to both rows would have the first one twice. */
const sameAs = (line: Line, twin: number) =>
  `${nameOf(line)} is the same as row ${twin}. Change only this line: delete it, or add what tells it apart.`

/** Whose papers a line has, if they are those of somebody with another name. */
function whosePapers(folder: Folder, namesakes: Namesakes, line: Line): string | undefined {
  const holder = namesakes.holder(line.cells)
  if (!holder) return undefined
  const known = `${holder.name}, number ${holder.id}`
  return `${nameOf(line)} has the ${labelIn(folder, holder.paper)} of ${known}. Correct the file, or change that record.`
}

/** Where a rule of the folder took the place of a number that was typed: it may be a part of somebody's pay, or the rate of a customer. */
function computedIn({ cells, lists }: Line, input: unknown, record: unknown): string[] {
  const numbersOf = (values: unknown) => [
    ...cells.map(([field]) => ({ field, value: valueOfField(values, field) })),
    ...lists.flatMap((list) =>
      list.lines.flatMap((line, at) =>
        line.map(([field]) => ({ field, value: valueOfField<Record<string, unknown>[]>(values, list.field)?.[at]?.[fieldId(field)] })),
      ),
    ),
  ]
  const kept = numbersOf(record)
  const notes = numbersOf(input).flatMap(({ field, value }, at) => {
    const own = kept[at].value
    const isOther = typeof value === 'number' && typeof own === 'number' && Math.abs(value - own) >= 0.01
    return isOther ? [`${labelOf(field)} is computed: ${Number(own.toFixed(2))}, not ${value}.`] : []
  })
  return [...new Set(notes)]
}

const labelIn = ({ fields }: Folder, id: string) => labelOf(fields.find((field) => fieldId(field) === id)!)

const reasonOf = (failure: unknown): string => {
  if (failure instanceof Refusal) return failure.message
  throw failure
}

const pickedCells = ({ cells, lists }: Line): Cells =>
  [cells, ...lists.flatMap(({ lines }) => lines)].flat().filter(([field]) => isPicked(field))

/** One shift that is missing may spoil hundreds of lines. */
const mostFaults = 10

const firstOf = (faults: string[]) =>
  faults.length > mostFaults ? [...faults.slice(0, mostFaults), `And ${faults.length - mostFaults} more.`] : faults

/** A line as its form would post it. Tells what is wrong with it at once. */
async function inputOf(
  { system, session, folder }: Pick<Upload, 'system' | 'session' | 'folder'>,
  picked: PickedRecords,
  { cells, lists }: Line,
): Promise<Record<string, unknown>> {
  if (isTotal(cells)) throw new Refusal(422, 'This is a total. Please delete the line.')
  const faults: string[] = []
  const read = ([field, cell]: Cells[number], place = '') => {
    try {
      refuseError(cell, field)
      return isPicked(field) ? valueOfPicked(field, picked.idsIn(field, cell)) : readCell(cell, field)
    } catch (failure) {
      faults.push(place + reasonOf(failure))
    }
  }
  const input = {}
  const placeIn = (list: FieldDef, at: number) =>
    `Sheet "${labelOf(list)}", row ${lists.find(({ field }) => field.id === list.id)?.rows[at]}: `
  for (const entry of cells) vyxUtility.setObjectValueByKey(input, fieldPath(entry[0]), read(entry))
  for (const { field, lines } of lists) {
    const entries = lines.map((line, at) => Object.fromEntries(line.map((entry) => [fieldId(entry[0]), read(entry, placeIn(field, at))])))
    vyxUtility.setObjectValueByKey(input, fieldPath(field), entries)
  }
  const name = neededName(folder)
  if (name && !cells.some(([field]) => fieldId(field) === fieldId(name))) faults.push(`${labelOf(name)} is missing.`)
  if (!faults.length) faults.push(...(await chooseComputed(system, folder, input, placeIn)))
  if (faults.length) throw new Refusal(422, firstOf(faults).join(' '))
  // Before the database transaction, because it takes long.
  await hashPasswords(folder, input, session)
  return input
}

/** Only numbers stand beside it. A customer may be called "Total", too. */
function isTotal(cells: Cells): boolean {
  const others = cells.map(([, cell]) => cellText(cell)).filter((text) => !/^(grand |sub[- ]?)?total ?:?$/i.test(text))
  return others.length < cells.length && !others.some((text) => /\p{L}/u.test(text))
}

const valueOfPicked = ({ type, allowMultiple }: Cells[number][0], ids: (number | string)[]) =>
  type === 'select' && !allowMultiple ? ids[0] : ids

const named = ['employeeName', 'applicantName', 'name']

/** What people know a line by. */
function nameOf({ cells }: Line): string {
  const [, name] =
    named.map((id) => cells.find(([field]) => fieldId(field) === id)).find(Boolean) ?? cells.find(([field]) => isPicked(field)) ?? cells[0]
  return cellText(name)
}

/** Those of the lines whose record is still there. */
async function importedBefore(db: Db, { id, table, ownerBusinessId }: Folder, block: HashedLine[]): Promise<Set<string>> {
  const rows = await db.rows<{ hash: string }>(
    `select content_hash as hash from applications.upload_lines join applications.uploads on uploads.id = upload_id
     where content_hash = any($1::text[]) and owner_business_id = $2 and doctype_id = $3
       and exists (select from ${table.name} as record where record.id = record_id and record.deleted_at is null)`,
    [block.map(({ hash }) => hash), ownerBusinessId, id],
  )
  return new Set(rows.map(({ hash }) => hash))
}

async function noteLines(db: Db, uploadId: number, { table }: Folder, outcomes: Outcome[]) {
  await db.rows(
    `insert into applications.upload_lines (upload_id, line, content_hash, message, record_id, stored_at)
     select $1, outcome.line, outcome.hash, 'Row ' || outcome.line || ': ' || outcome.message, record.id, record.last_modified
     from jsonb_to_recordset($2::jsonb) as outcome (line integer, hash text, message text, "recordId" bigint)
       left join ${table.name} as record on record.id = outcome."recordId"`,
    [uploadId, JSON.stringify(outcomes)],
  )
}
