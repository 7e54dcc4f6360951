import { afterEach, describe, expect, it, vi } from 'vitest'
import { openEmbedded } from './embedded'
import { migrate, migrations } from './migrate'
import { openPostgres } from './postgres'
import { createDatabase, testEngines } from './testing'

afterEach(() => vi.restoreAllMocks())

describe.each(testEngines)('on %s', (engine) => {
  async function openEmpty() {
    if (engine === 'embedded') return openEmbedded({})
    const { url, drop } = await createDatabase(process.env.TEST_DATABASE_URL!)
    const opened = await openPostgres(url)
    return { ...opened, close: () => opened.close().then(drop) }
  }

  it('the log names files that firms open of others with which they share no folder', async () => {
    const warn = vi.spyOn(console, 'warn').mockReturnValue()
    const opened = await openEmpty()
    await migrate(opened)
    expect(warn).not.toHaveBeenCalled()
    const { sql } = migrations().find(({ name }) => name.endsWith('-sharing'))!
    const uses = [
      { owner: 1, file: 11, of: 1 },
      { owner: 1, file: 12, of: 2 },
      { owner: 2, file: 13, of: 1 },
      { owner: 3, file: 14, of: 1 },
      { owner: 1, file: 15, of: 4 },
    ]
    // The first shares its visits with the second. The fourth has left the group that gets them.
    const partner = (of: number, groups: string[]) => JSON.stringify({ partnerBusinessId: of, customFields: { groups } })
    const visits = JSON.stringify({ txn: { view: { sharedGroups: ['buyers'] }, edit: { sharedGroups: null }, print: null } })
    await opened.transaction(async (session) => {
      await session.query(
        `insert into applications.docs (id, owner_business_id, type, attributes) values (1, 1, 'partners', $1), (2, 1, 'partners', $2)`,
        [partner(2, ['buyers']), partner(4, [])],
      )
      await session.query(
        `insert into applications.settings (owner_business_id, application, setting_type, business_id, entry_id, value)
         values (1, 'folders', 'folder', 1, 'visits', $1)`,
        [visits],
      )
      for (const { owner, file, of } of uses) {
        await session.query(
          `insert into applications.files (id, business_id, name, type, size, media_id) values ($1, $2, 'a', 'b', 1, $3)`,
          [String(file), of, file],
        )
        await session.query(`insert into applications.media_uses values ($1, 'visits', 'r7', $2)`, [owner, file])
      }
      await session.script(`drop view applications.sharing; ${sql}`)
    })
    const line = (owner: number, file: number, of: number) =>
      `Business ${owner} opens file ${file} of business ${of}, with which it shares no folder, by its record r7 in "visits".`
    expect(warn.mock.calls).toEqual([[line(1, 15, 4)], [line(3, 14, 1)]])
    await opened.close()
  })
})
