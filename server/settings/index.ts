import { esiPolicies } from 'core/brxl/extensions/esi-rates'
import type { BusinessSettings } from 'core/lib/vyx-doctypes'
import { frozen } from 'core/utils/vyx-utility/frozen'
import { partnerEnvOf } from 'server/accounts/environment'
import type { Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'
import { sharedPart } from './shared-folders'
import { entryOf, folderKey, profileKey, withEntry, withValueAt } from './tree'

/** The settings of all businesses. A tree is frozen: the same version is the same object. */
export interface Settings {
  /** The whole tree of a business. Who knows the version from `directory.businesses` saves a query. */
  treeOf(db: Db, businessId: number, version?: number): Promise<BusinessSettings>
  /** What another business shares with the caller; nothing when it shares nothing. */
  sharedTree(db: Db, ownerBusinessId: number, session: Session): Promise<BusinessSettings | undefined>
  /** Spares the reading of a version that was just written. */
  keep(businessId: number, version: number, tree: BusinessSettings): void
}

/** What a business decides about a folder that it has taken from another. */
export interface TakenFolder {
  enabled?: boolean
  displayOrder?: number
}

interface Entry {
  application: string
  type: string
  businessId: number
  id: string
  value: unknown
}

const keptTrees = 100
const noSettings: BusinessSettings = Object.freeze({})

export function createSettings(): Settings {
  /** The longest unused first. */
  const trees = new Map<number, { version: number; tree: BusinessSettings }>()

  return {
    async treeOf(db, businessId, version) {
      const current = version ?? (await versionOf(db, businessId))
      if (current === undefined) return noSettings
      const known = kept(businessId, current)
      if (known) return known
      const tree = frozen(await readTree(db, businessId))
      // Who was faster has the tree for which the core keeps its work.
      return kept(businessId, current) ?? keep(businessId, current, tree)
    },
    async sharedTree(db, ownerBusinessId, { businessId, settingsVersion }) {
      if (businessId === undefined) return undefined
      const shared = await sharedBy(db, ownerBusinessId, businessId)
      return shared && withSwitches(shared, ownerBusinessId, await this.treeOf(db, businessId, settingsVersion))
    },
    keep,
  }

  function kept(businessId: number, version: number): BusinessSettings | undefined {
    const known = trees.get(businessId)
    return known?.version === version ? keep(businessId, version, known.tree) : undefined
  }

  function keep(businessId: number, version: number, tree: BusinessSettings): BusinessSettings {
    trees.delete(businessId)
    trees.set(businessId, { version, tree: frozen(tree) })
    if (trees.size > keptTrees) trees.delete(trees.keys().next().value!)
    return tree
  }

  /** The business's own entries, its groups, the policies by which forms compute, and the folders that it has taken as their owners share them now. */
  async function readTree(db: Db, businessId: number): Promise<BusinessSettings> {
    const entries = await readEntries(db, businessId)
    const of = (owner: number) => entries.filter((entry) => entry.businessId === owner)
    const owners = new Set(entries.map((entry) => entry.businessId))
    owners.delete(businessId)
    let tree = withValueAt(treeFrom(of(businessId)), ['groups', 'groups', 'list'], await groupIds(db, businessId)) as BusinessSettings
    const policies = await readPolicies(db, businessId)
    tree = withValueAt(tree, ['resources', 'policy', String(businessId)], policies) as BusinessSettings
    for (const owner of owners) tree = withTaken(tree, owner, of(owner), await sharedBy(db, owner, businessId))
    return tree
  }

  async function sharedBy(db: Db, owner: number, businessId: number): Promise<BusinessSettings | undefined> {
    const version = owner === businessId ? undefined : await versionOf(db, owner)
    const partner = version !== undefined && (await partnerEnvOf(db, owner, businessId))
    if (!partner) return undefined
    const tree = kept(owner, version) ?? treeFrom((await readEntries(db, owner)).filter((entry) => entry.businessId === owner))
    return sharedPart(tree, owner, partner.groups ?? [])
  }
}

/** None for a business that does not exist or is closed. */
async function versionOf(db: Db, businessId: number): Promise<number | undefined> {
  const [row] = await db.rows<{ version: number }>(
    'select settings_version as version from directory.businesses where id = $1 and not disabled',
    [businessId],
  )
  return row?.version
}

function readEntries(db: Db, businessId: number): Promise<Entry[]> {
  return db.rows<Entry>(
    `select application, setting_type as type, business_id as "businessId", entry_id as id, value
     from applications.settings where owner_business_id = $1 order by position, entry_id`,
    [businessId],
  )
}

/** Conditions offer the groups of the business by their ids. */
async function groupIds(db: Db, businessId: number): Promise<string[]> {
  const groups = await db.rows<{ id: string }>(
    'select id from applications.groups where owner_business_id = $1 and deleted_at is null order by creation_date, id',
    [businessId],
  )
  return groups.map(({ id }) => id)
}

/** Of several with one name the newest counts. */
async function readPolicies(db: Db, businessId: number): Promise<Record<string, string | null>> {
  const policies = await db.rows<{ name: string; definition: string | null }>(
    `select name, attributes #>> '{customFields,definition}' as definition from applications.docs
     where owner_business_id = $1 and type = 'businesspolicy' and name = any($2) and deleted_at is null order by id`,
    [businessId, esiPolicies],
  )
  return Object.fromEntries(policies.map(({ name, definition }) => [name, definition]))
}

function treeFrom(entries: Entry[]): BusinessSettings {
  const tree: Record<string, Record<string, Record<string, Record<string, unknown>>>> = {}
  for (const { application, type, businessId, id, value } of entries) {
    tree[application] ??= {}
    tree[application][type] ??= {}
    tree[application][type][businessId] ??= {}
    tree[application][type][businessId][id] = value
  }
  return tree
}

/** Only what the owner still shares is there. */
function withTaken(tree: BusinessSettings, owner: number, taken: Entry[], shared?: BusinessSettings): BusinessSettings {
  const rows = taken.flatMap(({ id, value }) => {
    const row = shared && entryOf(shared, folderKey(owner, id))
    return row ? [[id, takenRow(row, value as TakenFolder)] as const] : []
  })
  if (rows.length === 0) return tree
  const profile = profileKey(owner)
  const named = withEntry(tree, profile, entryOf(shared!, profile))
  return rows.reduce((changed, [id, row]) => withEntry(changed, folderKey(owner, id), row), named)
}

/** A folder that the owner has switched off stays off. */
const takenRow = (row: Record<string, unknown>, { enabled = true, displayOrder }: TakenFolder) => ({
  ...row,
  enabled: Boolean(row.enabled) && enabled,
  canDisable: true,
  displayOrder,
})

/** The shared folders as the partner has set them for himself. */
function withSwitches(shared: BusinessSettings, owner: number, own: BusinessSettings): BusinessSettings {
  const folders = Object.keys(shared.folders.folder[owner] as object)
  return folders.reduce((tree, id) => {
    const taken = entryOf(own, folderKey(owner, id))
    return taken ? withEntry(tree, folderKey(owner, id), taken) : tree
  }, shared)
}
