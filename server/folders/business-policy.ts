/** Forms compute by some of these records, so the settings that they load carry them. */
import { raiseVersion } from 'server/settings/change'
import type { FolderWork } from './folder-work'

export const businessPolicy: FolderWork = {
  async written({ db, businessId }) {
    await raiseVersion(db, businessId)
    return false
  },
  plain: true,
}
