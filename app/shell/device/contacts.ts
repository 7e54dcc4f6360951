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
  isThere: boolean
  /** Lets the user choose one contact. Nothing when he chooses none. */
  pick(): Promise<DeviceContact | undefined>
}

/** Browsers have no contact book. */
export function createContacts(): Contacts {
  return { isThere: false, pick: async () => undefined }
}
