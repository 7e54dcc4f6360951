/** The context of an administrator in a business that has just been made. */
import type { DoctypeArgs } from 'core/lib/vyx-doctypes'
import { getDataSources } from '../templates/folders/resources'
import { starterFolders } from '../templates/folders/starter-folders'
import { frozen } from './business'

export const businessId = 42

const env = { employeeId: 5, groups: ['admin', 'team'], timezone: '+05:30' }

export function newBusinessArgs(): DoctypeArgs {
  const byId = <Entry extends { id?: string }>(entries: Entry[]) => Object.fromEntries(entries.map((entry) => [entry.id, entry]))
  const bsettings = {
    folders: { folder: { [businessId]: byId(starterFolders().map(({ config }) => config)) } },
    resources: { datasource: { [businessId]: byId(getDataSources({})({ doctypeId: '' })) } },
  }
  return { businessId, env, bsettings: frozen(bsettings) }
}
