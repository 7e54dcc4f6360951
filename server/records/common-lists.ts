import { frozen } from 'core/utils/vyx-utility/frozen'
import { mobileCountries } from 'server/outbox/countries'

type Row = Record<string, unknown> & { id: number }

const countries: Row[] = mobileCountries.map(({ regionCode: _, ...country }) => country)

/**
 * Lists that are the same for every business, by the address at which clients fetch them. Fields name it as their source, so rules get
 * hold of their rows, and write into what they get.
 */
export const commonLists: Record<string, Row[]> = frozen({
  '/common/mobile-countries-list': countries,
  '/common/countries-list': countries,
  '/common/currencies-list': [
    { id: 5, description: 'Indian Rupee' },
    { id: 1, description: 'US Dollar' },
    { id: 2, description: 'Canadian Dollar' },
  ],
})
