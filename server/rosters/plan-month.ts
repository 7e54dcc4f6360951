/**
 * Finds people for the open places of a month. Who suits a place best takes it on all days on which he can. Where that leaves a
 * hole, people change places until no exchange helps any more.
 */
import { grouped } from 'core/utils/vyx-utility/grouped'
import { type Assignment, type Candidate, createMonthBoard, type MonthBoard, type MonthToPlan } from './month-board'
import { wantedElsewhere } from './suitability'

export function planMonth(month: MonthToPlan): Assignment[] {
  const board = createMonthBoard(month)
  const spare = month.places.map((place) => ({ ...place, candidates: place.candidates.filter(({ rank }) => rank < wantedElsewhere) }))
  const isAnybodyWanted = spare.some(({ candidates }, place) => candidates.length < month.places[place].candidates.length)
  for (const places of isAnybodyWanted ? [spare, month.places] : [spare]) fillPlaces({ ...month, places }, board)
  return board.assignments()
}

function fillPlaces(month: MonthToPlan, board: MonthBoard) {
  const ranked = month.places.map(({ candidates }) => grouped(candidates, ({ rank }) => rank))
  const ranks = new Set(ranked.flatMap((candidates) => [...candidates.keys()]))
  for (const rank of [...ranks].sort((a, b) => a - b)) {
    for (const [place, candidates] of ranked.entries()) giveWhole(month, board, place, candidates.get(rank) ?? [])
  }
  exchange(month, board)
}

/** Each guard gets all open days of the place that he can take. Who works least comes first, then who was there longer. */
function giveWhole({ guards }: MonthToPlan, board: MonthBoard, place: number, suitable: Candidate[]) {
  const sorted = suitable.sort((a, b) => b.days - a.days || guards[a.guard].id - guards[b.guard].id)
  const left = new Set(sorted.map(({ guard }) => guard))
  const isFree = (guard: number, day: number) => board.fits(guard, place, day) && !board.daysInTheWay(guard, place, day).length
  for (;;) {
    const open = openDays(board.missing[place])
    let next: number | undefined
    for (const guard of left) {
      if (next !== undefined && board.worked[guard] >= board.worked[next]) continue
      if (open.some((day) => isFree(guard, day))) next = guard
      else left.delete(guard)
    }
    if (next === undefined) return
    left.delete(next)
    for (const day of open) if (isFree(next, day)) board.give(next, place, day)
  }
}

const openDays = (missing: number[]) => missing.flatMap((count, day) => (count > 0 ? [day] : []))

/** So many people may change places for one hole. Short exchanges come first. */
const longestExchanges = [2, 6, 500]
/** A month that nobody can fill must not take minutes. */
const mostTries = 20_000_000

function exchange({ places }: MonthToPlan, board: MonthBoard) {
  const candidates = places.map((place) => [...place.candidates].sort((a, b) => a.rank - b.rank).map(({ guard }) => guard))
  const people = [...new Set(candidates.flat())]
  /** Days of places for which nobody was found since the last change. */
  const hopeless = new Set<string>()
  let tries = 0
  for (const longest of longestExchanges) {
    hopeless.clear()
    while (fillHoles(longest)) hopeless.clear()
  }

  /** Without anybody who is free on that day no exchange can help. */
  function isSomebodyFree(day: number): boolean {
    return people.some((guard) => board.isFree(guard, day))
  }

  function fillHoles(longest: number): boolean {
    let isBetter = false
    for (const [place, missing] of board.missing.entries()) {
      for (const day of openDays(missing)) {
        while (missing[day] > 0 && isSomebodyFree(day) && fill(place, day, longest, board.stepsMade())) {
          isBetter = true
          hopeless.clear()
        }
      }
    }
    return isBetter
  }

  /** Finds somebody for the day, and others for the days that he gives up for it. Since `begun` nobody moves twice. */
  function fill(place: number, day: number, left: number, begun: number): boolean {
    const key = `${place}/${day}`
    if (left === 0 || tries > mostTries || hopeless.has(key)) return false
    hopeless.add(key)
    tries += candidates[place].length
    const fitting = candidates[place].filter((guard) => board.fits(guard, place, day))
    const offers = fitting.map((guard) => ({ guard, givenUp: board.daysInTheWay(guard, place, day) }))
    const isThere = (guard: number) => board.placeOf(guard, day - 1) === place || board.placeOf(guard, day + 1) === place
    // Who gives up least comes first, of these one who works there on the next day anyway.
    const costOf = ({ guard, givenUp }: (typeof offers)[number]) => givenUp.length * 2 + (isThere(guard) ? 0 : 1)
    const isFilled = offers.sort((a, b) => costOf(a) - costOf(b)).some(({ guard, givenUp }) => move(guard, givenUp))
    if (isFilled) hopeless.delete(key)
    return isFilled

    function move(guard: number, givenUp: number[]): boolean {
      if (givenUp.some((each) => board.hasMovedSince(begun, guard, each))) return false
      const before = board.stepsMade()
      const holes = givenUp.map((each) => ({ day: each, place: board.placeOf(guard, each)! }))
      for (const hole of holes) board.takeBack(guard, hole.day)
      board.give(guard, place, day)
      if (holes.every((hole) => fill(hole.place, hole.day, left - 1, begun))) return true
      board.goBackTo(before)
      return false
    }
  }
}
