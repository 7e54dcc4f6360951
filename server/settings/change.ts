/**
 * One change of a business's settings: it is made on a copy of the tree, tried, and stored as a whole. Changes of one business
 * wait for each other.
 */
import { type BusinessSettings, type DoctypeArgs, type FolderRow, folderReferences } from 'core/lib/vyx-doctypes'
import { frozen } from 'core/utils/vyx-utility/frozen'
import { businessOf, type Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import { type AfterCommit, storeAndFollow } from 'server/db/after-commit'
import { patiently } from 'server/db/patience'
import { ruleBudget } from 'server/records/rule-budget'
import { Refusal } from 'server/refusal'
import type { System } from 'server/system'
import type { TakenFolder } from '.'
import { fieldsOf } from './shared-folders'
import { followFields } from './stored-values'
import { type EntryKey, entryOf, folderKey, foldersOf, withEntry } from './tree'
import { refuseBrokenFolder, refuseUnknownNames } from './trial'

/** The settings of a business as the app holds them. */
export interface BusinessEnvRow {
  id: number
  bsettings: BusinessSettings
  /** Goes up with each change of the settings, also of what partners share. */
  settingsVersion: number
}

export interface Change {
  system: System
  session: Session
  /** The transaction of the change. */
  db: Db
  businessId: number
  /** The settings as they were. */
  before: DoctypeArgs
  read<Value>(key: EntryKey): Value | undefined
  /** Undefined takes the entry out. */
  write(key: EntryKey, value: unknown): void
  /** What the business decides about a folder of another. Undefined gives the folder back. */
  writeTaken(owner: number, folderId: string, value: TakenFolder | undefined): void
  /** For what follows once the settings are stored, still in the same transaction. */
  afterwards(work: () => Promise<unknown>): void
  afterCommit: AfterCommit
}

type Work = (change: Change) => void | Promise<void>

/** Answers the settings as they are afterwards. */
export function changeSettings(system: System, session: Session, work: Work): Promise<BusinessEnvRow> {
  const businessId = businessOf(session)
  return storeAndFollow(system.db, async (transaction, afterCommit) => {
    let version = await lockSettings(transaction, businessId)
    const old = await system.settings.treeOf(transaction, businessId, version)
    const budget = ruleBudget()
    const argsOf = (bsettings: BusinessSettings): DoctypeArgs => ({ businessId, env: session.env, bsettings, shared: false, budget })
    const touched = new Map<string, EntryKey>()
    const taken: (EntryKey & { value: unknown })[] = []
    const followers: (() => Promise<unknown>)[] = []
    let tree = old
    const change: Change = {
      system,
      session,
      db: transaction,
      businessId,
      before: argsOf(old),
      read: (key) => entryOf(tree, key),
      write(key, value) {
        tree = withEntry(tree, key, value)
        touched.set(JSON.stringify(key), key)
      },
      writeTaken: (owner, id, value) => taken.push({ ...folderKey(owner, id), value }),
      afterwards: (follow) => followers.push(follow),
      afterCommit,
    }

    await work(change)
    const sources = [...touched.values()].filter(({ type }) => type === 'datasource').map(({ id }) => id)
    const differs = folderComparison(old, tree, businessId)
    const withSource = foldersWithSource(tree, businessId, sources)
    const withFields = [...new Set([...differs('customField'), ...withSource])]
    // It may rewrite all records of a large folder.
    await patiently(() => followFields(change, argsOf(frozen(tree)), withFields, sources))
    if (withFields.length > 0) storeReferences(change, folderReferences(system.doctypes, argsOf(frozen(tree)), withFields))
    for (const id of new Set([...differs(...definingKeys), ...withSource])) {
      refuseBrokenFolder(system.doctypes, argsOf(frozen(tree)), id)
      refuseUnknownNames(system.doctypes, change.before, argsOf(tree), id)
    }

    const entries = [...touched.values()].map((key) => ({ ...key, value: entryOf(tree, key) }))
    if (entries.length > 0) {
      await storeEntries(transaction, businessId, entries)
      await refuseTooMuch(
        transaction,
        businessId,
        entries.filter((entry) => lettersIn(entry.value) > lettersIn(entryOf(old, entry))),
      )
      version = await raiseVersion(transaction, businessId)
      system.settings.keep(businessId, version, tree)
      if (entries.some(({ type }) => visibleToPartners.includes(type))) await raiseTakers(transaction, businessId)
    }
    if (taken.length > 0) {
      await storeEntries(transaction, businessId, taken)
      version = await raiseVersion(transaction, businessId)
      tree = await system.settings.treeOf(transaction, businessId, version)
    }
    for (const follow of followers) await follow()
    return { id: businessId, bsettings: tree, settingsVersion: version }
  })
}

/** Keys of a folder row whose texts are compiled. */
const definingKeys = ['templateId', 'constraints', 'customField', 'txn'] as const

const visibleToPartners = ['folder', 'datasource', 'profile']

/** Locks the settings of a business, and those of the businesses that have taken a folder of it, always in the same order. */
export async function lockSettings(db: Db, businessId: number): Promise<number> {
  const locked = await db.rows<{ id: number; version: number }>(
    `select id, settings_version as version from directory.businesses
     where id = $1 or id in (select owner_business_id from applications.settings where business_id = $1 and owner_business_id <> $1)
     order by id for no key update`,
    [businessId],
  )
  return locked.find(({ id }) => id === businessId)!.version
}

/** Versions come from a sequence: one that was taken back with its transaction never names other settings. */
export async function raiseVersion(db: Db, businessId: number): Promise<number> {
  const [{ version }] = await db.rows<{ version: number }>(
    `update directory.businesses set settings_version = nextval('applications.ids') where id = $1 returning settings_version as version`,
    [businessId],
  )
  return version
}

/** The settings of those who have taken a folder are made anew from what the business shares with them now. */
export async function raiseTakers(db: Db, owner: number) {
  await db.rows(
    `update directory.businesses set settings_version = nextval('applications.ids')
     where id in (select owner_business_id from applications.settings where business_id = $1 and owner_business_id <> $1)`,
    [owner],
  )
}

/** In letters. All people of a business load all of its settings, and each of them may keep views there. */
const mostRoom = { views: 1_000_000, settings: 20_000_000 }

const lettersIn = (value: unknown) => JSON.stringify(value)?.length ?? 0

/** Only what has `grown` counts: a firm that had more before there was a limit goes on. */
async function refuseTooMuch(db: Db, businessId: number, grown: EntryKey[]) {
  const kinds = new Set(grown.map(({ type }) => (type === 'filter' ? 'views' : 'settings')))
  if (kinds.size === 0) return
  const [room] = await db.rows<typeof mostRoom>(
    `select coalesce(sum(length(value::text)) filter (where setting_type <> 'filter'), 0) as settings,
       coalesce(sum(length(value::text)) filter (where setting_type = 'filter'), 0) as views
     from applications.settings where owner_business_id = $1`,
    [businessId],
  )
  for (const kind of kinds) {
    if (room[kind] > mostRoom[kind]) throw new Refusal(422, `The ${kind} of your business take too much room. Please delete some first.`)
  }
}

/** Undefined values are taken out. New entries come last. */
export async function storeEntries(db: Db, owner: number, entries: (EntryKey & { value: unknown })[]) {
  const [kept, removed] = [true, false].map((stays) => entries.filter(({ value }) => (value !== undefined) === stays))
  if (kept.length > 0) {
    await db.rows(
      `insert into applications.settings (owner_business_id, application, setting_type, business_id, entry_id, position, value)
       select $1, e.application, e.type, e."businessId", e.id, n + coalesce(
         (select max(position) from applications.settings where owner_business_id = $1), 0), e.value
       from json_array_elements($2::json) with ordinality as list (entry, n),
         json_to_record(entry) as e (application text, type text, "businessId" bigint, id text, value json)
       on conflict (owner_business_id, application, setting_type, business_id, entry_id) do update set value = excluded.value`,
      [owner, JSON.stringify(kept)],
    )
  }
  if (removed.length > 0) {
    await db.rows(
      `delete from applications.settings s using jsonb_to_recordset($2::jsonb) as e (application text, type text, "businessId" bigint, id text)
       where s.owner_business_id = $1 and s.application = e.application and s.setting_type = e.type
         and s.business_id = e."businessId" and s.entry_id = e.id`,
      [owner, JSON.stringify(removed)],
    )
  }
}

/** The folders whose rows have another value under one of the keys. What was not changed is still the same object. */
function folderComparison(old: BusinessSettings, tree: BusinessSettings, businessId: number) {
  const [before, after] = [old, tree].map((each) => foldersOf(each, businessId))
  return (...keys: (typeof definingKeys)[number][]) =>
    Object.keys(after).filter((id) => keys.some((key) => after[id][key] !== before[id]?.[key]))
}

function foldersWithSource(tree: BusinessSettings, businessId: number, sources: string[]): string[] {
  if (sources.length === 0) return []
  const folders = foldersOf(tree, businessId)
  return Object.keys(folders).filter((id) => fieldsOf(folders[id]).some(({ datasource }) => sources.includes(String(datasource))))
}

/** Lists expand references by what the folder rows say about them. */
function storeReferences({ businessId, read, write }: Change, references: ReturnType<typeof folderReferences>) {
  for (const [id, found] of Object.entries(references)) {
    const key = folderKey(businessId, id)
    const row = read<FolderRow>(key)!
    const { referencePaths, referencedBy } = row
    if (JSON.stringify({ referencePaths, referencedBy }) !== JSON.stringify(found)) write(key, { ...row, ...found })
  }
}
