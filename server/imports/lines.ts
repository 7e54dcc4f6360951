/** The lines of a workbook, each with the lines of its lists. What cannot be understood refuses the whole file. */
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { grouped } from 'core/utils/vyx-utility/grouped'
import { fieldId } from 'server/records/folder-plan'
import { labelOf } from 'server/records/values'
import { Refusal } from 'server/refusal'
import { cellText } from './cells'
import type { Cell, ReadSheet } from './read-workbook'
import { type Column, choicesSheet, numberHeading, type SheetPlan } from './sheets'

export type Cells = [FieldDef, NonNullable<Cell>][]

export interface Line {
  /** As spreadsheet programs count. */
  row: number
  cells: Cells
  lists: { field: FieldDef; lines: Cells[]; rows: number[] }[]
}

interface NumberedLine {
  row: number
  number: string
  cells: Cells
}

export function linesOf([records, ...lists]: [SheetPlan, ...SheetPlan[]], [first, ...others]: ReadSheet[]): Line[] {
  const lines = first ? linesIn(first, records.columns) : []
  const byNumber = grouped(lines, ({ number }) => number)
  const listLines = new Map<NumberedLine, Line['lists']>(lines.map((line) => [line, []]))

  for (const sheet of others) {
    if (sheet.name === choicesSheet || !sheet.rows.some(isFilled)) continue
    const wanted = sheet.name.trim().toLowerCase()
    const plan = lists.find(({ name }) => name.toLowerCase() === wanted) ?? lists.find(({ list }) => isIdOf(list!, wanted))
    if (!plan)
      throw new Refusal(422, `The sheet "${sheet.name}" is unknown. Please delete it, even if it is hidden, or name it as in the template.`)
    for (const [number, entries] of grouped(linesIn(sheet, plan.columns), (line) => line.number)) {
      const owners = byNumber.get(number) ?? []
      if (!number || owners.length !== 1) throw new Refusal(422, noOwner(sheet.name, entries[0].row, number, owners.length))
      const rows = entries.map(({ row }) => row)
      listLines.get(owners[0])?.push({ field: plan.list!, lines: entries.map(({ cells }) => cells), rows })
    }
  }
  return lines.map((line) => ({ row: line.row, cells: line.cells, lists: listLines.get(line) ?? [] }))
}

function noOwner(sheet: string, row: number, number: string, owners: number): string {
  const reason =
    owners > 1 ? `several lines of the first sheet have the number ${number}` : `no line of the first sheet has the number ${number}`
  return `Sheet "${sheet}", row ${row}: ${number ? reason : `"${numberHeading}" is empty`}.`
}

const isFilled = (row: Cell[]) => row.some((cell) => cellText(cell) !== '')

/** Lines that hold nothing but a number are empty. */
function linesIn({ name, rows: [headings = [], ...rows] }: ReadSheet, columns: Column[]): NumberedLine[] {
  const fields = fieldsOf(name, headings, rows, columns)
  for (const [at, field] of fields.entries()) {
    if (field?.type === 'date')
      refuseMonthFirst(
        `Sheet "${name}", "${labelOf(field)}"`,
        rows.map((row) => row[at]),
      )
  }
  return rows.flatMap((row, at) => {
    const cells = row.flatMap((cell, column): Cells => (fields[column] && cellText(cell) !== '' ? [[fields[column], cell!]] : []))
    const number = cellText(row[fields.indexOf(null)] ?? null)
    return cells.length ? [{ row: at + 2, number, cells }] : []
  })
}

