/**
 * A firm's records, for what the server does by itself. Whoever calls has tested the right: none is asked for here.
 *
 *     const firm = firmOf(txn)
 *     const [contract] = await firm.find('contracts', rule`name == ${name}`)
 *     await firm.create('invoices', { contractId: contract.id })
 */
import { type TxnPlan, txnPlan } from 'core/brxl/components/txns/txn-plan'
import type { FieldsOf, FolderId, RecordOf } from 'core/brxl/records'
import type { DoctypeArgs } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { brixelText, quotedText } from 'expressions/parse'
import type { Db } from 'server/db'
import { type Folder, ownFolder } from 'server/records/folder'
import { fieldId } from 'server/records/folder-plan'
import { createRecordStore, type RecordStore } from 'server/records/record-store'
import { booleanCondition } from 'server/records/rights'
import type { StoredRecord } from 'server/records/stored-record'
import { isOfFolder, type RecordRow, recordColumns } from 'server/records/tables'
import { Refusal } from 'server/refusal'
import { entryOf, profileKey } from 'server/settings/tree'
import type { System } from 'server/system'
import { hasPasswords } from './input'
import { createRecord, deleteRecords, editRecords, type Given } from './record-changes'
import type { RecordRun, TxnRun } from './txn-run'

export interface Firm {
  timezone: string
  /** For tables that hold no records, such as positions. */
  db: Db
  /** The profile of the business as a record: it has the fields of a partner. */
  businessRow: StoredRecord
  /** The records for which a rule holds, the oldest first, with those that they picked. Locked ones nobody else changes meanwhile. */
  find<Id extends FolderId>(folder: Id, rule?: string, locked?: 'locked'): Promise<RecordOf<Id>[]>
  /** Those of them that picked one of a few records in a field. The index knows these, however many records the firm has. */
  findPicking<Id extends FolderId>(folder: Id, picker: string, ids: number[], rule: string, locked?: 'locked'): Promise<RecordOf<Id>[]>
  /** Only their ids, or those of the records that they picked in a field: for what concerns thousands. */
  findIds(folder: FolderId, rule: string, picker?: string): Promise<number[]>
  /** The steps that a form takes: defaults, computed fields, numbers, constraints. */
  create<Id extends FolderId>(folder: Id, values: FieldsOf<Id>, given?: Given): Promise<RecordOf<Id>>
  /** Also fields that are locked for people. */
  edit<Id extends FolderId>(folder: Id, records: RecordOf<Id>[], values: FieldsOf<Id>, given?: Given): Promise<RecordOf<Id>[]>
  remove<Id extends FolderId>(folder: Id, records: RecordOf<Id>[]): Promise<void>
}

type Value = string | number | boolean | null | (number | string)[]

