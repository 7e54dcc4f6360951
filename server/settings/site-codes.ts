/** Records name a site and its shifts by their codes. Under a code that is gone nobody is paid, taxed or billed rightly. */
import { idOf, linesOf } from 'core/utils/vyx-utility/record-values'
import type { Db } from 'server/db'
import { Refusal } from 'server/refusal'

type Values = Record<string, unknown>

export interface Place {
  locationCode: string
  /** None for the site itself. */
  shiftCode?: string
}

/** Of a customer or of the business itself. */
interface SitesChange {
  before: Values
  after: Values
  /** What records have that need a place, by their folders. */
  uses(place: Place): Record<string, Values>
}

/** A code is no label: whoever wants another one adds it, and moves what is there. */
export async function refuseLostSites(db: Db, businessId: number, { before, after, uses }: SitesChange) {
  const kept = new Set(placesOf(after).map(keyOf))
  for (const place of placesOf(before).filter((each) => !kept.has(keyOf(each)))) {
    const user = await userOf(db, businessId, uses(place))
    if (user) throw new Refusal(422, `${textOf(place)} is needed by ${user}. For a new name, add another one.`)
    const entry = place.shiftCode ? undefined : entryOf(after, place)
    if (entry) throw new Refusal(422, `${entry} belongs to the location "${place.locationCode}". Choose another one for it.`)
  }
}

function placesOf({ locationItems, shiftItems }: Values): Place[] {
  const places = [
    ...linesOf(locationItems as Values[]).map((line) => ({ ...line, shiftCode: undefined })),
    ...linesOf(shiftItems as Values[]),
  ]
  return places.flatMap((line: Values) => {
    const [locationCode, shiftCode] = [line.locationCode, line.shiftCode].map((code) => idOf(code) as string | undefined)
    return locationCode ? [{ locationCode, shiftCode }] : []
  })
}

const keyOf = ({ locationCode, shiftCode }: Place) => JSON.stringify([locationCode, shiftCode])

const textOf = ({ locationCode, shiftCode }: Place) =>
  shiftCode ? `Shift "${shiftCode}" at "${locationCode}"` : `The location "${locationCode}"`

/** What the record itself has there. */
function entryOf({ gstInItems, shiftItems }: Values, { locationCode }: Place): string | undefined {
  const isThere = (line: Values) => [line.locationCode].flat().some((code) => idOf(code) === locationCode)
  const registration = linesOf(gstInItems as Values[]).find(isThere)
  const shift = linesOf(shiftItems as Values[]).find(isThere)
  if (registration) return `GSTIN "${idOf(registration.gstIn) ?? ''}"`
  return shift && `Shift "${shift.shiftCode ?? ''}"`
}

/** "Contracts 736" */
async function userOf(db: Db, businessId: number, uses: Record<string, Values>): Promise<string | undefined> {
  const [user] = await db.rows<{ label: string; id: number }>(
    `select coalesce(folder.value ->> 'label', docs.type) as label, docs.id
     from jsonb_each($2) as used (type, "customFields") join applications.docs
       on owner_business_id = $1 and docs.type = used.type and deleted_at is null and attributes @> jsonb_build_object('customFields', "customFields")
     left join applications.settings as folder
       on folder.owner_business_id = $1 and folder.business_id = $1 and application = 'folders' and setting_type = 'folder' and entry_id = docs.type
     order by docs.id limit 1`,
    [businessId, JSON.stringify(uses)],
  )
  return user && `${user.label} ${user.id}`
}
