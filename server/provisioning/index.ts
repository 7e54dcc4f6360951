import { followEmployees } from 'server/accounts/employee-accounts'
import { proveNumber } from 'server/accounts/verified-numbers'
import type { Db } from 'server/db'
import { Refusal } from 'server/http/refusal'
import type { System } from 'server/system'

export interface NewBusiness {
  id: number
  name: string
  handle: string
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

/** Makes a business with its administrator, inside the transaction of the caller. The first one to finish gets the handle. */
export async function provisionBusiness(_system: System, db: Db, business: NewBusiness) {
  const { id, name, handle, administrator } = business
  const [made] = await db.rows('insert into directory.businesses (id, handle) values ($1, $2) on conflict do nothing returning id', [
    id,
    handle,
  ])
  if (!made) throw new Refusal(422, `The Brixholm Handle "${handle}" was taken meanwhile. Please start again with another one.`)
  await db.rows(
    `insert into applications.settings (owner_business_id, application, setting_type, business_id, entry_id, value)
     values ($1, 'resources', 'profile', $1, 'profile', $2)`,
    [id, JSON.stringify({ name, bxhandle: handle, mobile: administrator.mobile, email: administrator.email })],
  )
  await storeAdministrator(db, id, administrator)
}

async function storeAdministrator(db: Db, businessId: number, person: NewBusiness['administrator']) {
  const { id, name, passwordHash: password, mobile, mobileCountryId, email: emailId } = person
  const customFields = { employeeName: name, groups: ['admin', 'team'], password, allowLogin: true, mobile, mobileCountryId, emailId }
  await db.rows(
    `insert into applications.docs (id, owner_business_id, type, created_by, name, txn_date, attributes)
     values ($1, $2, 'employees', $1, $3, now(), $4)`,
    [id, businessId, name, JSON.stringify({ customFields })],
  )
  await followEmployees(db, businessId, [id])
  if (person.mobileVerified) await proveNumber(db, id)
}
