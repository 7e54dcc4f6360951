/** How a record looks in its folder's list: markup that `preview-row.vue` fills with the record. */

import type { Folder } from 'app/data/folder-service'
import { defaultsOfType } from 'core/brxl/components/resources/resource-definitions'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { expandFieldTemplate, markupPaths } from 'core/utils/vyx-template'
import { typeOf } from 'core/utils/vyx-utility/records'

/** The folder's own row, that of its kind, or one made from its fields. */
export function getPreviewTemplate(folder: Folder): string {
  const own = folder.settings?.rowTemplate
  if (own && isReadable(own)) return withPlainLines(own)
  return (
    rowTemplates[folder.kind.rowTemplate ?? ''] ?? generateHTML(shownFields(folder), folder.doctypes.fieldsOfActions(folder.ref.doctypeId))
  )
}

/** What tells two records with the same name apart, as far as their folder has it. */
export const distinctions = ['poNo', 'issueNo', 'supplier', 'mobile', 'designation', 'customerId', 'contractPeriod', 'employeeId', 'state']

/**
 * A heading, and a line for each field of the folder itself. `createRowFilters` says how a value reads. Where the record stands
 * comes first: a phone cuts what does not fit into a few lines.
 */
function generateHTML(fields: FieldDef[], changed: ReadonlySet<string>): string {
  if (!Array.isArray(fields)) return ''
  const isState = (field: FieldDef) => typeOf(field) === 'select' && changed.has(field.id ?? '')
  return [
    '<div class="preview-date"><span class="preview-busy" vyx-if="row.showLoader"></span><i>{{ row.txnDate | date:"dd MMM yyyy" }}</i>',
    '<small>{{ row.createdByUserName }}</small></div>',
    '<div class="preview-head"><b>[{{ row.id }}] {{ row | vyxHeading }}</b></div>',
    `<div class="preview-lines">${fields
      .filter(({ id = '', displayOrder }) => Number(displayOrder ?? -1) >= 0 || distinctions.includes(id))
      .sort((one, other) => Number(isState(other)) - Number(isState(one)))
      .map(lineOf)
      .join('\n')}</div>`,
  ].join('\n')
}

/** Pictures are shown as such, and a field may bring a preview of its own. */
function lineOf(field: FieldDef): string {
  const type = typeOf(field)
  const isText = type !== 'media' && field.previewTemplate === defaultsOfType(type)?.previewTemplate
  return expandFieldTemplate(isText ? labelledLine : field.previewTemplate, field)
}

const labelledLine =
  '<div class="preview-template-row"><div class="preview-template-label">${label}:</div>' +
  '<div class="preview-template-value">{{ row.${path} | vyxField:"${id}":row }}</div></div>'

/**
 * Stored cards write "Customer: Name: North Mill" and "Rec. Belt No: BeltNo: 7", days that break at their dashes, a dash before a name
 * that may be missing, and also what every record says.
 */
const withPlainLines = (card: string) =>
  card
    .replace(/(<div class="preview-template-value">)\s*(?:Name|BeltNo):\s*(?=\{\{)/g, '$1')
    .replace(ownLine, `$1 vyx-if="row | vyxTells:'$3'"$2`)
    .replace(/(?<=> ?|\}\} - )\{\{[^}]*\| date:[^}]*\}\}/g, '<span class="preview-day">$&</span>')
    .replace(/\s-\s\{\{ row\.name \}\}/g, ' <span vyx-if="row | vyxHeading">- {{ row | vyxHeading }}</span>')

/** A label, and beside it a field of the record. */
const ownLine =
  /(<div class="preview-template-row")(?![^>]*vyx-if)([^>]*>\s*<div class="preview-template-label">.*?<\/div>\s*<div class="preview-template-value">\s*\{\{ row\.attributes\.customFields\.(\w+))/g

/** Markup that stored definitions name by address. */
export const rowTemplates: Record<string, string> = {
  'partials/tracking-row.html': `<div class="tracking-row" vyx-tap="rowClickHandler(row, props)">
  <b>{{ (row.type == "employees" && row.attributes.customFields.employeeName || row.name) | vyxTruncate:30 }}</b>
  <small>[{{ row.id }}]&nbsp; {{ row | vyxApart }}</small>
</div>`,
  'partials/groups-row.html': `<div class="kind-row"><b>{{ row.name }}</b> <small>{{ row.id }}</small></div>`,
  'partials/devices-row.html': `<div class="kind-row">
  <b>{{ row.name | vyxTruncate:30 }}</b>
  <span vyx-if="row.attributes.customFields.deviceAvailable">Available</span>
  <span vyx-each="holder in row.attributes.customFields.deviceIssuedTo" vyx-if="!row.attributes.customFields.deviceAvailable">Issued To: {{ holder.attributes.customFields.employeeName || holder.name }}</span>
  <small>[{{ row.id }}]</small>
</div>`,
  'partials/addressbook-row.html': `<div class="kind-row">
  <b><span vyx-if="row.code">{{ row.code }} - </span>{{ row.name }}</b>
  <a vyx-if="row.type == 'team' && row.mobile" href="tel:{{ row.mobile }}">{{ row.mobile | vyxMobileNumber }}</a>
  <a vyx-if="row.type == 'accounts' && row.phone" href="tel:{{ row.phone }}">{{ row.phone | vyxMobileNumber }}</a>
  <small>{{ row | vyxAddressLine }}</small>
  <small vyx-if="row.type == 'team'">{{ row.status }}</small>
  <button vyx-if="row.type == 'accounts' && sharesFolders(row)" type="button" vyx-tap="openSharedFolders(row)"><img src="{{ webServerBaseUrl }}/media/logo/{{ row.businessId }}" alt="" loading="lazy"> Shared folders</button>
</div>`,
  'partials/products-row.html': `<div class="kind-row">
  <b>{{ row.name | vyxTruncate:30 }}</b>
  <span>{{ row.price }}</span>
  <small><span vyx-if="row.code">[{{ row.code }}]&nbsp; </span>{{ row.status }}</small>
</div>`,
  'partials/media-row.html': `<div class="media-row">
  <img src="{{ webServerBaseUrl }}/media/thumbnail/{{ row.id }}" alt="" loading="lazy">
  <b>{{ row.name }}</b>
  <small><span vyx-if="row.attributes.originalname">[ {{ row.attributes.originalname }} ]</span> {{ row.createdByUserName }}</small>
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

export function shownFields(folder: Folder): FieldDef[] {
  const fields = folder.ask<FieldDef[]>('fields') ?? []
  const orderOf = ({ displayOrder }: FieldDef) => displayOrder ?? 0
  return fields.filter(({ type }) => type !== 'link').sort((one, other) => orderOf(one) - orderOf(other))
}
