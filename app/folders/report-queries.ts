/** What reports ask of a folder. */

import type { Folder } from 'app/data/folder-service'
import type { AppMenuEntry, FieldDef } from 'core/lib/vyx-doctypes'

export const getCombinedReports = (folder: Folder) => folder.ask<AppMenuEntry[]>('combinedFilters')
export const getGstReports = (folder: Folder) => folder.ask<AppMenuEntry[]>('gstReportFilters')

/** The columns that a report starts with: the names of picked records, and what every kind of folder has. */
export function getDefaultProjections(folder: Folder): Record<string, Record<string, unknown>> {
  const projections: Record<string, Record<string, unknown>> = {}
  for (const { id = '', type, label, textField, displayOrder } of folder.ask<FieldDef[]>('fields') ?? []) {
    if (type === 'docpicker') projections[id] = { [String(textField)]: { visible: true, label: `${label} ( Name )` } }
    else if ((displayOrder ?? 0) < 0) projections[id] = { visible: true, label }
  }
  return projections
}
