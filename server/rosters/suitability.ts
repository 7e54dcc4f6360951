/** How well somebody suits a place. */
import type { RecordOf } from 'core/brxl/records'
import { oneDayInMS } from 'core/utils/vyx-utility/date-values'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'

export interface Post {
  contract: Pick<RecordOf<'contracts'>, 'id' | 'attributes'>
  locationCode: string
  designation: { id: number }
  shiftCode: string
  /** Where guards are known: the allocations to this site and designation, by their guards. */
  rows: ReadonlyMap<number | undefined, RecordOf<'allocation'>[]>
}

/** What the roster stores with a contract when a guard is pinned or blocked. Without site and designation it holds everywhere. */
interface Constraint {
  status?: boolean
  locationCode?: string | null
  designation?: number | string | null
}

type ConstraintList = 'pinGuards' | 'disallowGuards'

/** The contracts to which guards are pinned, by guard. */
export type Pins = ReadonlyMap<number, { contract: number }[]>

export function pinsOf(contracts: Post['contract'][]): Pins {
  const pins = contracts.flatMap((contract) =>
    Object.keys(constraintsOn(contract, 'pinGuards'))
      .map((guard) => ({ guard: Number(guard), contract: contract.id }))
      .filter(({ guard }) => constraintOn(contract, 'pinGuards', guard)),
  )
  return grouped(pins, ({ guard }) => guard)
}

/** What the time before the month says about everybody. */
export interface Before {
  begins: Date
  /** Of all contracts that run in the month. */
  pins: Pins
  /** Where each guard was until the month began, under contracts that go on, and how many days lately. */
  lastPlaces: ReadonlyMap<number | undefined, { row: RecordOf<'allocation'>; days: number }[]>
}

/** From this rank on somebody is wanted again where he was, and comes only where nobody else can. */
export const wantedElsewhere = 6

/** The lowest goes first, and nothing is for who cannot take it. */
export function rankOf(employee: RecordOf<'employees'>, post: Post, { begins, pins, lastPlaces }: Before): number | undefined {
  const { id } = employee
  if (isHere(constraintOn(post.contract, 'disallowGuards', id), post)) return undefined
  if (isHere(constraintOn(post.contract, 'pinGuards', id), post)) return 1
  if (pins.get(id)?.some(({ contract }) => contract !== post.contract.id)) return undefined
  const own = post.rows.get(id) ?? []
  const here = stayOf(own, begins)
  // Who only helped out at another place for some days belongs to this one.
  const hasPlace = here.ago > 0 && lastPlaces.get(id)?.some(({ row, days }) => days > here.days && !own.includes(row))
  if (own.length && !hasPlace) return rankByStay(own, post.shiftCode, begins)
  const rank = own.length ? 4 : rankByTrade(employee, post)
  return rank && hasPlace ? rank + 2 : rank
}

/** Who works at night goes on to do so in the next month. Who was there last goes before those who once helped out. */
function rankByStay(rows: RecordOf<'allocation'>[], shiftCode: string, begins: Date): number {
  const isInShift = runsIn(rows).some((run) => run.shiftCode === shiftCode)
  const { ago } = stayOf(rows, begins, isInShift ? shiftCode : undefined)
  return (isInShift ? 2 : 3) + Math.min(ago, 999) / 1000
}

function rankByTrade(employee: RecordOf<'employees'>, post: Post): number | undefined {
  const { groups, designation = [], designationsForClientDeployment = [] } = valuesOf(employee)
  if (![groups].flat().some((group) => idOf(group) === 'guards')) return undefined
  const trades = [...designation, ...designationsForClientDeployment]
  if (!trades.length) return 5
  return trades.some((trade) => trade.id === post.designation.id) ? 4 : undefined
}

const runsIn = (rows: RecordOf<'allocation'>[]) => rows.flatMap((row) => valuesOf(row).allocationPeriod ?? [])

interface Stay {
  /** The days between his last one there and the month. */
  ago: number
  /** How many of the last 31 days before the month he was there. */
  days: number
}

export function stayOf(rows: RecordOf<'allocation'>[], begins: Date, shiftCode?: string): Stay {
  const daysBefore = (date: string) => Math.round((begins.getTime() - Date.parse(date)) / oneDayInMS)
  const stay: Stay = { ago: Number.POSITIVE_INFINITY, days: 0 }
  for (const { min, max, ...run } of runsIn(rows)) {
    if (!min || daysBefore(min) <= 0 || (shiftCode && run.shiftCode !== shiftCode)) continue
    const ago = max ? Math.max(daysBefore(max) - 1, 0) : 0
    stay.ago = Math.min(stay.ago, ago)
    stay.days += Math.max(Math.min(daysBefore(min), 31) - ago, 0)
  }
  return stay
}

/** Nothing when it was taken back. */
function constraintOn(contract: Post['contract'], list: ConstraintList, guard: number): Constraint | undefined {
  const found = constraintsOn(contract, list)[guard]
  return found?.status ? found : undefined
}

function constraintsOn({ attributes }: Post['contract'], list: ConstraintList): Record<string, Constraint> {
  const constraints = attributes.schedulingConstraints as Partial<Record<ConstraintList, Record<string, Constraint>>> | undefined
  return constraints?.[list] ?? {}
}

function isHere(constraint: Constraint | undefined, post: Post): boolean {
  if (!constraint) return false
  const { locationCode, designation } = constraint
  return (!locationCode || locationCode === post.locationCode) && (!designation || Number(designation) === post.designation.id)
}
