/** How rows that are made from fields read: as the form of the record does, without what says nothing. One for each open list. */
import type { Folder } from 'app/data/folder-service'
import type { Row } from 'app/data/vyx-rowset'
import { createFilters } from 'app/shell/filters'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import type { Filter } from 'core/utils/vyx-template'
import { displayText } from 'core/utils/vyx-template/display-text'
import { getObjectValueByKey } from 'core/utils/vyx-utility/record-paths'
import { fieldPath, typeOf } from 'core/utils/vyx-utility/records'
import { shownFields } from './row-preview'

/** Fields whose texts are read by the system, not by people. */
const programs: Record<string, string> = {
  businesspolicy: 'definition',
  esiPolicyMap: 'esicExpr',
  printTemplate: 'printPreviewTemplate',
}

/** What tells two records with the same name apart, as far as their folder has it. */
const distinctions = ['mobile', 'designation', 'customerId', 'contractPeriod', 'employeeId', 'state']

const json = /^\s*(\[\s*[[{"]|\{\s*")/

export function createRowFilters(folder: Folder): Record<string, Filter> {
  const { doctypes, services } = folder
  const { doctypeId } = folder.ref
  const { timezone } = services.vyxShell.getEnv()
  const fields = new Map(shownFields(folder).map((field) => [field.id, field]))
  const pickers = [...fields.values()].filter((field) => typeOf(field) === 'docpicker' && (field.displayOrder ?? -1) >= 0)
  const texts = doctypes.compiledFolder(doctypeId, 'view').customField
  const evaluators = new WeakMap<Row, ReturnType<typeof doctypes.evaluate>>()

  return {
    ...createFilters(services),
    vyxHeading: (row: Row) => row.name || headingOf(row)?.text,
    vyxApart: (row: Row) =>
      distinctions
        .map((id) => fields.get(id))
        .map((field) => field && textOf(field, getObjectValueByKey(row, fieldPath(field))))
        .filter(Boolean)
        .join(', '),
    vyxField(value, id: string, row: Row) {
      const field = fields.get(id)
      const isHeading = !row.name && headingOf(row)?.field === field
      return field && !isHeading && isShown(field, row) ? textOf(field, value) : ''
    },
  }

  /** A record without a name is about the first record that it picked. */
  function headingOf(row: Row) {
    for (const field of pickers) {
      const text = isShown(field, row) && textOf(field, getObjectValueByKey(row, fieldPath(field)))
      if (text) return { field, text }
    }
    return undefined
  }

  /** What the form hides does not count. */
  function isShown(field: FieldDef, row: Row): boolean {
    const visibleExpr = texts[fieldPath(field)]?.visibleExpr
    if (!visibleExpr) return field.visible !== false
    const evaluate = evaluators.get(row) ?? doctypes.evaluate({ row })
    evaluators.set(row, evaluate)
    return evaluate({ expr: field.visibleExpr, transpiledFn: visibleExpr }) === true
  }

  function textOf(field: FieldDef, value: unknown): string {
    const isNumber = typeOf(field) === 'number'
    if (value === false || (isNumber && Number(value) === 0) || programs[doctypeId] === field.id) return ''
    if (typeof value === 'string' && json.test(value)) return ''
    return typeOf(field) === 'recordset' ? countOf(field, value) : displayText(field, value, timezone)
  }
}

/** "3 Locations", "1 Location", on one line. */
function countOf({ label = '' }: FieldDef, lines: unknown): string {
  if (!Array.isArray(lines) || lines.length === 0) return ''
  return `${lines.length}\u00a0${lines.length === 1 ? label.replace(/([^s])s$/, '$1') : label}`
}
