/** What somebody typed into a cell, as a form would send it. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { optionText } from 'core/utils/vyx-template/display-text'
import { getMonthName } from 'core/utils/vyx-utility/calendar'
import { startOfDay } from 'server/records/dates'
import { chosenOption, optionIds } from 'server/records/select-options'
import { labelOf, pickedFolder } from 'server/records/values'
import { Refusal } from 'server/refusal'
import type { Cell } from './read-workbook'

type Filled = NonNullable<Cell>
type Reader = (cell: Filled, field: FieldDef) => unknown

const oneMinute = 60 * 1000
const oneDay = 24 * 60 * oneMinute
/** Spreadsheets count days from here. */
const countedFrom = Date.UTC(1899, 11, 30)

/** By the type of the field. What has no entry cannot be written into a cell. Picked records are found by `picked-records.ts`. */
const readers: Partial<Record<string, Reader>> = {
  text: readText,
  tel: readText,
  textarea: readText,
  password: readText,
  radio: readText,
  number: readNumber,
  switch: readSwitch,
  date: readDay,
  range: readRange,
  select: readChoice,
  categories: (cell, field) => partsOf(readText(cell, field)),
}

export const isPicked = (field: FieldDef) => pickedFolder(field) !== ''

export const isReadable = (field: FieldDef) => isPicked(field) || Object.hasOwn(readers, field.type ?? 'text')

/** Numbers and days have cells of their own kind; all others take texts, so that 00417 stays. */
export const isTextColumn = ({ type }: FieldDef) => !['number', 'date', 'switch'].includes(type ?? 'text')

export const readCell = (cell: Filled, field: FieldDef): unknown => readers[field.type ?? 'text']!(cell, field)

/** Texts from web pages and chats bring blanks of several kinds, and signs that nobody sees. */
export const cellText = (cell: Cell): string =>
  cell instanceof Date
    ? shownDate(cell)
    : String(cell ?? '')
        .replace(/[\u200b\u200e\u200f\u202a-\u202e\u2060\ufeff]/g, '')
        .replace(/[^\S\r\n]+/g, ' ')
        .trim()

/** A time alone is a moment of the day from which spreadsheets count. */
function shownDate(date: Date): string {
  const [day, time] = new Date(Math.round(date.getTime() / oneMinute) * oneMinute).toISOString().split('T')
  const isTime = Math.floor((date.getTime() - countedFrom) / oneDay) === 0
  return isTime ? time.slice(0, 5) : day.split('-').reverse().join('-')
}

