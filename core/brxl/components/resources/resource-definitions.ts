/** The catalogue of field types: for each type that a business can store, a new record with its defaults. */
import type { FieldDef, StoredFieldType } from 'core/utils/vyx-utility/records'
import { cells, makeCellTemplate, previews } from './field-previews'

export { makeCellTemplate } from './field-previews'

/**
 * The base of all types but `recordset`. Callers spread it first and put their own keys after it;
 * the other way round, the blanks here would overwrite them. The object is built inside the
 * function, so a caller may change its record without touching the next one.
 */
function scalarDef(type: string): FieldDef {
  return {
    type,
    label: '',
    path: '',
    includeInFilters: true,
    includeInReports: true,
    displayOrder: null,
    ...shownAs(previews.scalar),
    cellFreeze: false,
    readonlyExpr: null,
    overrideExpr: null,
    visibleExpr: null,
    validExpr: null,
    validFailMsg: 'Validation failed',
    visible: null,
    defaults: null,
    format: '',
  }
}

/** In the order in which editors offer the types. */
export const resourceDefinitions: Record<StoredFieldType, () => FieldDef> = {
  // The stored definition brings the type "tel".
  tel: () => textDef('text'),
  text: () => textDef('text'),
  // Both templates are replaced after the spread. With the preview alone replaced, the grid cell
  // would keep the scalar template and show the password.
  password: () => ({ ...textDef('password'), ...shownAs(previews.password) }),
  // Only the preview changes, so the value 'long' gives just the caption in a list row, but 'long'
  // in a grid cell.
  textarea: () => ({ ...textDef('textarea'), previewTemplate: previews.labelOnly }),
  date: () => ({ ...scalarDef('date'), ...shownAs(previews.date), allowNullValue: false, expr: '' }),
  // The format overrides the blank one of the base, which is why 3 is shown as 3.00.
  number: () => ({ ...scalarDef('number'), expr: '', isAutoIncrement: false, format: '%.2f' }),
  range: () => ({ ...scalarDef('range'), rangeType: 'number', ...shownAs(previews.range) }),
  switch: () => ({ ...scalarDef('switch'), cellTemplate: cells.switch }),
  'map-marker': () => scalarDef('map-marker'),
  mapRoute: () => ({ ...scalarDef('mapRoute'), filters: null }),
  select: () => ({
    ...scalarDef('select'),
    textField: 'name',
    valueField: 'id',
    notnull: false,
    absolute: false,
    targetBusinessId: null,
    source: {},
    allowMultiple: false,
    previewTemplate: previews.select,
    cellTemplate: cells.select,
    expr: '',
  }),
  categories: () => ({ ...scalarDef('categories'), categories: null }),
  // `textFields` maps names of fields to true or false; while it is empty, a list row falls back
  // to the name of the picked record.
  docpicker: () => ({
    ...scalarDef('docpicker'),
    allowMultipleSelection: false,
    allowSelectAll: false,
    valueField: 'id',
    textFields: {},
    allowTextFieldEdit: false,
    primaryFilterId: 'name',
    doctypeId: null,
    filters: null,
    preload: null,
    absolute: false,
    targetBusinessId: null,
    source: null,
    previewTemplate: previews.docpicker,
    cellTemplate: cells.docpicker,
  }),
  location: () => ({ ...scalarDef('location'), ...shownAs(previews.location) }),
  media: () => ({ ...scalarDef('media'), disableAttachments: false, ...shownAs(previews.media), allowMultiple: true }),
  // Written out in full, so a key added to `scalarDef` does not arrive here. It has no filter or
  // report flags, and `visible` starts as true, not null. The cell template is the preview text
  // with every 'attributes.preview.' cut out, so a change to the preview reaches the cell as well.
  recordset: () => ({
    type: 'recordset',
    label: '',
    path: '',
    displayOrder: null,
    readonlyExpr: null,
    visibleExpr: null,
    validExpr: null,
    validFailMsg: 'Validation failed',
    visible: true,
    previewTemplate: previews.recordset,
    cellTemplate: previews.recordset.replaceAll('attributes.preview.', ''),
    cellFreeze: false,
    template: 'list',
    recordDef: [],
    expr: '',
  }),
  // The rules in settings-rules read `dest` as the folder whose fields stand on the left of the
  // assignments in `inputs` and `filters`.
  link: () => ({ ...scalarDef('link'), src: null, dest: null, txnId: null, inputs: null, filters: null, conditions: null }),
}

/** The default record of a type, or nothing for a type that no field can have. */
export function defaultsOfType(type: unknown): FieldDef | undefined {
  // Looks at own keys only: a plain lookup of 'constructor' would find an inherited function and
  // call it.
  return Object.hasOwn(resourceDefinitions, String(type)) ? resourceDefinitions[type as StoredFieldType]() : undefined
}

const textDef = (type: string): FieldDef => ({ ...scalarDef(type), expr: '', placeholder: null })

/**
 * Derives the cell from the preview, so the two cannot drift apart. This constant and `textDef`
 * are set after the catalogue, which works because its entries run only when called; calling one
 * while the module is still loading above would throw.
 */
const shownAs = (preview: string): FieldDef => ({ previewTemplate: preview, cellTemplate: makeCellTemplate(preview) })
