/** Conditions over the records of the special kinds, on the tables in which they are stored. */
import { createDoctypes } from 'core/lib/vyx-doctypes'
import type { Db } from 'server/db'
import { openTestDb } from 'server/db/testing'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { ask, settings } from '../testing/business'

const picked = (label: string, datasource: string) => ({ type: 'docpicker', label, datasource })

const bsettings = settings({
  folders: {
    folder: {
      visits: { templateId: 'tracking', customField: { team: picked('Team', 'teams'), tracker: picked('Tracker', 'trackers') } },
      trackers: { templateId: 'devices' },
    },
  },
  resources: { datasource: { teams: { doctypeId: 'groups' }, trackers: { doctypeId: 'trackers' } } },
})

const tables: Record<string, string> = { visits: 'docs', trackers: 'devices', addressbook: 'addressbook' }
const records: [table: string, id: number | string, type: string, attributes: object][] = [
  ['groups', 'nightShift', 'groups', { customFields: {} }],
  ['groups', 'sales', 'groups', { customFields: {} }],
  ['devices', 'GPS-7', 'trackers', { type: 'gpstracker' }],
  ['docs', 1, 'visits', { customFields: { team: ['nightShift'], tracker: ['GPS-7'] } }],
  ['docs', 2, 'visits', { customFields: { team: ['sales'] } }],
  ['addressbook', 3, 'accounts', { type: 'accounts', businessId: 7, mobile: '0981' }],
  ['addressbook', 4, 'accounts', { type: 'accounts' }],
  ['addressbook', 5, 'team', { type: 'team', groups: ['nightShift'], status: 'invited' }],
]

let db: Db
beforeAll(async () => {
  db = await openTestDb()
  for (const [table, id, type, attributes] of records) {
    const values = [id, `Record ${id}`, type, attributes]
    await db.rows(`insert into applications.${table} (id, name, type, attributes, owner_business_id) values ($1, $2, $3, $4, 42)`, values)
  }
})
afterAll(() => db.close())

async function found(doctypeId: string, text: string) {
  const [{ dbExpr }] = createDoctypes().parseExprToSql({ businessId: 42, bsettings })(text, { doctypeId })
  const rows = await db.rows<{ id: number | string }>(`select id from applications.${tables[doctypeId]} where ${dbExpr} order by id`)
  return rows.map(({ id }) => id)
}

const [source, target] = ask({ bsettings })('addressbook', 'fields', { selTxn: 'applyBusinessSettings' })

it.each([
  ['visits', 'team[0] == "nightShift"', [1]],
  ['visits', 'team[0].id != "nightShift"', [2]],
  ['visits', 'team[0].name == "Record nightShift"', [1]],
  ['visits', 'team contains "sales"', [2]],
  ['visits', 'tracker[0].id beginsWith "GPS"', [1]],
  ['visits', 'tracker[0].type == "gpstracker"', [1]],
  ['trackers', 'id == "GPS-7"', ['GPS-7']],
  ['addressbook', String(source.source?.filters), [3]],
  ['addressbook', String(target.source?.filters), [4]],
  ['addressbook', 'mobile beginsWith "09"', [3]],
  ['addressbook', 'groups[0].name == "Record nightShift" and status == "invited"', [5]],
])('in %s: %s', async (doctypeId, text, ids) => {
  expect(await found(doctypeId, text)).toEqual(ids)
})
