/**
 * How each type of field shows in a list row (preview) and in a grid cell or option (cell).
 *
 * A text is filled twice: first `${...}` and `<% %>` from the field's own definition, then `{{ }}` and the `vyx-` attributes
 * from the record that is shown. The first step may name only keys that every definition of the type has.
 */

/** A cell is its preview without the label, under class names of its own. */
export function makeCellTemplate(preview: string): string {
  return preview.replaceAll('attributes.preview.', '').replaceAll('${label}:', '').replaceAll('preview-', 'cell-')
}

const row = (content: string) => `<div class="preview-template-row">${content}</div>`
const value = (content: string) => `<div class="preview-template-value">${content}</div>`
const labelled = (content: string) => row(`<div class="preview-template-label">\${label}:</div>${value(content)}`)
const thumbnails = (list: string, width: number) =>
  `<img vyx-each="file in ${list}" width="${width}" src="{{ webServerBaseUrl }}/media/thumbnail/{{ file.id || file }}">`

const chosenTextFields = (from: string) =>
  `<% var ids = _.filter(Object.keys(${from} || {}).sort(), function (id) { return ${from}[id] === true }) %>`
const nameWithoutAny = '<% if (ids.length === 0) ids = ["name"] %>'

/** One entry for each id in `ids`, read from the picked document at `document`. */
const textFieldsOf = (document: string, named: boolean) =>
  '<% _.forEach(ids, function (id, index) { %><% if (index > 0) { %>, <% } %>' +
  `<span style="color: {{ row.isRowDirty ? 'red' : '' }}">${named ? "{{ '${id}' | vyxUcase }}: " : ''}` +
  `{{ ${document}.\${id} || ${document}.attributes.customFields.\${id} || '---' }}</span><% }) %>`

/** A line's cell by the type of its column `def`; any other type shows the formatted value. */
const columnCells: Record<string, string> = {
  media: thumbnails('item.${def.id}', 30),
  docpicker:
    chosenTextFields('def.textFields') +
    nameWithoutAny +
    `<span vyx-if="isArray(item.\${def.id})">${textFieldsOf('item.${def.id}[0]', true)}</span>`,
  date: "{{ item.${def.id} | vyxDateToLocalTimezone | date:'dd-MM-yyyy' }}",
  select: '<span vyx-if="!isArray(item.${def.id})">{{ item.${def.id}.${def.textField} }}</span>',
  'map-marker': '<span vyx-if="isObject(item.${def.id})">&#128205;</span>',
  password: '&#8226;&#8226;&#8226;&#8226;&#8226;&#8226;',
  hidden: '',
}
const otherCell = '<span vyx-if="!isArray(item.${def.id})">{{ item.${def.id} | vyxFormat:\'${def.format}\' }}</span>'

const columnCell = [
  ...Object.entries(columnCells).map(([type, cell], index) => `<% ${index ? '} else ' : ''}if (def.type === "${type}") { %>${cell}`),
  `<% } else { %>${otherCell}<% } %>`,
].join('')

const eachColumn = (content: string) => `<% _.forEach(recordDef, function (def) { %>${content}<% }) %>`

export const previews = {
  scalar: labelled("{{ row.${path} | vyxFormat:'${format}' }}"),
  labelOnly: '<div>${label}:</div>',
  password: labelled('&#8226;&#8226;&#8226;&#8226;&#8226;&#8226;'),
  date: labelled("{{ row.${path} | vyxDateToLocalTimezone | date:'dd MMM yyyy' }}"),
  range: labelled('{{ row.${path}.min | vyxFormatRange }} - {{ row.${path}.max | vyxFormatRange }}'),
  select: labelled(
    '<% if (allowMultiple === true) { %>' +
      "<span vyx-each=\"item, index in row.${path}\">{{ index > 0 ? ', ' : '' }}{{ item.${textField} || item }}</span>" +
      '<% } else { %>{{ row.${path}.${textField} }}<% } %>',
  ),
  location: labelled('[ lat : {{ row.${path}.latitude }}, lng : {{ row.${path}.longitude }} ]'),
  media: row(value(thumbnails('row.${path}', 25))),
  docpicker: chosenTextFields('textFields') + nameWithoutAny + labelled(textFieldsOf('row.${path}[0]', true)),
  recordset:
    '<div vyx-if="isArray(row.${path}) && row.${path}.length > 0"><div class="preview-template-title">${label}</div>' +
    `<table class="preview-template-table"><tr>${eachColumn('<th>${def.label}</th>')}</tr>` +
    `<tr vyx-each="item in row.\${path}">${eachColumn(`<td>${columnCell}</td>`)}</tr></table></div>`,
  /** Title of a record: its number and name. */
  recordTitle: row('<b>[{{ row.id }}] - {{ row.name }}</b>'),
  creator: row('<b>{{ row.createdBy[0].attributes.customFields.employeeName }}</b>'),
}

export const cells = {
  select: row(value('{{ row.${path}.${textField} }}')),
  switch: '<div>{{ row.${path} | vyxBoolean | vyxShowHtml }}</div>',
  docpicker: makeCellTemplate(chosenTextFields('textFields') + row(value(textFieldsOf('row.${path}[0]', false)))),
  creator: row('<b>{{ row.createdBy[0].name }}</b>'),
}
