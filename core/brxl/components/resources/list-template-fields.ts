/** The part of a folder's filter editor that decides how its list looks: rows from a template, or a grid of chosen columns. */
import type { DoctypeArgs, FieldDef, QueryFn, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { grid, radio, sheet, text, textarea, toggle } from './field-builders'
import { cells } from './field-previews'

/** One column of the folder's grid. */
export type GridColumn = { id?: string; label?: string; visible: boolean; cellFreeze: boolean }

/** The members of the grid component's events that the chooser of columns uses. */
interface GridReady {
  api: { setColumnsVisible(ids: string[], visible: boolean): void; sizeColumnsToFit(): void }
}
interface RowSelected {
  node: { data?: GridColumn; isSelected(): boolean | undefined }
  api: { redrawRows(params: { rowNodes: unknown[] }): void }
}

export function filterTemplateEditFields(vyxDoctypes: VyxDoctypes): QueryFn<FieldDef[]> {
  return (args) =>
    ({ doctypeId, values }) => [
      radio(
        'template',
        'Template',
        [
          { text: 'List', value: 'list' },
          { text: 'Grid', value: 'vgrid' },
        ],
        { defaults: 'list' },
      ),
      sheet('listTemplate', 'List Properties', [
        textarea('previewTemplate', 'Row Template', { path: 'previewTemplate', hideLabel: true, rows: 30 }),
      ]),
      sheet('gridTemplate', 'Grid Properties', [
        grid('gridCols', 'Columns', chooserColumns(), {
          path: 'gridCols',
          hideLabel: true,
          visible: true,
          readonly: false,
          data: gridColumns(vyxDoctypes, args, doctypeId, values?.gridCols as GridColumn[] | undefined),
          gridOptions: chooserOptions(),
        }),
      ]),
    ]
}

/** Every field of the folder, with what was chosen for it before. */
function gridColumns(vyxDoctypes: VyxDoctypes, args: DoctypeArgs, doctypeId: string, chosen?: GridColumn[] | null): GridColumn[] {
  const before = new Map(chosen?.map((column) => [column.id, column]))
  const fields = vyxDoctypes.queryDoctype(args)<FieldDef[]>(doctypeId, [{ fields: 1 }]) ?? []
  return fields.map(({ id, label }) => ({
    id,
    label,
    visible: before.get(id)?.visible ?? true,
    cellFreeze: before.get(id)?.cellFreeze ?? false,
  }))
}

const chooserColumns = () => [
  text('id', '', { path: 'id', readonly: true }),
  text('label', 'Field', { path: 'label', readonly: true, cellFreeze: true }),
  toggle('visible', 'Visible', { path: 'visible', readonly: false, cellTemplate: cells.switch }),
  toggle('cellFreeze', 'Freeze', { path: 'cellFreeze', readonly: false, cellTemplate: cells.switch }),
]

const chooserOptions = () => ({
  rowSelection: { mode: 'multiRow', enableClickSelection: false },
  defaultColDef: { filter: false },
  onGridReady({ api }: GridReady) {
    api.setColumnsVisible(['id'], false)
    api.sizeColumnsToFit()
  },
  onRowSelected({ node, api }: RowSelected) {
    if (!node.data) return
    node.data.visible = node.isSelected() === true
    if (!node.data.visible) node.data.cellFreeze = false
    api.redrawRows({ rowNodes: [node] })
  },
})
