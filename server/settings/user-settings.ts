import type { Db } from 'server/db'
import { Refusal } from 'server/refusal'
import { settingsPath } from './settings-path'
import { withValueAt } from './tree'

/** They are read whole whenever the app starts. */
const mostLetters = 1_000_000

/** Writes the own settings of a user. Their paths begin at the top; undefined deletes. */
export function changeUserSettings(db: Db, userId: number, edits: [path: string, value: unknown][]) {
  return db.transaction(async (transaction) => {
    const [user] = await transaction.rows<{ usettings: Record<string, unknown> }>(
      'select usettings from directory.users where id = $1 for no key update',
      [userId],
    )
    const changed = edits.reduce((settings, [path, value]) => withValueAt(settings, settingsPath(path), value), user.usettings)
    const text = JSON.stringify(changed)
    const isAdded = edits.some(([, value]) => value !== undefined)
    if (isAdded && text.length > mostLetters) throw new Refusal(422, 'Your own settings take too much room. Please delete some first.')
    await transaction.rows('update directory.users set usettings = $2 where id = $1', [userId, text])
  })
}
