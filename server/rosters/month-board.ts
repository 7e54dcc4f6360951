/** Who has which place on which day, while a month is planned. Guards and places go by their positions. */
import { grouped } from 'core/utils/vyx-utility/grouped'

/** Minutes after the beginning of the day. A night shift ends after midnight, and so beyond 1440. */
export interface Times {
  from: number
  to: number
}

export interface Place {
  /** How many people are missing on each day of the month. */
  missing: number[]
  /** Nothing is known about the times of some shifts. */
  times?: Times
  candidates: Candidate[]
}

/** Who can take a place. The lowest rank goes first. */
export interface Candidate {
  guard: number
  rank: number
  /** How many days he was there lately, in this shift. */
  days: number
}

export interface Guard {
  id: number
  /** The days on which he is on leave, not employed yet, or not any more. */
  away: boolean[]
  /** What he works already. The first day of the month is 0, those before it are negative. */
  shifts: { day: number; times?: Times }[]
}

export interface MonthToPlan {
  places: Place[]
  guards: Guard[]
}

export interface Assignment {
  place: number
  guard: number
  day: number
}

const minutesInDay = 1440
const leastRest = 8 * 60
/** A shift of 24 hours that begins in the evening reaches into the day after the next. */
const nearDays = [-2, -1, 1, 2]

export type MonthBoard = ReturnType<typeof createMonthBoard>

export function createMonthBoard({ places, guards }: MonthToPlan) {
  const missing = places.map((place) => [...place.missing])
  const given = guards.map(() => new Map<number, number>())
  const shifts = guards.map((guard) => grouped(guard.shifts, ({ day }) => day))
  const worked = guards.map(({ away }, guard) => [...shifts[guard].keys()].filter((day) => day in away).length)
  const steps: (Assignment & { isGiven: boolean })[] = []

  return {
    missing,
    /** How many days of the month each guard works. */
    worked,
    isFree: (guard: number, day: number) => !guards[guard].away[day] && !shifts[guard].has(day) && !given[guard].has(day),
    placeOf: (guard: number, day: number) => given[guard].get(day),
    /** Whether the days that are no part of this plan let him take the place. */
    fits(guard: number, place: number, day: number): boolean {
      if (guards[guard].away[day] || shifts[guard].has(day)) return false
      if (!shifts[guard].size) return true
      return nearDays.every((away) => {
        const near = shifts[guard].get(day + away)
        return !near?.some(({ times }) => isTooClose(places[place].times, times, away))
      })
    },
    /** The days that the plan gave him and that he would have to give up for this one. */
    daysInTheWay(guard: number, place: number, day: number): number[] {
      const isInTheWay = (away: number) => {
        const near = given[guard].get(day + away)
        return near !== undefined && (away === 0 || isTooClose(places[place].times, places[near].times, away))
      }
      return given[guard].size ? [0, ...nearDays].filter(isInTheWay).map((away) => day + away) : []
    },
    give: (guard: number, place: number, day: number) => step({ guard, place, day, isGiven: true }),
    takeBack: (guard: number, day: number) => step({ guard, place: given[guard].get(day)!, day, isGiven: false }),
    /** How many steps were made. */
    stepsMade: () => steps.length,
    /** Whether the guard was given something for that day since then. */
    hasMovedSince: (count: number, guard: number, day: number) =>
      steps.slice(count).some((each) => each.isGiven && each.guard === guard && each.day === day),
    goBackTo(count: number) {
      for (const last of steps.splice(count).reverse()) apply({ ...last, isGiven: !last.isGiven })
    },
    assignments: (): Assignment[] => given.flatMap((days, guard) => [...days].map(([day, place]) => ({ place, guard, day }))),
  }

  function step(next: Assignment & { isGiven: boolean }) {
    steps.push(next)
    apply(next)
  }

  function apply({ guard, place, day, isGiven }: Assignment & { isGiven: boolean }) {
    if (isGiven) given[guard].set(day, place)
    else given[guard].delete(day)
    worked[guard] += isGiven ? 1 : -1
    missing[place][day] -= isGiven ? 1 : -1
  }
}

/** Between two shifts lie at least eight hours. The second begins so many days after the first, or before it. */
function isTooClose(one: Times | undefined, other: Times | undefined, daysLater: number): boolean {
  if (!one || !other) return false
  const gap = daysLater > 0 ? other.from + daysLater * minutesInDay - one.to : one.from - daysLater * minutesInDay - other.to
  return gap < leastRest
}
