import type { FieldDef } from 'core/lib/vyx-doctypes'
import { expect, it } from 'vitest'
import { settingsProblem } from './check-settings'
import { seriesColors } from './colors'
import { chartPoints, type ReportType } from './points'
import { businessClock, mapWindow, marksAt, type RangeCode, tickedParts, windowOf, windowText } from './ranges'

const clock = businessClock('+05:30')
const at = (text: string) => Date.parse(`${text}+05:30`)

it.each<[ReportType, number[]]>([
  ['rate', [5, 3, 4]],
  ['deltaRate', [0, -2, 1]],
  ['cumulative', [5, 8, 12]],
])('shows values as %s', (type, expected) => {
  const rows = [5, 3, 4].map((value) => ({ date: '2026-08-03T18:30:00.000Z', a: { value } }))
  expect(chartPoints(rows, type).map(({ values }) => values.a)).toEqual(expected)
})

it.each<[RangeCode, string, string]>([
  ['1D', '2026-08-05T00:00', '5 August'],
  ['1W', '2026-07-29T00:00', '29 July to 4 August'],
  ['1Yq', '2025-08-05T00:00', '5 August 2025 to 4 August 2026'],
])('begins and ends %s by the clock of the business', (range, from, text) => {
  const now = at('2026-08-05T01:00')
  const window = windowOf(range, clock, now)
  expect(window).toEqual({ from: at(from), to: range === '1D' ? now : at('2026-08-05T00:00') })
  expect(windowText(window, clock, now)).toBe(text)
})

it('shows a map of the last 24 hours, unless somebody chose its time', () => {
  const now = at('2026-08-05T01:00')
  const chosen = { _start: '2017-03-01T00:00:00.000Z', _end: '2017-03-04T00:00:00.000Z' }
  expect(mapWindow({ _start: null, _end: null }, now)).toEqual({ from: at('2026-08-04T01:00'), to: now })
  expect(mapWindow(chosen, now)).toEqual({ from: Date.parse(chosen._start), to: Date.parse(chosen._end) })
})

it.each<[RangeCode, string, string | undefined]>([
  ['1D', '2017-03-05T00:00', 'Mar 05'],
  ['1W', '2017-03-06T00:00', 'Week #10'],
  ['1M', '2017-04-01T00:00', "Apr'17(Q2)"],
  ['1M', '2017-05-01T00:00', "May'17"],
  ['3Mw', '2017-05-08T00:00', undefined],
  ['1Yq', '2017-07-01T00:00', "Q3'17"],
])('marks where a larger part of the calendar begins: %s, %s', (range, time, mark) => {
  expect(marksAt([at(time)], range, clock)).toEqual([mark])
})

it('names a month once, though two weeks begin in its first days', () => {
  const weeks = ['2026-10-03', '2026-10-05', '2026-10-12', '2026-11-02'].map((day) => at(`${day}T00:00`))
  expect(marksAt(weeks, '3Mw', clock)).toEqual(["Oct'26(Q4)", undefined, undefined, "Nov'26"])
})

it('writes only labels that find room', () => {
  for (const [count, width] of [
    [24, 1200],
    [18, 680],
    [100, 600],
    [2, 60],
    [1, 10],
    [0, 600],
  ] as const) {
    const parts = tickedParts(count, width, '1D').sort((one, other) => one - other)
    expect(parts.at(-1)).toBe(count ? count - 1 : undefined)
    for (const [index, part] of parts.slice(1).entries()) expect(((part - parts[index]!) * width) / count).toBeGreaterThanOrEqual(50)
  }
})

it('tells all series apart', () => {
  expect(new Set(seriesColors).size).toBe(114)
  expect(seriesColors.every((color) => /^#[0-9a-f]{6}$/.test(color))).toBe(true)
})

const fields: FieldDef[] = [{ id: 'hours' }, { id: 'items.qty', recordsetId: 'items' }, { id: 'fines.sum', recordsetId: 'fines' }]
const invalid = 'Invalid report configuration. '

it.each([
  ['nothing to report on', { numerics: { hours: false } }, 'visits', invalid],
  ['no operator', { numerics: { hours: true }, aggBy: {} }, 'visits', `${invalid}Hint: aggregate operator missing`],
  ['an operator is there for contacts', { numerics: { route: true }, aggBy: {} }, 'addressbook', undefined],
  ['a list by itself', { numerics: { 'items.qty': true }, aggBy: { 'items.qty': 'sum' }, enum1: 'items.qty' }, 'visits', undefined],
  ['a list by another one', { numerics: { 'items.qty': true }, aggBy: { 'items.qty': 'sum' }, enum1: 'fines.sum' }, 'visits', invalid],
  ['a list and a field', { numerics: { 'items.qty': true, hours: true }, aggBy: { 'items.qty': 'sum', hours: 'sum' } }, 'visits', invalid],
])('checks its settings: %s', (_name, report, folderId, problem) => {
  expect(settingsProblem(report, fields, folderId)).toBe(problem)
})
