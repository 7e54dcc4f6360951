import type { BusinessSettings, PartnerEnv, UserEnv } from 'core/lib/vyx-doctypes'
import type { DateRange } from 'core/utils/vyx-utility/date-values'
import type { Db } from 'server/db'
import { countryOf, india } from 'server/outbox/countries'

/** People without a business sign in under this handle. No business can take it. */
export const handleWithoutBusiness = 'brixholm'

/** Of somebody whose groups are tracked. Without hours: all day. */
export interface Tracking {
  hours: DateRange[] | null
}

/** What one query finds about the owner of a session. */
export interface PersonRow {
  userId: number
  accountName: string | null
  mobile: string | null
  mobileCountryId: number | null
  mobileVerified: boolean
  businessId: number | null
  handle: string | null
  timezone: string | null
  settingsVersion: number
  recordName: string | null
  employeeName: string | null
  groups: string[] | null
  tracking: Tracking | null
  gpsNextReminder: number | null
  addressbookId: number | null
}

/** Expressions, screens and reports read the signed-in user from here. */
export interface UserEnvironment extends UserEnv {
  userId: number
  employeeId: number
  employeeName: string
  businessName?: string
  businessAddress?: string
  addressbookId?: number
  /** What he signs in with, beside his password. */
  account: { bxhandle: string; employeeName: string }
  loginName: string
  loginCountryId: number
  groups: string[]
  role: string[]
  timezone: string
}

export function userEnvironment(person: PersonRow, tree: BusinessSettings, homeBusinessId?: number): UserEnvironment {
  const { userId, accountName, handle, mobile } = person
  const businessId = person.businessId ?? undefined
  const loginCountryId = person.mobileCountryId ?? india
  const profile = profileOf(tree, businessId)
  const role = businessId === undefined ? [] : roleOf(person.groups ?? [], tree, businessId)
  // Guards have two folders of their own. What the office shares among itself, such as colleagues' photos and positions, is not for them.
  const groups = (person.groups ?? []).filter((group) => group !== 'team' || !role.includes('guard'))
  return {
    employeeId: userId,
    userId,
    employeeName: person.employeeName || person.recordName || mobile || '',
    businessId,
    businessName: businessId === undefined ? undefined : String(profile.name || handle),
    businessAddress: addressOf(profile),
    addressbookId: person.addressbookId ?? undefined,
    account: { bxhandle: handle ?? handleWithoutBusiness, employeeName: (handle === null ? mobile : accountName) ?? '' },
    loginName: mobile || `${accountName}@${handle}`,
    loginCountryId,
    countryCode: countryOf(loginCountryId)?.regionCode,
    groups,
    role,
    timezone: person.timezone ?? '+05:30',
    tracking: person.tracking !== null,
    gpsNextReminder: person.gpsNextReminder ?? undefined,
    isBrixholmUser: businessId !== undefined && businessId === homeBusinessId,
  }
}

/** The session as sign-in answers it. The app stores a null as the text "null", so what has no value stays undefined. */
export const sessionRow = ({ employeeId, businessId, employeeName, businessName, loginName, groups }: UserEnvironment) => ({
  employeeId,
  businessId,
  employeeName,
  addressbookMemberName: employeeName,
  businessName,
  loginName,
  groups,
})

/** The record by which another business knows the caller's business: the oldest partner with its number. */
export async function partnerEnvOf(db: Db, ownerBusinessId: number, businessId: number): Promise<PartnerEnv | undefined> {
  const [partner] = await db.rows<{ id: number; groups: string[] | null }>(
    `select id, attributes -> 'customFields' -> 'groups' as groups from applications.docs
     where owner_business_id = $1 and type = 'partners' and deleted_at is null
       and attributes @> jsonb_build_object('partnerBusinessId', $2::bigint)
     order by id limit 1`,
    [ownerBusinessId, businessId],
  )
  return partner && { id: partner.id, groups: partner.groups ?? [], role: [] }
}

function roleOf(groups: string[], { folders = {} }: BusinessSettings, businessId: number): string[] {
  const has = (group: string) => groups.includes(group)
  if (has('guards') && !has('admin') && !has('sales-manager')) return ['guard']
  const containers = (folders.folderContainer?.[businessId] ?? {}) as Record<string, { enabled?: boolean }>
  if (containers.erp?.enabled) return ['supplier']
  const hasTakenFolder = Object.keys(folders.folder ?? {}).some((owner) => Number(owner) !== businessId)
  return hasTakenFolder ? ['buyer'] : []
}

function profileOf(tree: BusinessSettings, businessId = 0): Record<string, unknown> {
  const profiles = tree.resources?.profile?.[businessId] as Record<string, Record<string, unknown>> | undefined
  return profiles?.profile ?? {}
}

function addressOf({ address1, address2, city, state, zipcode }: Record<string, unknown>): string | undefined {
  return [address1, address2, city, state, zipcode].filter(Boolean).join(', ') || undefined
}
