import type { GridColumn, GridRow } from 'app/grid/customizations'
import type { FieldDef } from 'core/lib/vyx-doctypes'

/** A small form over a cell: what it asks for, and with which values it begins. */
export interface CellForm {
  controls: FieldDef[]
  values: Record<string, unknown>
}

/** A column whose cells open such a form. `accepted` gets its values. */
export interface FormColumn<Entered = Record<string, unknown>> extends GridColumn {
  formOf(row: GridRow): CellForm
  accepted?(row: GridRow, entered: Entered): void
}
