import type { DeviceContact } from 'app/shell/device/contacts'
import { type CountryCode, parsePhoneNumberFromString } from 'libphonenumber-js'

/** A contact of a phone as an import takes it. What the contact does not tell is null. */
export interface ContactImportRow {
  _deviceContact: DeviceContact
  /** The organisation, else the person. */
  name: string | null
  contactPerson: string | null
  contactPersonDesignation: string | null
  /** Without the dialling code of its country. */
  mobile: string | null
  countryCode: string | null
  address1: string | null
  city: string | null
  state: string | null
  zipcode: string | null
  websiteUrl: string | null
  emailId: string | null
}

/** `countryCode` is that of the user: a number without a country belongs to it. */
export function contactRow(contact: DeviceContact, countryCode?: string): ContactImportRow {
  const [organization] = contact.organizations ?? []
  const [address] = contact.addresses ?? []
  const person = personOf(contact)
  return {
    _deviceContact: contact,
    name: organization?.name || person,
    contactPerson: person,
    contactPersonDesignation: organization?.title || null,
    ...numberOf(contact, countryCode),
    address1: address?.streetAddress || null,
    city: address?.locality || null,
    state: address?.region || null,
    zipcode: address?.postalCode || null,
    websiteUrl: contact.urls?.[0]?.value || null,
    emailId: contact.emails?.[0]?.value || null,
  }
}

function personOf({ displayName, name }: DeviceContact): string | null {
  const { givenName, familyName, formatted } = name ?? {}
  return displayName || (givenName && familyName && `${givenName} ${familyName}`) || formatted || null
}

/** A mobile number in India has ten digits. What cannot be read is taken over as it stands. */
function numberOf({ phoneNumbers }: DeviceContact, countryCode = ''): Pick<ContactImportRow, 'mobile' | 'countryCode'> {
  const numbers = (phoneNumbers ?? []).flatMap(({ value }) => value || [])
  const chosen = numbers.findLast((number) => number.length === 10) ?? numbers[0]
  const read = chosen ? parsePhoneNumberFromString(chosen, countryCode.toUpperCase() as CountryCode) : undefined
  return { mobile: (read ? read.nationalNumber : chosen) ?? null, countryCode: read?.country || countryCode || null }
}
