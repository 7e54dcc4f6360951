import { withPickedIds } from 'app/data/picked-ids'
import { findPlace, type MarkedArea } from 'app/data/place-search'
import type { Services } from 'app/services'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { vyxUtility } from 'core/utils/vyx-utility'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'

type Values = Record<string, unknown>

/** A record that is about to be saved: what will be sent may still be changed. */
export interface SaveInput {
  services: Services
  fields: FieldDef[]
  /** The whole record of the form. */
  record: Values
  userInput: Values
}

/** Finds the place of an employee's city, unless somebody drew one. */
export async function markEmployee({ services, record, userInput }: SaveInput): Promise<void> {
  const search = dueSearch(valuesOf(record), valuesOf(userInput), 'locationMarker')
  if (!search) return
  const place = await placeOf(services, search)
  if (place) vyxUtility.setObjectValueByKey(userInput, 'attributes.customFields.locationMarker', place)
}

/** The same for each site of a customer. Sites in the same city share one search. */
export async function markSites({ services, fields, record, userInput }: SaveInput): Promise<void> {
  const path = 'attributes.customFields.locationItems'
  const stored = vyxUtility.getObjectValueByKey<Values[]>(record, path) ?? []
  const sent = vyxUtility.getObjectValueByKey<Values[]>(userInput, path)
  const due = stored.flatMap((site, index) => ({ index, search: dueSearch(site, sent?.[index] ?? {}, 'location') })).filter(hasSearch)
  if (due.length === 0) return
  if (!sent) vyxUtility.setObjectValueByKey(userInput, path, plainSites(fields, path, stored))
  const searches = new Map<string, Promise<MarkedArea | null>>()
  for (const { search } of due) searches.set(keyOf(search), searches.get(keyOf(search)) ?? placeOf(services, search))
  for (const { index, search } of due) {
    const place = await searches.get(keyOf(search))
    if (place) vyxUtility.setObjectValueByKey(userInput, `${path}[${index}].location`, place)
  }
}

interface Search {
  city: string
  state: string
}

/** A search is due where the place is missing, or was found by one and the address is sent. */
function dueSearch(record: Values, input: Values, marker: string): Search | undefined {
  const city = textOf(input.city ?? record.city)
  const state = textOf(input.state ?? record.state)
  const area = (input[marker] ?? record[marker]) as MarkedArea | null | undefined
  const isFound = area?.features?.[0]?.properties?.auto !== false
  const isDue = area ? isFound && Boolean(input.city || input.state) : true
  return isDue && city && state ? { city, state } : undefined
}

async function placeOf(services: Services, { city, state }: Search): Promise<MarkedArea | null> {
  try {
    const place = await findPlace(services, city, state)
    const first = place?.features?.[0]
    if (!first) return null
    first.properties = { ...first.properties, auto: true }
    return place
  } catch (failure) {
    // Without a place the record is saved all the same.
    console.error('ERROR: location query failed, ', failure)
    return null
  }
}

function plainSites(fields: FieldDef[], path: string, sites: Values[]): Values[] {
  const part = {}
  vyxUtility.setObjectValueByKey(part, path, sites)
  const list = fields.filter((field) => field.path === path)
  return vyxUtility.getObjectValueByKey(withPickedIds(list, part), path) as Values[]
}

const hasSearch = (site: { index: number; search?: Search }): site is { index: number; search: Search } => site.search !== undefined
const keyOf = ({ city, state }: Search) => JSON.stringify([city, state])
const textOf = (value: unknown) => String(idOf(value) ?? '').trim()
