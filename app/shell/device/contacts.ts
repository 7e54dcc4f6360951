import type { ContactPayload } from '@capacitor-community/contacts'

/** A contact as phones hand it over, in the form of the W3C contacts. Any part may be missing. */
export interface DeviceContact {
  displayName?: string | null
  name?: { formatted?: string | null; givenName?: string | null; familyName?: string | null } | null
  organizations?: { name?: string | null; title?: string | null }[] | null
  addresses?: { streetAddress?: string | null; locality?: string | null; region?: string | null; postalCode?: string | null }[] | null
  urls?: { value?: string | null }[] | null
  emails?: { value?: string | null }[] | null
  phoneNumbers?: { value?: string | null }[] | null
}

/** The contact book of the phone. */
export interface Contacts {
  /** Browsers have none. */
  readonly isThere: boolean
  /** Lets the user choose one contact. When he goes back without one, phones never answer. */
  pick(): Promise<DeviceContact | undefined>
}

export const phoneContacts: Contacts = { isThere: true, pick }

async function pick(): Promise<DeviceContact> {
  const { Contacts } = await import('@capacitor-community/contacts')
  const projection = { name: true, organization: true, phones: true, emails: true, urls: true, postalAddresses: true }
  return deviceContact((await Contacts.pickContact({ projection })).contact)
}

function deviceContact({ name, organization, phones, emails, urls, postalAddresses }: ContactPayload): DeviceContact {
  return {
    displayName: name?.display,
    name: { givenName: name?.given, familyName: name?.family },
    organizations: organization && [{ name: organization.company, title: organization.jobTitle }],
    addresses: postalAddresses?.map(({ street, city, region, postcode }) => ({
      streetAddress: street,
      locality: city,
      region,
      postalCode: postcode,
    })),
    urls: urls?.map((value) => ({ value })),
    emails: emails?.map(({ address }) => ({ value: address })),
    phoneNumbers: phones?.map(({ number }) => ({ value: number })),
  }
}
