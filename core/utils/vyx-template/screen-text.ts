/** Values as the screens of the app write them. What is stored, printed or exported keeps the patterns of `displayText`. */
import { type FieldDef, typeOf } from 'core/utils/vyx-utility/records'
import { writeDay, writePeriod } from 'core/utils/vyx-utility/written-days'
import { toBusinessClock } from './business-date'
import { displayText } from './display-text'

type TextOf = typeof displayText

/** One line of text for a value of any type: days as "04 Mar 2027", sums as "125,000.00". Empty for none. */
export function screenText(field: FieldDef, value: unknown, timezone?: string): string {
  if ((value ?? '') === '') return ''
  return (texts[typeOf(field)] ?? displayText)(field, value, timezone)
}

const day =
  (withTime: boolean): TextOf =>
  (_field, value, timezone) =>
    writeDay(toBusinessClock(value, timezone), withTime)

const texts: Record<string, TextOf> = {
  date: day(false),
  'datetime-local': day(true),
  range(field, value, timezone) {
    const { rangeType } = field
    if (rangeType !== 'date' && rangeType !== 'datetime-local') return displayText(field, value, timezone)
    const { min, max } = value as { min?: unknown; max?: unknown }
    const period = { min: toBusinessClock(min, timezone), max: toBusinessClock(max, timezone) }
    // It breaks between its ends only.
    return writePeriod(period, rangeType === 'datetime-local')
      .replace(/ (?!–)/g, '\u00a0')
      .replace('–\u00a0', '– ')
  },
  // To the metre.
  location: (_field, value) => {
    const { latitude, longitude } = value as Record<string, unknown>
    return [latitude, longitude].map((degrees) => Number(degrees).toFixed(5)).join(', ')
  },
  // A number without a format may be that of a paper.
  number(field, value, timezone) {
    const text = displayText(field, value, timezone)
    return field.format?.includes('%') ? withSeparators(text) : text
  },
}

const withSeparators = (figure: string) => figure.replace(/\B(?<!\.\d*)(?=(\d{3})+(?!\d))/g, ',')
