/** The part of a folder's filter editor that decides how its list looks: rows from a template, or a grid of chosen columns. */
import { askFolder } from 'core/brxl/components/ask-folder'
import type { DoctypeArgs, FieldDef, QueryFn, VyxDoctypes } from 'core/lib/vyx-doctypes'
import { grid, radio, section, text, textarea, toggle } from './field-builders'
import { cells } from './field-previews'

/** One column of the folder's grid. */
type GridColumn = { id?: string; label?: string; visible: boolean; cellFreeze: boolean }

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
      section('listTemplate', 'List Properties', [
        textarea('previewTemplate', 'Row Template', { path: 'previewTemplate', hideLabel: true, rows: 30 }),
      ]),
      section('gridTemplate', 'Grid Properties', [
        grid('gridCols', 'Columns', chooserColumns(), {
          path: 'gridCols',
          hideLabel: true,
          visible: true,
          readonly: false,
          data: gridColumns(vyxDoctypes, args, doctypeId, values?.gridCols as GridColumn[] | undefined),
        }),
      ]),
    ]
}

const withoutColumn = ['link', 'password', 'hidden']

/** The fields that can be columns, in the order of the view; new ones stand behind. */
function gridColumns(vyxDoctypes: VyxDoctypes, args: DoctypeArgs, doctypeId: string, chosen?: GridColumn[] | null): GridColumn[] {
  const fields = askFolder<FieldDef[]>(vyxDoctypes, args, doctypeId, 'fields') ?? []
  const places = new Map(chosen?.map(({ id }, place) => [id, place]))
  const placeOf = ({ id }: FieldDef) => places.get(id) ?? places.size
  return fields
    .filter(({ type }) => !withoutColumn.includes(type ?? ''))
    .sort((one, other) => placeOf(one) - placeOf(other))
    .map(({ id, label }) => {
      const before = chosen?.[places.get(id) ?? -1]
      return { id, label, visible: before?.visible ?? true, cellFreeze: before?.cellFreeze ?? false }
    })
}

const chooserColumns = () => [
  text('id', '', { path: 'id', readonly: true }),
  text('label', 'Field', { path: 'label', readonly: true, cellFreeze: true }),
  toggle('visible', 'Visible', { path: 'visible', readonly: false, cellTemplate: cells.switch }),
  toggle('cellFreeze', 'Freeze', { path: 'cellFreeze', readonly: false, cellTemplate: cells.switch }),
]
