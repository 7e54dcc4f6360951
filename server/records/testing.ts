import type { FolderRow } from 'core/lib/vyx-doctypes'
import { followEmployees, peopleFolder } from 'server/accounts/employee-accounts'
import { hashPassword } from 'server/accounts/passwords'
import type { TestClient, TestServer } from 'server/http/testing'

/** Settings that a business gets beside those of its sign-up: `{ folders: { visits: { ... } }, datasource: { ... } }`. */
interface TestSettings {
  folders?: Record<string, FolderRow>
  datasource?: Record<string, unknown>
  sequence?: Record<string, unknown>
}

const places = { folders: ['folders', 'folder'], datasource: ['resources', 'datasource'], sequence: ['resources', 'sequence'] }

export async function configure({ system }: TestServer, businessId: number, settings: TestSettings) {
  for (const [kind, entries] of Object.entries(settings)) {
    const [application, type] = places[kind as keyof TestSettings]
    for (const [id, entry] of Object.entries(entries ?? {})) {
      const value =
        kind === 'folders'
          ? { id, label: id, templateId: 'tracking', enabled: true, ...(entry as FolderRow) }
          : { id, ...(entry as object) }
      await system.db.rows(
        `insert into applications.settings (owner_business_id, application, setting_type, business_id, entry_id, value)
         values ($1, $2, $3, $1, $4, $5)
         on conflict (owner_business_id, application, setting_type, business_id, entry_id) do update set value = excluded.value`,
        [businessId, application, type, id, JSON.stringify(value)],
      )
    }
  }
  await system.db.rows(`update directory.businesses set settings_version = nextval('applications.ids') where id = $1`, [businessId])
}

interface TestRecord {
  name?: string
  txnDate?: string
  createdBy?: number
  customFields?: Record<string, unknown>
}

/** Stores records as they are, past all rules, and answers their ids. */
export async function store({ system }: TestServer, businessId: number, type: string, records: TestRecord[]): Promise<number[]> {
  const rows = records.map(({ customFields = {}, ...columns }) => ({ ...columns, attributes: { customFields } }))
  const stored = await system.db.rows<{ id: number }>(
    `insert into applications.docs (id, owner_business_id, type, name, txn_date, created_by, attributes)
     select nextval('applications.ids'), $1, $2, name, coalesce("txnDate", now()), "createdBy",
       attributes || jsonb_strip_nulls(jsonb_build_object('partnerBusinessId',
         (select b.id from directory.businesses b where lower(b.handle) = lower(record.attributes #>> '{customFields,bxhandle}'))))
     from jsonb_to_recordset($3::jsonb) as record (name text, "txnDate" timestamptz, "createdBy" bigint, attributes jsonb)
     returning id`,
    [businessId, type, JSON.stringify(rows)],
  )
  return stored.map(({ id }) => id)
}

/** A colleague of the administrator, signed in. */
export async function joinAs(test: TestServer, businessId: number, name: string, groups: string[], values: Record<string, unknown> = {}) {
  const password = 'secret-2'
  const customFields = { employeeName: name, groups, password: await hashPassword(password), ...values }
  const [id] = await store(test, businessId, peopleFolder, [{ name, customFields }])
  await test.system.db.transaction((db) => followEmployees(db, businessId, [id]))
  const [{ handle }] = await test.system.db.rows<{ handle: string }>('select handle from directory.businesses where id = $1', [businessId])
  const client = test.client()
  const { status } = await client.post('/dologin', { bxhandle: handle, employeeName: name, password })
  if (status !== 200) throw new Error(`${name} cannot sign in`)
  return Object.assign(client, { employeeId: id }) as TestClient & { employeeId: number }
}
