/** The time slots of a day on which a guard cannot be placed. */
import { vyxUtility } from 'core/utils/vyx-utility'
import { type DateLike, timeOf } from 'core/utils/vyx-utility/date-values'
import { fullDaySlots } from './time-slots'

/** Blocked slots by the ISO text of the business midnight. */
type BlockedDays = Record<string, { minsList?: number[] | null } | null | undefined>

export interface Guard {
  schedulingConstraints?: {
    leaves?: BlockedDays | null
    otherAllocations?: BlockedDays | null
    dateOfJoining?: DateLike | null
    dateOfLeaving?: DateLike | null
  } | null
}

export function getUnavailabilityHrs(guard: Guard | null | undefined, dt: DateLike | null | undefined): number[] {
  return vyxUtility.unique([...getUnavailabilityHrsDueToLeaves(guard, dt), ...getUnavailabilityHrsDueToOtherReasons(guard, dt)])
}

export function getUnavailabilityHrsDueToLeaves(guard: Guard | null | undefined, dt: DateLike | null | undefined): number[] {
  return blockedSlots(guard?.schedulingConstraints?.leaves, dt)
}

/** Other allocations, and whole days before joining and after leaving. */
export function getUnavailabilityHrsDueToOtherReasons(guard: Guard | null | undefined, dt: DateLike | null | undefined): number[] {
  if (!guard || !dt) return []
  const { otherAllocations, dateOfJoining, dateOfLeaving } = guard.schedulingConstraints ?? {}
  const isBeforeJoining = dateOfJoining && timeOf(dt) < timeOf(dateOfJoining)
  const isAfterLeaving = dateOfLeaving && timeOf(dt) > timeOf(dateOfLeaving)
  return [...blockedSlots(otherAllocations, dt), ...(isBeforeJoining ? fullDaySlots() : []), ...(isAfterLeaving ? fullDaySlots() : [])]
}

function blockedSlots(days: BlockedDays | null | undefined, dt: DateLike | null | undefined): number[] {
  const slots = dt && days?.[new Date(dt).toISOString()]?.minsList
  return Array.isArray(slots) ? slots : []
}
