import { expect, test } from 'vitest'
import { contactRow } from './contact-row'

const numbers = (...values: string[]) => ({ phoneNumbers: values.map((value) => ({ value })) })

test.each([
  ['no number', {}, null, 'IN'],
  ['a number of another country', numbers('+44 20 7946 0958'), '2079460958', 'GB'],
  ['the last of ten characters', numbers('9845011111', '+91 98450 33333', '9845022222'), '9845022222', 'IN'],
  ['a number that cannot be read', numbers('ask Ravi'), 'ask Ravi', 'IN'],
])('of a contact with %s', (_case, contact, mobile, countryCode) => {
  expect(contactRow(contact, 'IN')).toMatchObject({ mobile, countryCode })
})

test('an organisation gives the name, and the person stays', () => {
  const name = { formatted: 'Rao, Asha', givenName: 'Asha', familyName: 'Rao' }
  const contact = { name, organizations: [{ name: 'Blue Mill', title: 'Owner' }], addresses: [{ locality: 'Pune' }], emails: null }
  expect(contactRow(contact)).toMatchObject({
    name: 'Blue Mill',
    contactPerson: 'Asha Rao',
    contactPersonDesignation: 'Owner',
    city: 'Pune',
    emailId: null,
    countryCode: null,
  })
  expect(contactRow({ displayName: 'Asha' })).toMatchObject({ name: 'Asha', contactPerson: 'Asha' })
})
