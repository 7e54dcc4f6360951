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

const write = async (edits: Record<string, unknown>, txnId = 'edit', client = boss) => {
  const { status, body } = await client.post('/settings/applyTransaction', { txnId, userInput: { edits } })
  if (status !== 200) throw new Error(body.message)
}

for (const size of [10, 100]) {
  const id = `measured${size}`
  const fields = Array.from({ length: size }, (_, index) => ({
    id: `field${index}`,
    type: 'text',
    label: 'Field',
    displayOrder: index + 1,
  }))
  const customField = Object.fromEntries(fields.map((field) => [field.id, field]))
  await write({ [`folders.folder.${businessId}.${id}`]: { id, label: id, templateId: 'tracking', enabled: true, customField } }, 'create')
}

describe('one moved field', () => {
  let count = 0
  const move = (folder: string) => write({ [`folders.folder.${businessId}.${folder}.customField.field1.displayOrder`]: ++count })
  bench('in a folder of 100', () => move('measured100'))
  bench('in a folder of 10', () => move('measured10'))
})

const newcomer = await signUp('measured-new')

describe('a changed rule with all checks', () => {
  let count = 0
  const change = (client: typeof boss) => {
    const txn = { id: 'note', label: 'Note', conditions: `id > ${++count}` }
    return write({ [`folders.folder.${client.businessId}.leaves.txn.note`]: txn }, 'txnEdit', client)
  }
  bench('in a firm of 300 folders', () => change(boss))
  bench('in a new firm', () => change(newcomer))
})
