/** Finds rows on the phone itself, where the server's query does it for all other lists. */
import type { Row } from 'app/data/vyx-rowset'
import type { Services } from 'app/services'
import { locationInRange, type Point } from 'core/utils/vyx-utility/positions'
import { getObjectValueByKey, getPathTokens, objectToPaths } from 'core/utils/vyx-utility/record-paths'
import { idOf } from 'core/utils/vyx-utility/record-values'

type Filters = Record<string, unknown>
type Holds = (row: Row) => boolean

/** These say which list it is and how it is called. Its rows come in the order of the server. */
const noConditions = ['doctypeId', 'queryName', 'title', 'brixel', 'targetBusinessId', 'orderBy', 'orderDir']
const nearby = 500 // metres
const markerPath = getPathTokens('attributes.customFields.locationMarker.features[0].geometry.coordinates[0]')

/** The rows that meet the filter values, in their order. A text is an expression that has to hold. */
export function filterCachedRowset(services: Services, filters: Filters | string, rows: Row[], doctypeId = ''): Row[] {
  const given = typeof filters === 'string' ? { brixel: filters } : filters
  const conditions = Object.fromEntries(Object.entries(given).filter(([name]) => !noConditions.includes(name)))
  const tests = [expressionTest(services, given, doctypeId), placeTest(conditions), creatorTest(conditions), valueTest(conditions)]
  return tests.reduce((left, holds) => (holds ? left.filter(holds) : left), rows)
}

function expressionTest({ vyxDoctypeService, vyxShell }: Services, filters: Filters, doctypeId: string): Holds | undefined {
  const expr = filters.brixel as string | null | undefined
  if (expr === null || expr === undefined) return undefined
  const owner = (filters.targetBusinessId as number | undefined) ?? vyxShell.getEnv().businessId
  const doctypes = vyxDoctypeService.forBusiness(owner)
  const transpiledFn = doctypes.transpile({ doctypeId })({ expr, isSearch: true })
  return (row) => Boolean(doctypes.evaluate({ row, doctypeId })({ transpiledFn, expr }))
}

function placeTest({ currentLocation }: Filters): Holds | undefined {
  if (!currentLocation) return undefined
  const { longitude, latitude } = currentLocation as { longitude: number; latitude: number }
  return (row) => locationInRange([longitude, latitude], getObjectValueByKey<Point[]>(row, markerPath), nearby)
}

/** Of several people the first one counts. */
function creatorTest({ createdBy }: Filters): Holds | undefined {
  return Array.isArray(createdBy) && createdBy.length > 0 ? (row) => idOf(row.createdBy) === createdBy[0] : undefined
}

interface Condition {
  place: string[]
  /** One of several values, of which the row needs only one. */
  isElement: boolean
  matches(value: unknown): boolean
}

/**
 * The conditions are looked at in the order of the filter values. A row that has one of several wanted values is taken at once,
 * whatever comes later; without any of them the next condition decides.
 */
function valueTest({ currentLocation: _place, createdBy, ...others }: Filters): Holds | undefined {
  const conditions = readConditions(Array.isArray(createdBy) ? others : { ...others, createdBy })
  if (conditions.length === 0) return undefined
  return (row) => {
    let isMet = false
    for (const { place, isElement, matches } of conditions) {
      isMet = matches(getObjectValueByKey(row, place))
      if (isMet === isElement) return isMet
    }
    return isMet
  }
}

const lastPosition = /\[\d+\]$/

function readConditions(filters: Filters): Condition[] {
  return Object.entries(objectToPaths(filters))
    .filter(([, value]) => value !== '' && (typeof value !== 'object' || value instanceof Date))
    .filter(([, value]) => value !== undefined)
    .map(([path, value]) => ({
      place: getPathTokens(path.replace(lastPosition, '')),
      isElement: lastPosition.test(path),
      matches: checkEquality(value),
    }))
}

/** Whether the value of a row meets a condition. Texts are found by their part, in any case of letters. */
function checkEquality(wanted: unknown): (value: unknown) => boolean {
  const pattern = readPattern(String(wanted))
  const isText = typeof wanted === 'string'
  // Rows hold picked records, conditions their ids.
  return (value) => {
    if (typeof value === 'string') return pattern.test(value)
    if (Array.isArray(value))
      return value.map((each) => idOf(each)).some((element) => (isText ? pattern.test(String(element)) : element === wanted))
    return (typeof value === 'number' || typeof value === 'boolean') && value === wanted
  }
}

/** Somebody who searches for "(" means just that. */
function readPattern(text: string): RegExp {
  try {
    return new RegExp(text, 'i')
  } catch {
    return new RegExp(text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'i')
  }
}
