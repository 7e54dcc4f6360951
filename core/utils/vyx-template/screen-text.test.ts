import type { FieldDef } from 'core/utils/vyx-utility/records'
import { expect, it } from 'vitest'
import { screenText } from './screen-text'

const cases: [FieldDef, unknown, string][] = [
  [{ type: 'date' }, '2027-03-03T18:30:00.000Z', '04 Mar 2027'],
  [{ type: 'datetime-local' }, '2027-03-04T03:30:00.000Z', '04 Mar 2027, 09:00'],
  [
    { type: 'range', rangeType: 'date' },
    { min: '2026-12-21T18:30:00.000Z', max: '2026-12-23T18:30:00.000Z' },
    '22\u00a0Dec – 24\u00a0Dec\u00a02026',
  ],
  [{ type: 'location' }, { latitude: 18.520430291, longitude: 73.9 }, '18.52043, 73.90000'],
  [{ type: 'range', rangeType: 'number' }, { min: 1000, max: 5000 }, '1000 - 5000'],
  [{ type: 'number', format: '%.2f' }, 1234567.125, '1,234,567.13'],
  [{ type: 'number', format: '%.4f' }, -1234.56789, '-1,234.5679'],
  [{ type: 'number', format: '%d' }, 24800, '24,800'],
  [{ type: 'number', format: null }, 20270104, '20270104'],
  [{ type: 'number', format: '%.2f' }, null, ''],
  [{ type: 'text' }, '1234567', '1234567'],
]
it.each(cases)('%j with %j reads "%s"', (field, value, text) => expect(screenText(field, value, '+05:30')).toBe(text))
