import { describe, expect, it } from 'vitest'
import { vyxPayrollEngine } from '.'
import { midnight, timezone } from './testing'

const { getHrsFromTimeSlot, getMinsListFromTimeSlot, getInAndOutTimeForShift, isAllocationInShiftTime, getDatesWithMinsListFromRange } =
  vyxPayrollEngine

function halfHours(from: number, to: number): number[] {
  return Array.from({ length: (to - from) / 30 + 1 }, (_, at) => from + at * 30)
}

describe('hours between two times', () => {
  it.each([
    ['0480', '0960', 8],
    ['1200', '0480', 12],
    ['0480', '0480', 24],
    ['0000', '0000', 24],
    ['1410', '0000', 0.5],
    ['0480', null, 0],
    [480, 495, 0.25],
    [480, 1000, 8.67],
    [1425, 0, 0.25],
    [960, 15, 8.25],
    [1335, 405, 8.5],
  ])('from %s to %s are %s', (inTime, outTime, hours) => {
    expect(getHrsFromTimeSlot(inTime, outTime)).toBe(hours)
  })

  it('does not take the record of an expression for a time', () => {
    const call = getHrsFromTimeSlot as (...input: unknown[]) => number
    expect(call('0480', { id: 1 })).toBe(0)
    expect(call('0480', '0960', { id: 1 })).toBe(8)
  })
})

describe('slots between two times', () => {
  it.each([
    ['0480', '0960', halfHours(480, 930)],
    ['1200', '0480', [...halfHours(1200, 1410), ...halfHours(0, 450)]],
    ['0480', '0480', [...halfHours(480, 1410), ...halfHours(0, 450)]],
    ['1380', '0000', [1380, 1410]],
    ['1410', '0030', [1410, 0]],
    [480, 1000, [...halfHours(480, 960), 10]],
    [495, 975, halfHours(495, 945)],
    [480, 495, [480]],
    [480, undefined, []],
  ])('from %s to %s', (inTime, outTime, slots) => {
    expect(getMinsListFromTimeSlot(inTime, outTime)).toEqual(slots)
  })
})

describe('slots that a range of date-times blocks', () => {
  const at = (date: string, time: string) => new Date(`${date}T${time}:00${timezone}`)

  it.each([
    ['one day', '01 09:00', '01 17:00', { '2017-04-01': halfHours(540, 1050) }],
    ['one day, a late end', '01 09:00', '01 17:45', { '2017-04-01': [...halfHours(540, 1050), 29] }],
    ['a whole day', '01 00:00', '01 23:59', { '2017-04-01': [...halfHours(0, 1410), 29] }],
    ['a night', '01 22:15', '02 06:10', { '2017-04-01': [1320, 1350, 1380, 1410], '2017-04-02': halfHours(0, 420) }],
    [
      'three days',
      '01 00:00',
      '03 23:59',
      { '2017-04-01': halfHours(0, 1410), '2017-04-02': halfHours(0, 1410), '2017-04-03': halfHours(0, 1410) },
    ],
    ['no time at all', '02 10:00', '01 10:00', {}],
  ])('%s', (_name, from, to, expected) => {
    const [min, max] = [from, to].map((text) => at(`2017-04-${text.slice(0, 2)}`, text.slice(3)))
    const days = getDatesWithMinsListFromRange({ min, max: max.toISOString() }, timezone)
    expect(days.map(({ dtString, minsList }) => [dtString, minsList])).toEqual(
      Object.entries(expected).map(([date, slots]) => [midnight(date), slots]),
    )
  })
})

describe('times that give the hours entered for a shift', () => {
  it.each([
    ['0480', '1200', 8, 2, '0720', '1320'],
    ['0480', '0960', 6, 3, '0600', '1140'],
    ['0480', '0960', 10, 0, '0480', '0960'],
    ['1200', '0480', 8, 0, '0000', '0480'],
    ['1200', '0480', 10, 17, '1320', '0060'],
    ['0480', '0960', 7.75, 0.25, '0495', '0975'],
  ])('%s to %s with %s and %s hours', (shiftIn, shiftOut, working, overtime, inTime, outTime) => {
    expect(getInAndOutTimeForShift({ inTime: { id: shiftIn }, outTime: shiftOut }, working, overtime)).toEqual({ inTime, outTime })
  })

  it.each([8.33, 6.33, 0.02, 11.98])('%s hours read back the same', (hours) => {
    const { inTime, outTime } = getInAndOutTimeForShift({ inTime: '1200', outTime: '0480' }, hours, 0)
    expect(getHrsFromTimeSlot(inTime, outTime)).toBe(hours)
  })
})

it.each([
  ['1260', '0420', true],
  ['1200', '0480', true],
  ['0120', '0360', false],
  ['1170', '0480', false],
  ['1200', '0510', false],
  [null, '0420', true],
  [{ id: '1260' }, '', true],
  [1260, '0420', false],
])('%s to %s lies within the night shift: %s', (inTime, outTime, within) => {
  expect(isAllocationInShiftTime({ inTime: '1200', outTime: { id: '0480' } }, { inTime, outTime } as never)).toBe(within)
})
