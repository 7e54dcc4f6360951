/** Business-policy functions that expressions call as `bpolicy.name(...)`. The record is their last argument. */
import { vyxUtility } from 'core/utils/vyx-utility'

interface DistrictRow {
  districtId: unknown[]
  esiStatus?: string
  esiRegDate: string
}

const withoutEsi = ['Non Implemented Districts', 'Partially Implemented Districts']

/** When ESI began in a district. Where the table has no date for it, that is 1 March 1960. */
function getDistrictRegDate(districts: DistrictRow[], districtId: unknown, record?: unknown): string | null {
  const district = districts.find((row) => row.districtId[0] === districtId && !withoutEsi.includes(row.esiStatus ?? ''))
  if (!district) return null
  if (district.esiRegDate.length) return district.esiRegDate
  const timezone = vyxUtility.getObjectValueByKey<string>(record, 'env.employee.timezone')
  return vyxUtility.getFirstDateOfMonth(3, 1960, timezone).toISOString()
}

export const bpolicy = { getDistrictRegDate }