/** The field of each column; null for the one with the numbers, nothing for an empty one. */
function fieldsOf(sheet: string, headings: Cell[], rows: Cell[][], columns: Column[]): (FieldDef | null | undefined)[] {
  if (!isFilled(headings) && rows.some(isFilled))
    throw new Refusal(422, `Sheet "${sheet}": the first row has to name the columns, as in the template. It is empty.`)
  const unknown: string[] = []
  const fields = headings.map((cell, at) => {
    // A long heading is often broken by hand.
    const heading = cellText(cell).replace(/\s+/g, ' ')
    if (heading) {
      const field = heading.toLowerCase() === numberHeading.toLowerCase() ? null : fieldNamed(sheet, heading, columns)
      if (field === undefined) unknown.push(`"${heading}"`)
      return field
    }
    const row = rows.findIndex((each) => cellText(each[at]) !== '')
    if (row >= 0 && !unknown.length) {
      throw new Refusal(422, `Sheet "${sheet}": the column of "${cellText(rows[row][at])}" in row ${row + 2} has no heading.`)
    }
  })
  if (unknown.length) throw new Refusal(422, `Sheet "${sheet}": ${unknownHeadings(unknown, fields.some(Boolean))}`)
  const twice = fields.find((field, at) => field && fields.indexOf(field) !== at)
  if (twice) throw new Refusal(422, `Sheet "${sheet}": the column "${twice.label}" is there twice.`)
  return fields
}

/**
 * Set to American dates, a spreadsheet program takes 03/08/2026 for 8 March, and keeps 15/08/2026 as a text. So in a column of both,
 * where no date is later than the 12th and no text earlier than the 13th, months and days have changed places. Where more texts such as
 * 08/15/2026 stand than days that others wrote first, the whole column was written with the month first.
 */
function refuseMonthFirst(place: string, cells: Cell[]) {
  const dates = cells.filter((cell) => cell instanceof Date)
  const texts = cells.flatMap((cell) => (typeof cell === 'string' ? [...cellText(cell).matchAll(writtenDate)] : []))
  const lateDates = dates.filter((date) => date.getUTCDate() > 12)
  const dayFirst = texts.filter(([, first]) => Number(first) > 12)
  const monthFirst = texts.filter(([, , second]) => Number(second) > 12)
  if (monthFirst.length > dayFirst.length + lateDates.length) {
    const [[text, month, day, year]] = monthFirst
    const example = `"${text}" has the month first, so others would be taken for another day`
    throw new Refusal(422, `${place}: ${example}. Write the day first in the whole column, as in ${day}-${month}-${year}.`)
  }
  // Many things begin on the first of a month.
  const areChanged = !lateDates.length && dayFirst.length === texts.length && dates.some((date) => date.getUTCDate() > 1)
  if (!areChanged || Math.min(dates.length, texts.length) < fewestOfBoth) return
  const [year, month, day] = dates[0].toISOString().slice(0, 10).split('-')
  const changed = `${month}-${day}-${year} became ${day}-${month}-${year}`
  const way = 'The formula =TEXT(A2,"mm-dd-yyyy"), with your column in place of A, gives back what was typed'
  throw new Refusal(422, `${place}: your spreadsheet program reads the month first, so ${changed}. ${way}.`)
}

const writtenDate = /^(\d\d?)[-/.](\d\d?)[-/.](\d{4}|\d\d)$/g

/** Fewer may stand so by chance. */
const fewestOfBoth = 3

function unknownHeadings(unknown: string[], isHeadingRow: boolean): string {
  if (!isHeadingRow) return `the first row has to name the columns, as in the template. It begins with ${unknown[0]}.`
  const columns = unknown.length > 1 ? `the columns ${unknown.join(', ')} are` : `the column ${unknown[0]} is`
  return `${columns} unknown. The template shows all that there are.`
}

/** Most ids are the words of the first label. So a template that was filled before a field got another one still fits. */
const isIdOf = (field: FieldDef, words: string) => fieldId(field).toLowerCase() === words.toLowerCase().replaceAll(' ', '')

/** By its heading in the template, by label or by id. */
function fieldNamed(sheet: string, heading: string, columns: Column[]): FieldDef | undefined {
  const wanted = heading.toLowerCase()
  const isNamed = (text: string | null | undefined) => text?.trim().toLowerCase() === wanted
  const [exact] = columns.filter((column) => isNamed(column.heading))
  const labelled = columns.filter(({ field }) => isNamed(field.label))
  if (!exact && labelled.length > 1) {
    const headings = labelled.map((column) => `"${column.heading}"`).join(' or ')
    throw new Refusal(422, `Sheet "${sheet}": "${heading}" names several columns. Please write ${headings}.`)
  }
  return (exact ?? labelled[0] ?? columns.find(({ field }) => isIdOf(field, wanted)))?.field
}