/** A rule with values in it, each quoted: rule`name == ${name} and dateOfJoining < date(${'2024-01-31'})`. */
export function rule(texts: TemplateStringsArray, ...values: Value[]): string {
  return texts.reduce((text, next, index) => text + quoted(values[index - 1], /\b(date|interval)\($/.test(text)) + next)
}

function quoted(value: Value, isDate: boolean): string {
  if (typeof value === 'string') return isDate ? quotedText(value) : brixelText(value)
  return Array.isArray(value) ? JSON.stringify(value) : String(value)
}

/** Inside of a transaction that somebody runs. Who answers an invitation is no part of the firm yet: use `system.inFirm`. */
export function firmOf({ system, db, session, folder, store }: TxnRun): Firm {
  return openFirm({ system, db, store, args: { ...folder.args, shared: false }, createdBy: session.userId })
}

export interface Author {
  createdBy: number
  /** A transaction that the work belongs to. Without one it has its own. */
  db?: Db
}

/** Work of the server by itself: hourly jobs, uploads, runs. All of it is one database transaction. */
export async function inFirm<Result>(
  system: System,
  businessId: number,
  work: (firm: Firm) => Promise<Result>,
  { createdBy, db = system.db }: Author,
): Promise<Result> {
  const [business] = await db.rows<{ timezone: string }>('select timezone from directory.businesses where id = $1', [businessId])
  const timezone = business?.timezone
  const run = async (transaction: Db) => {
    const env = { userId: createdBy, employeeId: createdBy, businessId, groups: ['admin'], role: [], timezone }
    const args = { businessId, env, shared: false, bsettings: await system.settings.treeOf(transaction, businessId) }
    const store = createRecordStore(system, args, { db: transaction })
    const result = await work(openFirm({ system, db: transaction, store, args, createdBy }))
    await store.flush()
    await store.sequences.write()
    return result
  }
  return db.transaction(run, { timezone })
}

interface Premises {
  system: System
  db: Db
  store: RecordStore
  args: DoctypeArgs
  createdBy: number
}

/** `values` are those of `columns` and `condition`, from $4 on. */
interface RowQuery {
  columns?: string
  condition?: string
  values?: unknown[]
  isLocked?: boolean
}

function openFirm({ system, db, store, args, createdBy }: Premises): Firm {
  const { doctypes } = system
  const opened = new Map<string, Folder>()

  return {
    timezone: args.env?.timezone ?? '',
    db,
    businessRow: businessRowOf(args),
    find: (folderId, text, isLocked) => readWhole(folderId, text, { isLocked: isLocked === 'locked' }),
    findPicking: (folderId, picker, ids, text, isLocked) =>
      readWhole(folderId, text, {
        isLocked: isLocked === 'locked',
        condition: 'attributes @> any($4::text[]::jsonb[])',
        values: [ids.map((id) => JSON.stringify({ customFields: { [picker]: [id] } }))],
      }),
    async findIds(folderId, text, picker) {
      await store.flush()
      const folder = folderNamed(folderId)
      const rows = picker
        ? await readRows<{ id: number[] }>(folder, text, { columns: `attributes -> 'customFields' -> $4::text as id`, values: [picker] })
        : await readRows<{ id: number }>(folder, text, { columns: 'id' })
      return [...new Set(rows.flatMap(({ id }) => id ?? []))]
    },
    async create<Id extends FolderId>(folderId: Id, values: FieldsOf<Id>, given?: Given) {
      const [created] = await createRecord(ownWork(folderId, 'create', [], values), { createdBy, ...given })
      return created as RecordOf<Id>
    },
    async edit<Id extends FolderId>(folderId: Id, records: RecordOf<Id>[], values: FieldsOf<Id>, given?: Given) {
      if (!records.length) return []
      return (await editRecords(ownWork(folderId, 'edit', await locked(folderId, records), values), given)) as RecordOf<Id>[]
    },
    async remove(folderId, records) {
      if (records.length) await deleteRecords(ownWork(folderId, 'delete', await locked(folderId, records)))
    },
  }

  function folderNamed(id: string): Folder {
    const folder = opened.get(id) ?? ownFolder(doctypes, args, id)
    if (!folder) throw new Refusal(422, `This business has no folder "${id}".`)
    opened.set(id, folder)
    return folder
  }

  async function readWhole<Id extends FolderId>(folderId: Id, text?: string, query?: RowQuery): Promise<RecordOf<Id>[]> {
    const folder = folderNamed(folderId)
    await store.flush()
    const rows = await readRows<RecordRow>(folder, text, query)
    await store.records.follow(folder, rows)
    return rows.map((row) => store.records.whole(folder, row) as RecordOf<Id>)
  }

  function readRows<Row>(
    { id, table }: Folder,
    text?: string,
    { columns = recordColumns, condition, values = [], isLocked = false }: RowQuery = {},
  ): Promise<Row[]> {
    const conditions = ['owner_business_id = $2', 'deleted_at is null', isOfFolder(table, '$3')]
    if (condition) conditions.push(condition)
    if (text) conditions.push(`(${booleanCondition(doctypes, args, id, text)})`)
    const { userId, groups, role } = args.env ?? {}
    return db.rows<Row>(
      `select ${columns} from ${table.name}, (select $1::jsonb as env) as caller
       where ${conditions.join(' and ')} order by ${table.named ? 'creation_date, id' : 'id'}
       ${isLocked ? `for update of ${table.name.replace(/^.*\./, '')}` : ''}`,
      [JSON.stringify({ employee: { id: userId, groups, role } }), args.businessId, id, ...values],
    )
  }

  /** As they are now, and as nobody else can change them until the work is done. */
  async function locked(folderId: string, records: { id: number | string }[]): Promise<StoredRecord[]> {
    const folder = folderNamed(folderId)
    const rows = await store.lock(
      folder,
      records.map(({ id }) => id),
    )
    if (rows.length < records.length) throw new Refusal(422, `A record of "${folder.label}" does not exist any more.`)
    await store.records.follow(folder, rows)
    return rows.map((row) => store.records.whole(folder, row))
  }

  function ownWork(folderId: string, txnId: string, records: StoredRecord[], values: Record<string, unknown> = {}): RecordRun {
    const folder = folderNamed(folderId)
    const { actions, assigned = [] } = txnPlan(doctypes, folder, txnId) ?? {}
    const plan: TxnPlan = { txnId, label: txnId, actions, assigned, takesForm: true, isStep: false, doesMore: false }
    const input = inputOf(folder, values)
    if (hasPasswords(folder, input)) throw new Error(`A password for "${folder.label}" has to be hashed before it is stored.`)
    return { system, db, folder, txnId, records, input, plan, store }
  }
}

function businessRowOf({ businessId, bsettings = {} }: DoctypeArgs): StoredRecord {
  const id = Number(businessId)
  const profile = entryOf(bsettings, profileKey(id)) ?? {}
  return { id, name: profile.name as string, attributes: { customFields: profile } }
}

/** Values as a form sends them, each where its field lies. */
function inputOf({ fields }: Folder, values: Record<string, unknown>): Record<string, unknown> {
  const paths = new Map(fields.map((field) => [fieldId(field), fieldPath(field)]))
  const input = {}
  for (const [id, value] of Object.entries(values)) {
    vyxUtility.setObjectValueByKey(input, paths.get(id) ?? `attributes.customFields.${id}`, value)
  }
  return input
}
