/** The districts of India. Customers' sites name theirs, and state insurance depends on it. */
import { districtsEsiInfo } from '../districts-esi-info'
import {
  createTxn,
  deleteTxn,
  editTxn,
  inFiltersAndReports,
  listTxn,
  ordinary,
  type SeedRecord,
  select,
  starterFolder,
  text,
  viewTxn,
} from './starter-folder'

const asked = { ...inFiltersAndReports, notnull: true, expr: '' }

/** `districtCode`, the district's place in the table, also stands in the business policy "esiPolicy". */
const knownDistricts = (): SeedRecord[] =>
  districtsEsiInfo.map(({ district, state }, districtCode) => ({
    name: district,
    attributes: { customFields: { districtCode, districtName: district, stateName: state, countryName: 'India' } },
  }))

export const district = starterFolder(() => ({
  row: {
    id: 'district',
    label: 'District',
    ...ordinary,
    allowOfflineOperation: false,
  },
  fields: [text('districtName', 'District', asked), select('stateName', 'State', 'state', asked), text('countryName', 'Country', asked)],
  txns: [createTxn(), editTxn(), deleteTxn(), viewTxn({ permissions: null }), listTxn({ permissions: null })],
  records: knownDistricts(),
}))
