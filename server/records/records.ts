import type { DoctypeArgs, FieldDef, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { personName, valuesOf } from 'core/utils/vyx-utility/record-values'
import { readBusinessNames } from 'server/accounts/business-names'
import { peopleFolder } from 'server/accounts/employee-accounts'
import type { Db } from 'server/db'
import { fileFields, filesIn, type NamedFile, namedFiles } from './file-fields'
import { type FolderPlan, fieldId, folderPlan } from './folder-plan'
import type { StoredRecord } from './stored-record'
import { type RecordRow, recordColumns } from './tables'
import { columnsOf, fieldTypeOf, isEmpty, pickedFolder } from './values'

/**
 * The records of one business for the time of a request. Each is read once and built once; the records that pick it share it.
 *
 * A record holds its picked records whole, these theirs once more, and deeper ones by id and name.
 */
export interface Records {
  /** Reads what the rows refer to: one query a table and level. Call it before `whole`. */
  follow(folder: FolderPlan, rows: RecordRow[]): Promise<void>
  whole(folder: FolderPlan, row: RecordRow): StoredRecord
  /** The ids that belong to no present record of the folder. */
  missing(folderId: string, ids: (number | string)[]): Promise<(number | string)[]>
  /** The row of a record that was just stored. */
  put(folder: FolderPlan, row: RecordRow): void
  /** Everything is read anew. */
  forget(): void
  /** The uploaded files of the records that were followed. */
  files: ReadonlyMap<number, NamedFile>
  /** Where a whole record came from. Nothing for one that has only id and name. */
  originOf(record: StoredRecord): Origin | undefined
}

export interface Origin {
  folder: FolderPlan
  row: RecordRow
}

/** The database as it is to be asked at that moment: inside a savepoint only the savepoint's own `db` may be used. */
export interface Connection {
  db: Db
}

const wholeLevels = 2

export function createRecords(doctypes: VyxDoctypes, args: DoctypeArgs, connection: Connection): Records {
  /** Null for one that does not exist. */
  const rows = new Map<string, RecordRow | null>()
  const names = new Map<string, string | null>()
  const files = new Map<number, NamedFile>()
  /** The names of those whose people have made records here. */
  const partners = new Map<number, string>()
  const built = new Map<string, StoredRecord>()
  const origins = new WeakMap<StoredRecord, Origin>()
  const people = folderPlan(doctypes, args, peopleFolder)
  /** What each row picked. A long contract is reached by thousands of records. */
  const picked = new WeakMap<RecordRow, ReturnType<typeof picksOf>>()

  return {
    async follow(folder, followed) {
      let reached = followed.map((row) => ({ folder, row }))
      let wanted = referencesOf(reached)
      for (const { row } of reached) if (row.createdBy !== null && people) wanted.add(people, row.createdBy)
      for (let level = 1; level <= wholeLevels; level++) {
        await readMissing(wanted)
        reached = wanted.found(rows)
        wanted = referencesOf(reached)
      }
      await readNames(wanted)
      await readPartners(followed)
      if (folder.table.ofContacts) await notePolicies(connection.db, followed)
      const fields = fileFields(doctypes, args, folder)
      const uploaded = followed.flatMap((row) => filesIn(fields, valuesOf(row))).filter((id) => !files.has(id))
      for (const file of await namedFiles(connection.db, Number(args.businessId), uploaded)) files.set(file.id, file)
    },
    whole: (folder, row) => build(folder, row, 0),
    async missing(folderId, ids) {
      const folder = folderPlan(doctypes, args, folderId)
      if (!folder) return ids
      const wanted = new Wanted()
      for (const id of ids) wanted.add(folder, id)
      await readMissing(wanted)
      return ids.filter((id) => !isPresent(folder, rows.get(keyOf(folder, id))))
    },
    put(folder, row) {
      const key = keyOf(folder, row.id)
      rows.set(key, row)
      if (built.has(`1/${key}`) || built.has(`2/${key}`)) built.clear()
    },
    forget() {
      for (const map of [rows, names, built]) map.clear()
    },
    files,
    originOf: (record) => origins.get(record),
  }

  function isPresent(folder: FolderPlan, row?: RecordRow | null): boolean {
    return Boolean(row && !row.deleted && row.ownerBusinessId === args.businessId && isOf(folder, row))
  }

  function referencesOf(reached: { folder: FolderPlan; row: RecordRow }[]): Wanted {
    const wanted = new Wanted()
    const plans = new Map<string, FolderPlan | null>()
    const planOf = (id: string) => {
      if (!plans.has(id)) plans.set(id, folderPlan(doctypes, args, id))
      return plans.get(id)
    }
    for (const { folder, row } of reached) {
      const picks = picked.get(row) ?? picksOf(folder, row)
      picked.set(row, picks)
      for (const [folderId, id] of picks) {
        const plan = planOf(folderId)
        if (plan) wanted.add(plan, id)
      }
    }
    return wanted
  }

  async function readMissing(wanted: Wanted) {
    for (const [table, ids] of wanted.unknownIn(rows)) {
      const isNamed = wanted.isNamed(table)
      const found = await connection.db.rows<RecordRow>(
        // A creator may belong to a business that the folder is shared with.
        `select ${recordColumns} from ${table}
         where id = any($1::${isNamed ? 'text' : 'bigint'}[]) and (owner_business_id = $2 ${table === people?.table.name ? `or type = '${peopleFolder}'` : ''})`,
        [ids, args.businessId],
      )
      for (const id of ids) rows.set(`${table}/${id}`, null)
      for (const row of found) rows.set(`${table}/${row.id}`, row)
    }
  }

  async function readNames(wanted: Wanted) {
    for (const [table, ids] of wanted.unknownIn(rows, names)) {
      const found = await connection.db.rows<{ id: number; name: string | null }>(
        `select id, name from ${table} where id = any($1::${wanted.isNamed(table) ? 'text' : 'bigint'}[]) and owner_business_id = $2`,
        [ids, args.businessId],
      )
      for (const { id, name } of found) names.set(`${table}/${id}`, name)
    }
  }

  async function readPartners(followed: RecordRow[]) {
    const businesses = new Set(followed.flatMap((row) => partnerOf(creatorRow(row)) ?? []))
    const unknown = [...businesses].filter((id) => !partners.has(id))
    if (unknown.length === 0) return
    for (const { id, name } of await readBusinessNames(connection.db, unknown)) partners.set(id, name)
  }

  function creatorRow({ createdBy }: RecordRow): RecordRow | null | undefined {
    return people && createdBy !== null ? rows.get(keyOf(people, createdBy)) : undefined
  }

  function partnerOf(person?: RecordRow | null): number | undefined {
    return person && person.ownerBusinessId !== args.businessId ? person.ownerBusinessId : undefined
  }

  function build(folder: FolderPlan, row: RecordRow, level: number): StoredRecord {
    const { customFields: stored = {}, ...others } = row.attributes
    const customFields = { ...stored }
    for (const id of folder.secret) delete customFields[id]
    for (const field of folder.converted) {
      const id = fieldId(field)
      if (!isEmpty(customFields[id])) {
        customFields[id] = fieldTypeOf(field).send?.(customFields[id], field, (folderId, pickedId) => pick(folderId, pickedId, level + 1))
      }
    }
    const record: StoredRecord = {
      id: row.id,
      type: row.type,
      name: row.name,
      txnDate: row.txnDate,
      creationDate: row.creationDate,
      lastModified: row.lastModified,
      ...creatorOf(row, level),
      ownerBusinessId: row.ownerBusinessId,
      attributes: { ...others, customFields },
    }
    for (const id of folder.ownValues) {
      if (others[id] !== undefined) record[id] = others[id]
      delete record.attributes![id]
    }
    origins.set(record, { folder, row })
    return record
  }

  function pick(folderId: string, id: number | string, level: number): StoredRecord {
    const folder = folderPlan(doctypes, args, folderId)
    if (!folder) return { id }
    const key = keyOf(folder, id)
    const row = rows.get(key)
    if (row && row.ownerBusinessId !== args.businessId) return { id }
    // Of another folder's record its own rights would have to tell what is shown.
    if (!row || level > wholeLevels || !isOf(folder, row)) return { id, name: row?.name ?? names.get(key) }
    const known = built.get(`${level}/${key}`)
    if (known) return known
    const record = build(folder, row, level)
    built.set(`${level}/${key}`, record)
    return record
  }

  /** Several businesses may have an "admin": who belongs to another one is shown with its name. */
  function creatorOf(record: RecordRow, level: number): Pick<StoredRecord, 'createdBy' | 'createdByUserName'> {
    const { createdBy } = record
    if (createdBy === null) return { createdBy: [] }
    if (level > 0) return { createdBy: [{ id: createdBy }] }
    const row = creatorRow(record)
    const partner = partnerOf(row)
    const name = personName(row) || undefined
    const employeeName = partner ? `${name ?? createdBy} (${partners.get(partner)})` : name
    const creator = partner ? { id: createdBy, attributes: { customFields: { employeeName } } } : pick(peopleFolder, createdBy, 1)
    return { createdBy: [creator], createdByUserName: employeeName }
  }
}

/** Many folders share a table, and each has rights of its own. */
export const isOf = ({ id, table }: FolderPlan, row: RecordRow) => table.ofContacts || row.type === id

/** Each once. */
const picksOf = (folder: FolderPlan, row: RecordRow) => [
  ...new Map([...picksIn(folder, row)].map((pick) => [pick.join('/'), pick] as const)).values(),
]

/** Who may switch his tracking off sees it by the policy of his groups. Until he does, it is on. */
async function notePolicies(db: Db, contacts: RecordRow[]) {
  const people = await db.rows<{ contactId: number; policy: string }>(
    'select contact_id as "contactId", policy from applications.tracked_people where employee_id = any($1::bigint[])',
    [contacts.flatMap(({ attributes }) => (attributes.userId ? Number(attributes.userId) : []))],
  )
  const policies = new Map(people.map(({ contactId, policy }) => [contactId, policy]))
  for (const contact of contacts) {
    const tracking = policies.get(Number(contact.id))
    const customFields = { ...(tracking === 'optional' && { gpsUserTrackingEnabled: true }), ...valuesOf(contact) }
    contact.attributes = { ...contact.attributes, tracking, customFields }
  }
}

/** The records that a row picked, as pairs of folder and id. */
export function* picksIn(folder: FolderPlan, row: RecordRow): Generator<[folderId: string, id: number | string]> {
  const values = valuesOf(row)
  for (const field of folder.converted) {
    const value = values[fieldId(field)]
    if (isEmpty(value)) continue
    if (field.type === 'recordset') yield* idsInLines(field, value)
    else yield* idsPicked(pickedFolder(field), value)
  }
}

function* idsInLines(list: FieldDef, lines: unknown): Generator<[string, number | string]> {
  if (!Array.isArray(lines)) return
  for (const column of columnsOf(list)) {
    const folderId = pickedFolder(column)
    if (!folderId && column.type !== 'recordset') continue
    for (const line of lines) {
      const value = isPlainObject(line) ? line[fieldId(column)] : undefined
      if (folderId) yield* idsPicked(folderId, value)
      else yield* idsInLines(column, value)
    }
  }
}

function* idsPicked(folderId: string, value: unknown): Generator<[string, number | string]> {
  if (!folderId) return
  for (const id of Array.isArray(value) ? value : [value]) if (typeof id === 'number' || typeof id === 'string') yield [folderId, id]
}

/** Names a record across the folders of a business. */
export const keyOf = ({ table }: FolderPlan, id: number | string) => `${table.name}/${id}`

/** Ids to read, by their table. */
class Wanted {
  private readonly tables = new Map<string, { isNamed: boolean; ids: Map<number | string, FolderPlan> }>()

  add(folder: FolderPlan, id: number | string) {
    const { name, named = false } = folder.table
    // What is no number can be the id of no numbered record.
    if (!named && !Number.isSafeInteger(id)) return
    const table = this.tables.get(name) ?? { isNamed: named, ids: new Map() }
    this.tables.set(name, table)
    table.ids.set(id, folder)
  }

  isNamed = (table: string) => this.tables.get(table)?.isNamed ?? false

  unknownIn(...known: Map<string, unknown>[]): [table: string, ids: (number | string)[]][] {
    return [...this.tables]
      .map(([name, { ids }]): [string, (number | string)[]] => [
        name,
        [...ids.keys()].filter((id) => !known.some((map) => map.has(`${name}/${id}`))),
      ])
      .filter(([, ids]) => ids.length > 0)
  }

  found(rows: Map<string, RecordRow | null>): { folder: FolderPlan; row: RecordRow }[] {
    return [...this.tables].flatMap(([name, { ids }]) =>
      [...ids].flatMap(([id, folder]) => {
        const row = rows.get(`${name}/${id}`)
        return row ? [{ folder, row }] : []
      }),
    )
  }
}
