import { type BusinessSettings, type ModuleChoice, newBusiness } from 'core/lib/vyx-doctypes'
import { followEmployees } from 'server/accounts/employee-accounts'
import { proveNumber } from 'server/accounts/verified-numbers'
import type { Db } from 'server/db'
import { startOfDay } from 'server/records/dates'
import { Refusal } from 'server/refusal'
import { storeEntries } from 'server/settings/change'
import { comingYear } from 'server/settings/years'
import type { System } from 'server/system'
import { freeHandle } from './free-handle'

interface NewBusiness {
  id: number
  name: string
  handle: string
  modules?: ModuleChoice
  /** Takes over the folders and options of another business, whose id they carry. */
  copyOf?: { businessId: number; settings: BusinessSettings }
  administrator: {
    /** One number for person, account and record in `employees`. */
    id: number
    /** Login name, and the person's name until he enters another. */
    name: string
    /** None when the person has an account already. */
    passwordHash?: string
    mobile?: string
    mobileCountryId?: number
    mobileVerified?: boolean
    email?: string
  }
}

type Administrator = NewBusiness['administrator']

interface NewRecord {
  type: string
  name: string
  attributes: object
}

const timezone = '+05:30'

/** Makes a business whose number and handle nobody has chosen. */
export async function startBusiness(system: System, db: Db, business: Omit<NewBusiness, 'id' | 'handle'>) {
  const [{ id }] = await db.rows<{ id: number }>("select nextval('applications.ids') as id")
  const handle = await freeHandle(db, business.name)
  await provisionBusiness(system, db, { ...business, id, handle })
  return { id, handle }
}

/** Makes a business with its administrator, inside the transaction of the caller. The first one to finish gets the handle. */
export async function provisionBusiness({ doctypes }: System, db: Db, business: NewBusiness) {
  const { id, name, handle, modules, administrator } = business
  const [made] = await db.rows(
    'insert into directory.businesses (id, handle, timezone) values ($1, $2, $3) on conflict do nothing returning id',
    [id, handle, timezone],
  )
  if (!made) throw new Refusal(422, `The Brixholm Handle "${handle}" was taken meanwhile. Please start again with another one.`)

  const { settings, groups, records, charts } = newBusiness(doctypes, { businessId: id })({ name, modules, untilYear: comingYear() })
  const { mobile, mobileCountryId, email } = administrator
  const profile = { name, bxhandle: handle, mobile, mobileCountryId, email }
  const entries = [...entriesIn(business.copyOf ? copied(business.copyOf, id) : settings), ...chartEntries(charts)]
  await storeEntries(
    db,
    id,
    entries.map((entry) => ({ ...entry, businessId: id, value: entry.type === 'profile' ? profile : entry.value })),
  )
  await db.rows(
    `insert into applications.sequences (owner_business_id, id, value)
     select owner_business_id, entry_id, coalesce(vyx_number(value ->> 'value'), 0) from applications.settings
     where owner_business_id = $1 and application = 'resources' and setting_type = 'sequence'`,
    [id],
  )
  await storeGroups(db, id, groups)
  await storeAdministrator(db, id, administrator)
  await storeContacts(db, business)
  const seeds = Object.entries(records).flatMap(([type, seeded]) => seeded.map((record) => ({ type, ...record })))
  await storeRecords(db, business, 'docs', seeds)
}

type Entry = { application: string; type: string; id: string; value: unknown }

function entriesIn(settings: BusinessSettings): Entry[] {
  return Object.entries(settings).flatMap(([application, types]) =>
    Object.entries(types).flatMap(([type, businesses]) =>
      Object.values(businesses).flatMap((entries) =>
        Object.entries(entries as object).map(([id, value]): Entry => ({ application, type, id, value })),
      ),
    ),
  )
}

const chartEntries = (charts: Record<string, unknown>): Entry[] =>
  Object.entries(charts).map(([id, value]) => ({ application: 'resources', type: 'chart', id, value }))

/** What belongs to a business itself, its folders and options; none that it has taken from others. */
function copied({ businessId, settings }: NonNullable<NewBusiness['copyOf']>, id: number): BusinessSettings {
  const types = ['folder', 'folderContainer', 'folderLink', 'filter', 'report', 'datasource', 'sequence', 'profile']
  return Object.fromEntries(
    ['folders', 'resources'].map((application) => {
      const kept = Object.entries(settings[application] ?? {}).filter(([type]) => types.includes(type))
      return [application, Object.fromEntries(kept.map(([type, businesses]) => [type, { [id]: businesses[businessId] ?? {} }]))]
    }),
  )
}

async function storeGroups(db: Db, businessId: number, groups: { id: string; name: string; system_group: boolean }[]) {
  await db.rows(
    `insert into applications.groups (id, owner_business_id, type, name, attributes)
     select id, $1, 'groups', name, jsonb_build_object('systemGroup', system_group, 'customFields', '{}'::jsonb)
     from jsonb_to_recordset($2::jsonb) as g (id text, name text, system_group boolean)`,
    [businessId, JSON.stringify(groups)],
  )
}

async function storeAdministrator(db: Db, businessId: number, person: Administrator) {
  const { id, name, passwordHash: password, mobile, mobileCountryId, email: emailId } = person
  const customFields = { employeeName: name, groups: ['admin', 'team'], password, allowLogin: true, mobile, mobileCountryId, emailId }
  await db.rows(
    `insert into applications.docs (id, owner_business_id, type, created_by, name, txn_date, attributes)
     values ($1, $2, 'employees', $1, $3, $4, $5)`,
    [id, businessId, name, startOfDay(new Date(), timezone), JSON.stringify({ customFields })],
  )
  await followEmployees(db, businessId, [id])
  if (person.mobileVerified) await proveNumber(db, id)
}

/** The address book begins with the business itself and its first person. */
async function storeContacts(db: Db, business: NewBusiness) {
  const { id: userId, name, mobile, mobileCountryId, email: emailId } = business.administrator
  const reached = { mobile, mobileCountryId, emailId, customFields: {} }
  const account = { type: 'accounts', businessId: business.id, ...reached }
  const member = { type: 'team', status: 'accepted', userId, groups: ['admin', 'team'], ...reached }
  await storeRecords(db, business, 'addressbook', [
    { type: 'accounts', name: business.name, attributes: account },
    { type: 'team', name, attributes: member },
  ])
}

function storeRecords(db: Db, { id, administrator }: NewBusiness, table: 'docs' | 'addressbook', records: NewRecord[]) {
  return db.rows(
    `insert into applications.${table} (id, owner_business_id, type, created_by, name, txn_date, attributes)
     select nextval('applications.ids'), $1, type, $2, name, $3, attributes
     from jsonb_to_recordset($4::jsonb) as record (type text, name text, attributes jsonb)`,
    [id, administrator.id, startOfDay(new Date(), timezone), JSON.stringify(records)],
  )
}
