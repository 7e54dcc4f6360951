import { openTestServer } from 'server/http/testing'
import { expect, it } from 'vitest'
import { addYears, comingYear } from './years'

it('adds the years that a list lacks when the server starts, and keeps what the business put there', async () => {
  const { system, signUp, close } = await openTestServer()
  const { businessId } = await signUp('years')
  const years = async () => {
    const tree = await system.settings.treeOf(system.db, businessId)
    return (tree.resources.datasource[businessId] as Record<string, { data: { id: string }[] }>).year.data.map(({ id }) => id)
  }
  expect(await years()).toContain(String(comingYear()))
  const data = [
    { id: '2019', label: '2019' },
    { id: '2099', label: 'Far away' },
  ]
  await system.db.rows(`update applications.settings set value = $1 where entry_id = 'year'`, [
    JSON.stringify({ id: 'year', label: 'Year', data }),
  ])
  await system.db.rows('update directory.businesses set settings_version = settings_version + 1')
  await addYears(system.db)
  expect(await years()).toEqual(['2019', '2099', ...Array.from({ length: comingYear() - 2019 }, (_, index) => String(2020 + index))])
  await close()
})
