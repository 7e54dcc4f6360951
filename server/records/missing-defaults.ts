import type { System } from 'server/system'
import { ownFolder } from './folder'
import { fieldId, isCustom } from './folder-plan'
import { storedResult } from './values'

const mark = JSON.stringify({ lacksDefaults: true })

/** Gives records that were marked as made without them the defaults of their folder. What is set stays. */
export async function giveMissingDefaults(system: System) {
  const folders = await system.db.rows<{ businessId: number; id: string }>(
    'select distinct owner_business_id as "businessId", type as id from applications.docs where attributes @> $1',
    [mark],
  )
  for (const { businessId, id } of folders) {
    await fillFolder(system, businessId, id).catch((failure: Error) => console.error(`${id} of ${businessId} lack defaults:`, failure))
  }
}

async function fillFolder({ db, doctypes, settings }: System, businessId: number, id: string) {
  const folder = ownFolder(doctypes, { businessId, bsettings: await settings.treeOf(db, businessId) }, id)
  if (!folder) return
  const defaults = folder.fields
    .filter(isCustom)
    .map((field) => [fieldId(field), storedResult(field, field.defaults, folder.values)])
    .filter(([, value]) => value !== undefined)
  await db.rows(
    `update applications.docs
     set attributes = (attributes - 'lacksDefaults') || jsonb_build_object('customFields', $3::jsonb || (attributes -> 'customFields'))
     where owner_business_id = $1 and type = $2 and attributes @> $4`,
    [businessId, id, JSON.stringify(Object.fromEntries(defaults)), mark],
  )
}
