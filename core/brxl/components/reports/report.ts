/** The controls beside a statistical report that narrow it to values of the two fields it is analysed by. */
import type { FieldDef, QueryFn, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { customFields } from '../resources/custom-fields'
import { recordChartFilter } from './record-charts'
import { type ReportValues, reportOnFields } from './report-config'

interface Analysis {
  /** The field that `config` names. */
  fieldId?: string | null
  /** Id of the hidden field that stands in while there is none. */
  placeholder: string
  displayOrder: number
  /** Folders whose documents are picked directly; any other control is the folder's own field. */
  pickedFolders: string[]
}

/** What the folder itself has under the id of a field. */
interface OwnFields {
  field(fieldId: string): FieldDef
  filter(fieldId: string): FieldDef | undefined
}

/** Differences from the fields that a report can be on. */
const screenKeys: Record<string, FieldDef> = {
  // Partners narrow the chart of a single day only.
  partners: { visibleExpr: 'range == "1D"' },
  'employees.id': { label: 'Employee', primaryFilterId: 'employeeName', textFields: { employeeName: true } },
}

/** Reads `config`, the report's settings. `row` may bring the screen's callbacks. */
export function reportFields(vyxDoctypes: VyxDoctypes): QueryFn<FieldDef[]> {
  return (args) =>
    ({ doctypeId, config, diff, row }) => {
      const { enum1, enum2 } = (config ?? {}) as ReportValues
      const own: OwnFields = {
        field: (fieldId) => customFields(vyxDoctypes).fieldDef(args)({ doctypeId, fieldId }),
        filter: (fieldId) => recordChartFilter(vyxDoctypes, args, doctypeId, fieldId),
      }
      const controls = [
        analysisControl({ fieldId: enum1, placeholder: 'enum1Dropdown', displayOrder: 1, pickedFolders: ['employees'] }, own),
        analysisControl({ fieldId: enum2, placeholder: 'enum2Selected', displayOrder: 2, pickedFolders: ['employees', 'partners'] }, own),
      ]
      tellScreen(row, 'setEnum1Selected', diff?.['result.enum1Dropdown'])
      tellScreen(row, 'setEnum2Selected', diff?.['result.enum2Selected'])
      return controls
    }
}

function analysisControl(analysis: Analysis, own: OwnFields): FieldDef {
  const { fieldId, placeholder, displayOrder, pickedFolders } = analysis
  const offered = reportOnFields().find(({ id }) => id === fieldId)
  if (!fieldId) return { id: placeholder, type: 'hidden' }
  if (!offered) {
    const filter = own.filter(fieldId)
    return filter ? { ...filter, displayOrder } : { id: placeholder, type: 'hidden' }
  }
  const control = { ...offered, ...screenKeys[fieldId] }
  if (pickedFolders.includes(control.doctypeId ?? '')) return { ...control, displayOrder }
  return { ...own.field(fieldId), label: control.label, path: '', displayOrder, notnull: false }
}

function tellScreen(callbacks: Record<string, unknown> | null | undefined, name: string, changed: unknown) {
  const callback = callbacks?.[name]
  if ((changed ?? null) !== null && typeof callback === 'function') callback()
}
