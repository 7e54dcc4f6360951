/** Lists of years grow with the time. */
import { type DataSourceDef, yearSources } from 'core/lib/vyx-doctypes'
import type { Db } from 'server/db'
import { lockSettings, raiseVersion, storeEntries } from './change'

export const comingYear = () => new Date().getFullYear() + 1

/** Adds the missing years to the lists of all businesses. */
export async function addYears(db: Db) {
  const lists = await readLists(db)
  const businesses = [...new Set(lists.map(({ businessId }) => businessId))]
  for (const id of businesses) {
    if (missingYears(lists, id).length > 0) await db.transaction((transaction) => addYearsTo(transaction, id))
  }
}

interface YearList {
  businessId: number
  id: string
  value: DataSourceDef
}

/** Read again under the lock: another server may be starting too, or an administrator changes the list. */
async function addYearsTo(db: Db, businessId: number) {
  await lockSettings(db, businessId)
  const sources = missingYears(await readLists(db, businessId), businessId)
  if (sources.length === 0) return
  const key = { application: 'resources', type: 'datasource', businessId }
  await storeEntries(
    db,
    businessId,
    sources.map((source) => ({ ...key, id: source.id!, value: source })),
  )
  await raiseVersion(db, businessId)
}

function readLists(db: Db, businessId?: number): Promise<YearList[]> {
  return db.rows<YearList>(
    `select owner_business_id as "businessId", entry_id as id, value from applications.settings
     where application = 'resources' and setting_type = 'datasource' and entry_id in ('year', 'arrearYear')
       and owner_business_id = business_id and ($1::bigint is null or owner_business_id = $1)`,
    [businessId ?? null],
  )
}

function missingYears(lists: YearList[], businessId: number): DataSourceDef[] {
  const own = lists.filter((list) => list.businessId === businessId).map(({ id, value }) => [id, value])
  const bsettings = { resources: { datasource: { [businessId]: Object.fromEntries(own) } } }
  return yearSources({ businessId, bsettings })(comingYear())
}
