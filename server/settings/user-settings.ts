import type { Db } from 'server/db'
import { settingsPath } from './settings-path'
import { withValueAt } from './tree'

/** Writes the own settings of a user. Their paths begin at the top; undefined deletes. */
export function changeUserSettings(db: Db, userId: number, edits: [path: string, value: unknown][]) {
  return db.transaction(async (transaction) => {
    const [user] = await transaction.rows<{ usettings: Record<string, unknown> }>(
      'select usettings from directory.users where id = $1 for no key update',
      [userId],
    )
    const changed = edits.reduce((settings, [path, value]) => withValueAt(settings, settingsPath(path), value), user.usettings)
    await transaction.rows('update directory.users set usettings = $2 where id = $1', [userId, JSON.stringify(changed)])
  })
}
