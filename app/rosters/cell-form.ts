import type { GridColumn, GridRow } from 'app/grid/customizations'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import type { Select } from 'core/utils/vyx-payroll-engine/records'

/** A small form over a cell: what it asks for, and with which values it begins. */
export interface CellForm {
  controls: FieldDef[]
  values: Record<string, unknown>
  /** Those of a shift. They replace the times of the form while nobody has changed these. */
  timesOf?(shiftCode: string): { inTime?: Select; outTime?: Select } | undefined
}

/** A column whose cells open such a form. `accepted` gets its values. */
export interface FormColumn<Entered = Record<string, unknown>> extends GridColumn {
  formOf(row: GridRow): CellForm
  accepted?(row: GridRow, entered: Entered): unknown
}
