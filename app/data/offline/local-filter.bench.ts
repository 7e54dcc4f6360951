import type { Row } from 'app/data/vyx-rowset'
import { startApp } from 'app/testing/start-app'
import { bench, describe } from 'vitest'
import { filterCachedRowset } from './local-filter'

const { services } = await startApp()
const cities = ['Pune', 'Goa', 'Delhi', 'Mumbai']
const contacts = Array.from({ length: 5000 }, (_, id): Row => {
  const customFields = { grade: id % 7 }
  return { id, type: 'accounts', name: `Contact ${id}`, city: cities[id % 4], mobile: `98${id}`, attributes: { customFields } }
})

describe('searching 5,000 contacts', () => {
  const search = { name: 'tact 12', city: 'pune', attributes: { customFields: { grade: 3 } } }
  bench('by filter values', () => void filterCachedRowset(services, search, contacts, 'addressbook'))

  bench('by hand', () => {
    contacts.filter(
      ({ name, city, attributes }) =>
        (name as string).toLowerCase().includes('tact 12') &&
        (city as string).toLowerCase().includes('pune') &&
        (attributes as typeof search.attributes).customFields.grade === 3,
    )
  })
})

describe('a rule over 5,000 contacts', () => {
  bench('as an expression', () => void filterCachedRowset(services, 'city == "Pune" and mobile != null', contacts, 'addressbook'))

  bench('by hand', () => void contacts.filter(({ city, mobile }) => city === 'Pune' && mobile !== null))
})
