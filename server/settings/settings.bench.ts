import { openTestServer } from 'server/http/testing'
import { bench, describe } from 'vitest'

const { system, signUp } = await openTestServer()
const boss = await signUp('measured')
const { businessId } = boss
// Three hundred folders, all with the fields of the leaves.
await system.db.rows(
  `insert into applications.settings (owner_business_id, application, setting_type, business_id, entry_id, position, value)
   select owner_business_id, application, setting_type, business_id, entry_id || n, position, value
   from applications.settings, generate_series(1, 265) as n where setting_type = 'folder' and entry_id = 'leaves'`,
)
await system.db.rows("update directory.businesses set settings_version = nextval('applications.ids')")

describe('one edit of the settings of a business with 300 folders', () => {
  const place = `folders.folder.${businessId}.leaves`
  let count = 0
  const write = async (path: string, value: unknown) => {
    const { status, body } = await boss.post('/settings/applyTransaction', { txnId: 'edit', userInput: { edits: { [path]: value } } })
    if (status !== 200) throw new Error(body.message)
  }
  bench('a field', () => write(`${place}.customField.remark`, { id: 'remark', type: 'text', label: `Remark ${++count}` }))
  bench('a switch', () => write(`${place}.enabled`, ++count % 2 === 0))
  bench('the answer alone, which is the whole tree', async () => void (await boss.post('/shells/business-env-list', {})))
  bench('a bare update of the entry', async () => {
    await system.db.rows(
      `update applications.settings set value = value where owner_business_id = $1 and application = 'folders'
         and setting_type = 'folder' and business_id = $1 and entry_id = 'leaves'`,
      [businessId],
    )
  })
})
