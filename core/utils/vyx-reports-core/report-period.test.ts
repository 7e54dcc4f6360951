import { expect, it } from 'vitest'
import { type ListReportConfig, periodAsked, reportTitle, textAt } from './index'

const december = { month: '12', year: '2026' }
const ofMonth = 'status == "approved" and month == getCurrentMonth() and year == getCurrentYear()'

it.each([
  [{ filters: ofMonth }, 'month'],
  [{ filters: 'year == getCurrentYear()' }, 'year'],
  [{ projections: { cols: [{ header: 'Left', expr: 'if(getMonth(left) == getCurrentMonth(), 1, 0)' }] } }, 'month'],
  [
    {
      config: [
        { title: '', dataSource: '', projections: { cols: [] } },
        { title: '', dataSource: '', filters: ofMonth, projections: { cols: [] } },
      ],
    },
    'month',
  ],
  [{ filters: 'name == "getCurrentMonth()"' }, undefined],
  [{ filters: 'getCurrentMonth( ==' }, undefined],
  [{}, undefined],
] as [ListReportConfig, string | undefined][])('%j asks for a %s', (config, asked) => {
  expect(periodAsked(config)).toBe(asked)
})

it('the chosen month stands in place of the clock, and every other text stays as it is', () => {
  expect(textAt(ofMonth, december)).toBe('(((status == "approved") and (month == "12")) and (year == "2026"))')
  expect(textAt(ofMonth, { year: '2026' })).toContain('getCurrentMonth')
  for (const text of ['*', 'name', 'name == "getCurrentMonth()"', 'getCurrentMonth( ==', '']) expect(textAt(text, december)).toBe(text)
  expect([{ period: december }, { period: { year: '2026' } }, {}].map((more) => reportTitle({ title: 'ECR', ...more }))).toEqual([
    'ECR, December 2026',
    'ECR, 2026',
    'ECR',
  ])
})