/** A formula without a result, such as a name that was looked up and not found, or a telephone number in a cell for dates. */
export function refuseError(cell: Filled, field: FieldDef) {
  const text = cellText(cell)
  if (/^#(N\/A|REF!|VALUE!|DIV\/0!|NAME\?|NUM!|NULL!|SPILL!|CALC!)$/.test(text))
    throw fault(field, `the formula gives ${text}. Write the value, or leave the cell empty.`)
  if (/^#{3,}$/.test(text))
    throw fault(field, `the cell shows ${text}, because it is set to dates. Set it to text, and write the value again.`)
}

export const partsOf = (text: string): string[] =>
  text
    .split(/[,\n]/)
    .map((part) => part.trim())
    .filter(Boolean)

/** A sentence about one cell. The row is named by whoever reads the line. */
export const fault = (field: FieldDef, text: string) => new Refusal(422, `${labelOf(field)}: ${text}`)

function readText(cell: Filled, field: FieldDef): string {
  const text = cellText(cell)
  // Spreadsheet programs keep 15 digits of a number, and write a long one as "1.23457E+11": the rest of an account number is lost already.
  // From a .csv file they read that as 123457000000.
  const isCut = typeof cell === 'number' && (Math.abs(cell) >= 1e15 || /^(?=\d{12})\d{1,6}0+$/.test(text))
  if (isCut || /^\d(\.\d+)?E\+\d+$/i.test(text)) throw fault(field, `${text} has lost its last digits. Type it into a cell for text.`)
  return text
}

/** "12500,50" would become a hundredfold without its comma, and "0,125" a thousandfold. */
const writtenNumber = /^[-+]?(?=\.?\d)([1-9]\d{0,2}(,\d{2,3})*,\d{3}|\d*)(\.\d+)? ?%?$/

function readNumber(cell: Filled, field: FieldDef): number {
  if (typeof cell === 'number') return cell
  const text = cellText(cell)
  return writtenNumber.test(text) ? Number(text.replace(/[, %]/g, '')) : refuse(field, `"${text}" is not a number such as 12500.50.`)
}

const switches: Record<string, boolean> = { true: true, yes: true, y: true, 1: true, false: false, no: false, n: false, 0: false }

function readSwitch(cell: Filled, field: FieldDef): boolean {
  const text = cellText(cell)
  const known = Object.hasOwn(switches, text.toLowerCase()) ? switches[text.toLowerCase()] : undefined
  return known ?? refuse(field, `write "Yes" or "No" in place of "${text}".`)
}

const months = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']

/** Pasted without its look, a date of the years 1920 to 2100 is a number between these. */
const [firstCounted, lastCounted] = [7306, 73_415]

/** "2026-08-01" */
function readDay(cell: Filled, field: FieldDef): string {
  const day = dayIn(cell)
  if (day && day >= '1900' && startOfDay(day, '+00:00')) return day
  // A formula that points to an empty cell gives 0, which people see as this day.
  const text = cell instanceof Date && cell.getTime() === countedFrom ? '00-01-1900' : cellText(cell)
  const period = field.type === 'range' ? ', or a period such as 01-04-2026 to 31-03-2027' : ''
  throw fault(field, `"${text}" is not a date such as 31-12-2026${period}.`)
}

/** A written date has the day first, as people write it in India. It may be none of the calendar. */
function dayIn(cell: Filled): string | undefined {
  // Excel takes 1900 for a leap year, so 1 January comes as the day before. People write it where they know no date.
  if (cell instanceof Date) return dayText(cell).replace('1899-12-31', '1900-01-01')
  if (typeof cell === 'number' && cell >= firstCounted && cell <= lastCounted)
    return dayText(new Date(countedFrom + Math.floor(cell) * oneDay))
  const [first, second, third, time] = cellText(cell).split(/[-/. ]+/)
  const [years, day] = first?.length === 4 ? [first, third] : [third, first]
  const year = /^\d\d$/.test(years) ? `${Number(years) < 50 ? 20 : 19}${years}` : years
  const month = months.indexOf(String(second).slice(0, 3).toLowerCase()) + 1 || Number(second)
  const written = `${year}-${String(month).padStart(2, '0')}-${String(day).padStart(2, '0')}`
  return /^\d{4}-\d\d-\d\d$/.test(written) && (!time || /^\d\d?:\d\d/.test(time)) ? written : undefined
}

const dayText = (date: Date) => date.toISOString().slice(0, 10)

/** "01-04-2026 - 31-03-2027", also without blanks, or its beginning alone. */
function readRange(cell: Filled, field: FieldDef) {
  const isDate = field.rangeType === 'date' || field.rangeType === 'datetime-local'
  const read = isDate ? readDay : field.rangeType === 'time' ? readText : readNumber
  const [min, max] = cell instanceof Date ? [cell] : cellText(cell).split(/\s+(?:-|–|to)(?:\s+|$)|(?<=\d[-/. ]\d{4})[-–](?=\d)/i)
  return { min: read(min, field), ...(max && { max: read(max, field) }) }
}

/** By id or label. A text that names no option would be stored as it is, and nobody would find the record by it. */
function readChoice(cell: Filled, field: FieldDef): unknown {
  const text = readText(cell, field)
  const choices = choicesOf(field)
  const idOf = (part: string) => (choices.length ? (findChoice(choices, part) ?? refuse(field, `there is no "${part}".`)) : part)
  return field.allowMultiple ? partsOf(text).map(idOf) : idOf(text)
}

interface Choice {
  id: string
  label: string
}

/** By its id, its label, or of a month its full name or its number. */
export function findChoice(choices: Choice[], text: string): string | undefined {
  const wanted = text.toLowerCase()
  const namings: ((choice: Choice) => string | undefined)[] = [
    ({ id }) => id,
    ({ label }) => label,
    fullMonth,
    (choice) => fullMonth(choice) && String(Number(choice.id)),
  ]
  const found = namings.map((nameOf) => choices.find((choice) => nameOf(choice)?.toLowerCase() === wanted))
  return found.find(Boolean)?.id
}

/** "August" for the option "Aug". */
function fullMonth({ id, label }: Choice): string | undefined {
  const name = getMonthName(id)
  return name?.slice(0, 3) === label ? name : undefined
}

/** None for a select whose options a rule makes: `chooseComputed` looks at these. */
export const choicesOf = (field: FieldDef): Choice[] =>
  optionIds(field).map((id) => ({ id, label: optionText(field, chosenOption(field, id)).trim() }))

function refuse(field: FieldDef, text: string): never {
  throw fault(field, text)
}
