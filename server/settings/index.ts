import type { BusinessSettings } from 'core/lib/vyx-doctypes'
import type { Session } from 'server/accounts/sessions'
import type { Db } from 'server/db'

/** The settings of all businesses. A tree is frozen: the same version is the same object. */
export interface Settings {
  /** The whole tree of a business. Who knows the version from `directory.businesses` saves a query. */
  treeOf(db: Db, businessId: number, version?: number): Promise<BusinessSettings>
  /** What another business shares with the caller; nothing when it shares nothing. */
  sharedTree(db: Db, ownerBusinessId: number, session: Session): Promise<BusinessSettings | undefined>
}

interface Entry {
  application: string
  type: string
  business: string
  id: string
  value: unknown
}

export function createSettings(): Settings {
  const trees = new Map<number, { version: number; tree: BusinessSettings }>()

  return {
    async treeOf(db, businessId, version) {
      const current = version ?? (await versionOf(db, businessId))
      const known = trees.get(businessId)
      if (known?.version === current) return known.tree
      const tree = freeze(await readTree(db, businessId))
      trees.set(businessId, { version: current, tree })
      return tree
    },
    async sharedTree() {
      return undefined
    },
  }
}

async function versionOf(db: Db, businessId: number): Promise<number> {
  const [row] = await db.rows<{ version: number }>('select settings_version as version from directory.businesses where id = $1', [
    businessId,
  ])
  return row?.version ?? 0
}

async function readTree(db: Db, businessId: number): Promise<BusinessSettings> {
  const entries = await db.rows<Entry>(
    `select application, setting_type as type, business_id::text as business, entry_id as id, value
     from applications.settings where owner_business_id = $1 order by position, entry_id`,
    [businessId],
  )
  const tree: Record<string, Record<string, Record<string, Record<string, unknown>>>> = {}
  for (const { application, type, business, id, value } of entries) {
    tree[application] ??= {}
    tree[application][type] ??= {}
    tree[application][type][business] ??= {}
    tree[application][type][business][id] = value
  }
  return tree
}

function freeze<Value>(value: Value): Value {
  if (typeof value === 'object' && value !== null) Object.values(value).forEach(freeze)
  return Object.freeze(value)
}
