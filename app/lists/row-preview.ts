/** How a record looks in its folder's list: markup that `preview-row.vue` fills with the record. */

import type { Folder } from 'app/data/folder-service'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { expandFieldTemplate, markupPaths } from 'core/utils/vyx-template'

/** The folder's own row, or one made from its fields. */
export function getPreviewTemplate(folder: Folder): string {
  const own = folder.settings?.rowTemplate
  return own && isReadable(own) ? own : generateHTML(shownFields(folder))
}

/** The fields of the kind of folder make the head of the row, those of the folder itself its lines. */
export function generateHTML(fields: FieldDef[]): string {
  if (!Array.isArray(fields)) return ''
  const previews = (isWanted: (order: number) => boolean) =>
    fields
      .filter(({ displayOrder }) => typeof displayOrder === 'number' && isWanted(displayOrder))
      .map((field) => expandFieldTemplate(field.previewTemplate, field))
      .join('\n')
  return [
    `<div class="preview-date"><span class="preview-busy" vyx-if="row.showLoader"></span><i>{{ row.txnDate | date:"dd MMM yyyy" }}</i></div>`,
    `<div class="preview-head">${previews((order) => order < 0)}</div>`,
    `<div class="preview-lines">${previews((order) => order >= 0)}</div>`,
  ].join('\n')
}

/** Markup that stored definitions name by address. */
export const rowTemplates: Record<string, string> = {
  'partials/tracking-row.html': `<div class="tracking-row" vyx-tap="rowClickHandler(row, props)">
  <b>{{ (row.type == "employees" && row.attributes.customFields.employeeName || row.name) | vyxTruncate:30 }}</b>
  <small>[{{ row.id }}]&nbsp; {{ row.createdByUserName }}</small>
  <small>{{ row.txnDate | date:"dd-MM-yyyy @ h:mma" }}</small>
</div>`,
}

/** A text that a saved view brings gives way to the folder's row when nobody can read it. */
export function isReadable(markup: string): boolean {
  try {
    markupPaths(markup)
    return true
  } catch {
    return false
  }
}

function shownFields(folder: Folder): FieldDef[] {
  const fields = folder.ask<FieldDef[]>('fields') ?? []
  const orderOf = ({ displayOrder }: FieldDef) => displayOrder ?? 0
  return fields.filter(({ type }) => type !== 'link').sort((one, other) => orderOf(one) - orderOf(other))
}
