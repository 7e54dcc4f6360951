import type { Db } from 'server/db'

export interface NamedBusiness {
  id: number
  handle: string
  /** As its profile says, or the handle. */
  name: string
}

export function readBusinessNames(db: Db, ids: number[]): Promise<NamedBusiness[]> {
  return db.rows<NamedBusiness>(
    `select b.id, b.handle, coalesce(s.value #>> '{name}', b.handle) as name
     from directory.businesses b left join applications.settings s
       on s.owner_business_id = b.id and s.business_id = b.id and s.setting_type = 'profile' where b.id = any($1::bigint[])`,
    [ids],
  )
}
