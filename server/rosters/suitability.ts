/** How well somebody suits a place. */
import type { RecordOf } from 'core/brxl/records'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'

export interface Post {
  contract: Pick<RecordOf<'contracts'>, 'id' | 'attributes'>
  locationCode: string
  designation: { id: number }
  shiftCode: string
  /** The allocations to this contract, site and designation, by their guards. */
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

/** The lowest goes first, and nothing is for who cannot take it. `pins` are those of all contracts that run in the month. */
export function rankOf(employee: RecordOf<'employees'>, post: Post, pins: Pins): number | undefined {
  const { id } = employee
  if (isHere(constraintOn(post.contract, 'disallowGuards', id), post)) return undefined
  if (isHere(constraintOn(post.contract, 'pinGuards', id), post)) return 1
  if (pins.get(id)?.some(({ contract }) => contract !== post.contract.id)) return undefined
  const own = post.rows.get(id)
  if (own) return lastShiftOf(own) === post.shiftCode ? 2 : 3
  const { groups, designation = [], designationsForClientDeployment = [] } = valuesOf(employee)
  if (![groups].flat().some((group) => idOf(group) === 'guards')) return undefined
  const trades = [...designation, ...designationsForClientDeployment]
  if (!trades.length) return 5
  return trades.some((trade) => trade.id === post.designation.id) ? 4 : undefined
}

/** Who works at night goes on to do so in the next month. */
function lastShiftOf(rows: RecordOf<'allocation'>[]): string | null | undefined {
  const runs = rows.flatMap((row) => valuesOf(row).allocationPeriod ?? [])
  return runs.sort((one, other) => String(one.min).localeCompare(String(other.min))).at(-1)?.shiftCode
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
