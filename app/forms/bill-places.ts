import type { FieldDef } from 'core/lib/vyx-doctypes'
import { typeOf } from './field-list'

interface Place {
  order: number
  column?: 1 | 2
  isOfBill?: boolean
}

/** Fewer stand among the other fields. */
const shortestBill = 4

/**
 * Where fields stand in two columns. They are read line by line, but several figures in a row like a bill: down the left column,
 * then down the right one. What follows a bill begins a new line.
 */
export function billPlaces(fields: FieldDef[], isTotal: (field: FieldDef) => boolean): Map<FieldDef, Place> {
  const places = new Map<FieldDef, Place>()
  let order = 0
  for (let start = 0; start < fields.length; ) {
    const bill = figuresFrom(fields, start)
    if (areSums(bill, fields, start)) {
      for (const field of bill) places.set(field, { order: order++, column: 2, isOfBill: true })
      start += bill.length
      continue
    }
    if (bill.length < shortestBill) {
      const followsBill = places.get(fields[start - 1]!)?.isOfBill
      places.set(fields[start]!, { order: order++, column: followsBill ? 1 : undefined })
      start++
      continue
    }
    const left = leftLength(bill, isTotal)
    for (const [at, field] of bill.entries()) {
      const [column, line] = at < left ? ([1, at] as const) : ([2, at - left] as const)
      places.set(field, { order: order + 2 * line + column, column, isOfBill: true })
    }
    order += 2 * bill.length + 1
    start += bill.length
  }
  return places
}

/** The sums of a list stand below it, in a column of their own. A single figure among the fields that follow is none. */
function areSums(figures: FieldDef[], fields: FieldDef[], start: number): boolean {
  const isList = (field?: FieldDef) => field !== undefined && typeOf(field) === 'recordset'
  return figures.length > 1 ? fields.slice(0, start).some(isList) : figures.length === 1 && isList(fields[start - 1])
}

function figuresFrom(fields: FieldDef[], start: number): FieldDef[] {
  const end = fields.findIndex((field, at) => at >= start && typeOf(field) !== 'number')
  return fields.slice(start, end < 0 ? undefined : end)
}

/** Half of them, or up to a total near by, so that what is summed up stands together. */
function leftLength(bill: FieldDef[], isTotal: (field: FieldDef) => boolean): number {
  const half = Math.ceil(bill.length / 2)
  const ends = bill.flatMap((field, at) => (isTotal(field) ? [at + 1] : []))
  const distance = (end: number) => Math.abs(end - half)
  const [nearest = half] = ends.sort((one, other) => distance(one) - distance(other) || other - one)
  return distance(nearest) <= bill.length / 8 ? nearest : half
}
