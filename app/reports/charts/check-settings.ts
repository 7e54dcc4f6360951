/** Whether a chart can be drawn: what it is on, how that is counted, and whether the fields go together. */

import type { ReportValues } from 'core/brxl/components/reports/report-config'
import type { FieldDef } from 'core/lib/vyx-doctypes'

/** What is wrong, as people read it, or nothing. `fields` are those that a report can be on. */
export function settingsProblem({ numerics, aggBy, enum1, enum2 }: ReportValues, fields: FieldDef[], folderId: string): string | undefined {
  const invalid = 'Invalid report configuration. '
  const reported = Object.entries(numerics ?? {}).flatMap(([id, isOn]) => (isOn === true ? [id] : []))
  if (!reported.length) return invalid
  const isCounted = (id: string) => (folderId.startsWith('addressbook') ? aggBy : aggBy?.[id])
  if (!reported.every(isCounted)) return `${invalid}Hint: aggregate operator missing`

  const listOf = (id?: string | null) => fields.find((field) => field.id === id)?.recordsetId
  const lists = new Set(reported.map(listOf))
  const [list] = lists
  const fits = (id?: string | null) => !listOf(id) || listOf(id) === list
  return lists.size === 1 && fits(enum1) && fits(enum2) ? undefined : invalid
}
