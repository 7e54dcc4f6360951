import { Refusal } from 'server/refusal'
import type { Change } from './change'
import { settingsPath } from './settings-path'
import { entriesOf } from './tree'

/** Switches modules and folders by the paths of their switches. */
export function applySwitches(change: Change, switches: Record<string, boolean>) {
  for (const [path, enabled] of Object.entries(switches)) {
    const [application, type, , id] = settingsPath(path)
    const key = { application, type, businessId: change.businessId, id }
    change.write(key, { ...change.read<object>(key), enabled })
  }
}

/** Switches modules and the folders that follow them. One module stays on. */
export function applyModules(change: Change, switches: Record<string, boolean>) {
  applySwitches(change, switches)
  const containers = entriesOf<{ id: string; displayOrder?: number }>(change.before.bsettings!, {
    application: 'folders',
    type: 'folderContainer',
    businessId: change.businessId,
  })
  const modules = Object.values(containers).filter(({ displayOrder }) => displayOrder !== undefined)
  const isOn = ({ id }: { id: string }) =>
    change.read<{ enabled?: boolean }>({ application: 'folders', type: 'folderContainer', businessId: change.businessId, id })?.enabled
  if (!modules.some(isOn)) throw new Refusal(422, 'One module has to stay on.')
}
