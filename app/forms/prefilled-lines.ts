/** Lines of a new record that are made by picking records and entering quantities. */

import type { FieldDef } from 'core/lib/vyx-doctypes'
import { optionKey } from 'core/utils/vyx-template/options'
import { vyxUtility } from 'core/utils/vyx-utility'
import { reactive } from 'vue'
import type { Row } from './record-form'

/** Stored with a transaction. */
export interface PrefillConfig {
  /** File of the page that fills the lines. */
  handler: string
  pageTitle?: string
  /** The list that is filled, the column that holds the picked record, and the columns that are entered. */
  recordsetId: string
  primaryDocpickerId: string
  inputFieldIds: string[]
}

interface PrefillPlan {
  recordset: FieldDef
  picker: FieldDef
  inputs: FieldDef[]
}

/** Nothing when the folder lacks the list or its picker; the record then begins empty. */
export function prefillPlan(fields: FieldDef[], config: PrefillConfig): PrefillPlan | undefined {
  const recordset = fields.find(({ id }) => id === config.recordsetId)
  const columns = recordset?.recordDef ?? []
  const picker = columns.find(({ id }) => id === config.primaryDocpickerId)
  return recordset && picker && { recordset, picker, inputs: columns.filter(({ id }) => config.inputFieldIds.includes(id!)) }
}

interface PrefilledLines {
  isPicked(row: Row): boolean
  toggle(row: Row): void
  valueOf(row: Row, input: FieldDef): unknown
  enter(row: Row, input: FieldDef, value: unknown): void
  /** Adds to a quantity, which may go below zero. */
  step(row: Row, input: FieldDef, by: number): void
  readonly count: number
  /** The picked lines by the numbers of their records. */
  lines(): Row[]
}

export function createPrefilledLines({ picker, inputs }: PrefillPlan): PrefilledLines {
  /** A line stays when its record is no longer picked, so that its quantities are there if it is picked again. */
  const entries = reactive(new Map<string, { isPicked: boolean; line: Row }>())
  const keyOf = (row: Row) => String(optionKey(picker, row))
  const lineOf = (row: Row) => entries.get(keyOf(row))?.line

  return {
    isPicked: (row) => entries.get(keyOf(row))?.isPicked ?? false,
    toggle(row) {
      const entry = entries.get(keyOf(row))
      if (entry) entry.isPicked = !entry.isPicked
      else entries.set(keyOf(row), { isPicked: true, line: newLine(row) })
    },
    valueOf: (row, input) => lineOf(row)?.[input.id!],
    enter,
    step: (row, input, by) => enter(row, input, (Number(lineOf(row)?.[input.id!]) || 0) + by),
    get count() {
      return [...entries.values()].filter(({ isPicked }) => isPicked).length
    },
    lines() {
      const picked = [...entries].filter(([, { isPicked }]) => isPicked)
      const rank = (key: string) => (/^\d+$/.test(key) ? Number(key) : Number.POSITIVE_INFINITY)
      return picked
        .sort(([one], [other]) => (rank(one) === rank(other) ? 0 : rank(one) - rank(other)))
        .map(([, { line }]) => vyxUtility.clone(line))
    },
  }

  function enter(row: Row, input: FieldDef, value: unknown) {
    const line = lineOf(row)
    if (line) line[input.id!] = value
  }

  function newLine(row: Row): Row {
    const given = inputs.filter(({ defaults }) => (defaults ?? null) !== null)
    return { [picker.id!]: [row], ...Object.fromEntries(given.map(({ id, defaults }) => [id!, vyxUtility.clone(defaults)])) }
  }
}
