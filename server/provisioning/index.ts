import { type BusinessSettings, type ModuleChoice, newBusiness } from 'core/lib/vyx-doctypes'
import { proveNumber } from 'server/accounts/verified-numbers'
import type { Db } from 'server/db'
import { startOfDay } from 'server/records/dates'
import { HashedPassword } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { storeEntries } from 'server/settings/change'
import { comingYear } from 'server/settings/years'
import type { System } from 'server/system'
import type { Firm } from 'server/txns/firm'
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
export async function provisionBusiness(system: System, db: Db, business: NewBusiness) {
  const { id, name, handle, modules, administrator } = business
  const [made] = await db.rows(
    // A sign-up that failed may come again with other values: a version names one of them only.
    `insert into directory.businesses (id, handle, timezone, settings_version)
     values ($1, $2, $3, nextval('applications.ids')) on conflict do nothing returning id`,
    [id, handle, timezone],
  )
  if (!made) throw new Refusal(422, `The Brixholm Handle "${handle}" was taken meanwhile. Please start again with another one.`)

  const { settings, groups, records, charts } = newBusiness(system.doctypes, { businessId: id })({ name, modules, untilYear: comingYear() })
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
  await storeRecords(
    db,
    business,
    Object.entries(records).flatMap(([type, seeded]) => seeded.map((record) => ({ type, ...record }))),
  )
  // Reads the settings, of which groups and policies are a part.
  await system.inFirm(id, (firm) => addFirstPerson(firm, business), { createdBy: administrator.id, db })
  if (administrator.mobileVerified) await proveNumber(db, administrator.id)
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

/** Its administrator. The address book begins with him and the business itself. */
async function addFirstPerson(firm: Firm, { id: businessId, name: businessName, administrator }: NewBusiness) {
  const { id, name, passwordHash, mobile, mobileCountryId, email: emailId } = administrator
  const groups = ['admin', 'team']
  const password = passwordHash && new HashedPassword(passwordHash)
  const values = { employeeName: name, groups, password, allowLogin: true, mobile, emailId }
  await firm.create('employees', values, { id, name, attributes: { customFields: { mobileCountryId } } })
  const reached = { mobile, mobileCountryId, emailId }
  const account = { type: 'accounts', businessId }
  const member = { type: 'team', status: 'accepted', userId: id, groups }
  await firm.create('addressbook', reached, { type: 'accounts', name: businessName, attributes: account })
  await firm.create('addressbook', reached, { type: 'team', name, attributes: member })
}

/** The records that come with the folders are complete, and too many to make them one by one. */
function storeRecords(db: Db, { id, administrator }: NewBusiness, records: NewRecord[]) {
  return db.rows(
    `insert into applications.docs (id, owner_business_id, type, created_by, name, txn_date, attributes)
     select nextval('applications.ids'), $1, type, $2, name, $3, attributes
     from jsonb_to_recordset($4::jsonb) as record (type text, name text, attributes jsonb)`,
    [id, administrator.id, startOfDay(new Date(), timezone), JSON.stringify(records)],
  )
}
