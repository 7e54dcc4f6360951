/** How well somebody suits a place. */
import type { RecordOf } from 'core/brxl/records'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'

export interface Post {
  contract: Pick<RecordOf<'contracts'>, 'id' | 'attributes'>
  locationCode: string
  designation: { id: number }
  /** The allocations to this contract, site and designation, by their guards. */
  rows: ReadonlyMap<number | undefined, unknown>
}

/** What the roster stores with a contract when a guard is pinned or blocked. Without site and designation it holds everywhere. */
interface Constraint {
  status?: boolean
  locationCode?: string | null
  designation?: number | string | null
}

type ConstraintList = 'pinGuards' | 'disallowGuards'

/** The lowest goes first, and nothing is for who cannot take it. `contracts` are all that run in the month. */
export function rankOf(employee: RecordOf<'employees'>, post: Post, contracts: Post['contract'][]): number | undefined {
  const { id } = employee
  if (isHere(constraintOn(post.contract, 'disallowGuards', id), post)) return undefined
  if (isHere(constraintOn(post.contract, 'pinGuards', id), post)) return 1
  if (contracts.some((other) => other.id !== post.contract.id && constraintOn(other, 'pinGuards', id))) return undefined
  if (post.rows.has(id)) return 2
  const { groups, designation = [], designationsForClientDeployment = [] } = valuesOf(employee)
  if (![groups].flat().some((group) => idOf(group) === 'guards')) return undefined
  const trades = [...designation, ...designationsForClientDeployment]
  if (!trades.length) return 4
  return trades.some((trade) => trade.id === post.designation.id) ? 3 : undefined
}

/** Nothing when it was taken back. */
function constraintOn({ attributes }: Post['contract'], list: ConstraintList, guard: number): Constraint | undefined {
  const constraints = attributes.schedulingConstraints as Partial<Record<ConstraintList, Record<string, Constraint>>> | undefined
  const found = constraints?.[list]?.[guard]
  return found?.status ? found : undefined
}

function isHere(constraint: Constraint | undefined, post: Post): boolean {
  if (!constraint) return false
  const { locationCode, designation } = constraint
  return (!locationCode || locationCode === post.locationCode) && (!designation || Number(designation) === post.designation.id)
}
