import { describe, expect, it } from 'vitest'
import type { Guard, MonthToPlan, Place } from './month-board'
import { planMonth } from './plan-month'

const early = { from: 360, to: 840 }
const night = { from: 1320, to: 1800 }
const days = 4

const place = (times: Place['times'], candidates: number[] | Record<number, number>, missing = Array(days).fill(1)): Place => ({
  times,
  missing,
  candidates: Array.isArray(candidates)
    ? candidates.map((guard) => ({ guard, rank: 3, days: 0 }))
    : Object.entries(candidates).map(([guard, rank]) => ({ guard: Number(guard), rank, days: 0 })),
})
const guard = (id: number, away: number[] = [], shifts: Guard['shifts'] = []): Guard => ({
  id,
  shifts,
  away: Array.from({ length: days }, (_, day) => away.includes(day)),
})

/** For each place the ids of its guards, a letter a day: "1112". */
function planned({ places, guards }: MonthToPlan): string[] {
  const plan = planMonth({ places, guards })
  expect(new Set(plan.map((each) => `${each.guard}/${each.day}`)).size).toBe(plan.length)
  return places.map((_, index) =>
    Array.from({ length: days }, (_, day) => {
      const there = plan.filter((each) => each.place === index && each.day === day).map((each) => guards[each.guard].id)
      return there.sort().join('+') || '-'
    }).join(' '),
  )
}

describe('planning a month', () => {
  it.each<[string, MonthToPlan, string[]]>([
    [
      'takes who suits best, and comes back to him after his leave',
      { guards: [guard(1), guard(2, [1])], places: [place(early, { 0: 3, 1: 1 })] },
      ['2 1 2 2'],
    ],
    [
      'takes who works less, then the lower number',
      { guards: [guard(3), guard(2), guard(1, [], [{ day: 0, times: early }])], places: [place(early, [0, 1, 2], [0, 1, 1, 1])] },
      ['- 2 2 2'],
    ],
    [
      'leaves eight hours between two shifts, also with those of the next month',
      {
        guards: [
          guard(
            1,
            [],
            [
              { day: -1, times: night },
              { day: 4, times: early },
            ],
          ),
        ],
        places: [place(night, [0])],
      },
      ['1 1 1 -'],
    ],
    [
      'gives nobody a second shift on a day',
      { guards: [guard(1)], places: [place(early, [0]), place(undefined, [0], [1, 0, 0, 0])] },
      ['1 1 1 1', '-'.concat(' - - -')],
    ],
    [
      'swaps two guards where only one of them can take the other place',
      { guards: [guard(1), guard(2)], places: [place(early, [0, 1]), place(early, [0])] },
      ['2 2 2 2', '1 1 1 1'],
    ],
    [
      'swaps a night as well when the rest after it is missing',
      // Only 1 can take the early shift of the third day, and he has the nights.
      { guards: [guard(1), guard(2)], places: [place(night, { 0: 1, 1: 3 }), place(early, [0], [0, 0, 1, 0])] },
      ['1 2 2 1', '- - 1 -'],
    ],
    [
      'takes nobody from his site while two others can change places',
      { guards: [guard(1), guard(2), guard(3)], places: [place(early, { 0: 4, 1: 4 }), place(early, { 0: 4, 2: 6 })] },
      ['2 2 2 2', '1 1 1 1'],
    ],
    [
      'fills what it can when there are too few',
      { guards: [guard(1, [3]), guard(2, [3])], places: [place(early, [0, 1], [2, 2, 3, 2])] },
      ['1+2 1+2 1+2 -'],
    ],
  ])('%s', (_, month, expected) => {
    expect(planned(month)).toEqual(expected)
  })
})
