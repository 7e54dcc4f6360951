/**
 * Where the Employees' State Insurance applies, and from which day. `esi-districts.md` says which rows are assumed.
 * The position of a row is the code under which records store the district: never sort the list, never insert a row.
 */
import districts from './esi-districts.json'

interface EsiDistrict {
  /** Five states are spelled otherwise than in the list of states. */
  state: string
  district: string
  esiStatus: string
  /** Business midnight as ISO text, or empty. */
  esiRegDate: string
}

export const districtsEsiInfo: EsiDistrict[] = districts
