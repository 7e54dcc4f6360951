import type { System } from 'server/system'
import { logoIn } from './open-media'

/** Removes files that neither a record nor the profile of the business names. */
export async function tidyMedia({ db, files }: System) {
  await files.tidy(async (ids) => {
    const profiles = await db.rows<{ id: number; profile: Record<string, unknown> }>(
      `select file.media_id as id, setting.value as profile from applications.files as file
       join applications.settings as setting on setting.owner_business_id = file.business_id and setting.business_id = file.business_id
         and setting.application = 'resources' and setting.setting_type = 'profile' and setting.entry_id = 'profile'
       where file.media_id = any($1::bigint[])`,
      [ids],
    )
    return new Set(profiles.flatMap(({ id, profile }) => (logoIn(profile) === id ? id : [])))
  })
}
