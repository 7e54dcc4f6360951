/** How rows that are made from fields read: as the form of the record does, without what says nothing. One for each open list. */
import { folderRef } from 'app/data/folder-ref'
import { type Folder, folderService } from 'app/data/folder-service'
import type { Row } from 'app/data/vyx-rowset'
import { createFilters } from 'app/shell/filters'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import type { Filter } from 'core/utils/vyx-template'
import { pickedList, shownFieldIds } from 'core/utils/vyx-template/display-text'
import { screenText } from 'core/utils/vyx-template/screen-text'
import { idOf, linesOf, valueOfField, valuesOf } from 'core/utils/vyx-utility/record-values'
import { fieldPath, typeOf } from 'core/utils/vyx-utility/records'
import { distinctions, shownFields } from './row-preview'

/** Fields whose texts are read by the system, not by people. */
const programs: Record<string, string> = {
  businesspolicy: 'definition',
  esiPolicyMap: 'esicExpr',
  printTemplate: 'printPreviewTemplate',
}

/** Choices that tell of which time a record is. */
const periods = ['month', 'year']

const json = /^\s*(\[\s*[[{"]|\{\s*")/

export function createRowFilters(folder: Folder): Record<string, Filter> {
  const { doctypes, services } = folder
  const { doctypeId } = folder.ref
  const { timezone } = services.vyxShell.getEnv()
  const fields = new Map(shownFields(folder).map((field) => [field.id, field]))
  const picked = [...fields.values()].filter((field) => typeOf(field) === 'docpicker' && (field.displayOrder ?? -1) >= 0)
  const pickers = [...picked.filter(isPerson), ...picked.filter((field) => !isPerson(field))]
  const compiled = doctypes.compiledFolder(doctypeId, 'view').customField
  const changed = doctypes.fieldsOfActions(doctypeId)
  const ofPicked = new Map<string, Record<string, Filter>>()
  const evaluators = new WeakMap<Row, ReturnType<typeof doctypes.evaluate>>()

  return {
    ...createFilters(services),
    vyxHeading: headingOf,
    vyxApart: (row: Row) =>
      distinctions
        .map((id) => fields.get(id))
        .map((field) => field && textOf(field, valueOfField(row, field)))
        .filter(Boolean)
        .join(', '),
    vyxField(value, id: string, row: Row) {
      const field = fields.get(id)
      if (!field || !isShown(field, row)) return ''
      const text = textOf(field, value)
      return text && tells(field, row, text) ? text : ''
    },
    /** For lines of stored cards, which write their values themselves. */
    vyxTells(row: Row, id: string) {
      const field = fields.get(id)
      return !field || tells(field, row)
    },
  }

  /** What every record says, or this one's heading, is no news. Its month and what only steps change are, whatever the value. */
  function tells(field: FieldDef, row: Row, text = textOf(field, valueOfField(row, field))): boolean {
    const value = valueOfField(row, field)
    const isTold = changed.has(field.id ?? '') || periods.includes(String(field.datasource)) || !isSame(value, field.defaults)
    return isTold && text !== headingOf(row)
  }

  /** People go by their own names. A record without a name is about its employee, else about the first record that it picked. */
  function headingOf(row: Row): string | undefined {
    const { employeeName, applicantName } = valuesOf(row)
    const name = employeeName || applicantName || row.name
    if (name) return String(name)
    for (const field of pickers) {
      const text = isShown(field, row) && textOf(field, valueOfField(row, field))
      if (text) return text
    }
    return undefined
  }

  /** What the form hides does not count. */
  function isShown(field: FieldDef, row: Row): boolean {
    const visibleExpr = compiled[fieldPath(field)]?.visibleExpr
    if (!visibleExpr) return field.visible !== false
    // A record that several rows picked is frozen, and rules lend a record the caller.
    const evaluate = evaluators.get(row) ?? doctypes.evaluate({ row: Object.isFrozen(row) ? { ...row } : row })
    evaluators.set(row, evaluate)
    return evaluate({ expr: field.visibleExpr, transpiledFn: visibleExpr }) === true
  }

  function textOf(field: FieldDef, value: unknown): string {
    const type = typeOf(field)
    if (value === false || (type === 'number' && Number(value) === 0) || programs[doctypeId] === field.id) return ''
    if (typeof value === 'string' && json.test(value)) return ''
    if (type === 'recordset') return townsOf(value) || String(linesOf(value).length || '')
    const isNumbered = type === 'docpicker' && shownFieldIds(field).join() === 'id'
    if (!isNumbered) return screenText(field, value, timezone)
    return pickedList(value)
      .map((row) => numberAndName(screenText(field, [row], timezone), headingOfPicked(row as Row)))
      .join(', ')
  }

  function headingOfPicked(picked?: Row): unknown {
    if (!picked?.type) return ''
    const type = String(picked.type)
    const filters = ofPicked.get(type) ?? createRowFilters(folderService(services, folderRef(type, folder.ref.businessId)))
    ofPicked.set(type, filters)
    return filters.vyxHeading!(picked)
  }
}

/** Nobody knows a record by its number, so its name, or that of its customer, stands beside it, unless that is the number again. */
export const numberAndName = (number: string, name: unknown, between = ' ') => [...new Set([number, name])].filter(Boolean).join(between)

const isPerson = ({ id }: FieldDef) => id === 'employeeId'

/** "Pune, Thane +2": where somebody has his sites says more than how many they are. */
function townsOf(value: unknown): string {
  const towns = [...new Set(linesOf(value).flatMap(({ city }) => (typeof city === 'string' && city.trim()) || []))]
  const others = towns.length - 2
  return towns.slice(0, 2).join(', ') + (others > 0 ? ` +${others}` : '')
}

/** Choices are stored as their id or with their label. */
function isSame(value: unknown, usual: unknown): boolean {
  const keysOf = (each: unknown) => [each].flat().map((one) => String(idOf(one) ?? ''))
  return (usual ?? '') !== '' && keysOf(value).sort().join() === keysOf(usual).sort().join()
}
