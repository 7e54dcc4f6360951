/** Changes the cells of a sheet: opens them, lends the grid library a frame for each editor, and takes over what was entered. */
import type { GridApi, ICellEditorComp, ICellEditorParams } from 'ag-grid-community'
import type CellEditor from 'app/forms/cell-editor.vue'
import { typeOf } from 'app/forms/field-list'
import { pickedFolder, pickerFilters, shownFields } from 'app/forms/picked-folder'
import type { RecordForm } from 'app/forms/record-form'
import { useServices } from 'app/services'
import { useOpenWork } from 'app/shell/open-work'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { clone, isEqual } from 'core/utils/vyx-utility/objects'
import { valueOfField } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { onScopeDispose, shallowRef, useTemplateRef } from 'vue'
import type { Sheet } from './sheet'
import type { SheetRow } from './sheet-row'
import type { GridCell, GridColumn } from './types'

/** The cell that is being edited, with the element that the library has made for its editor. */
interface OpenEditor extends GridCell {
  row: SheetRow
  element: HTMLElement
  typed?: string
  /** Of a cell that the field's own control edits. */
  form?: RecordForm
  field?: FieldDef
  before?: unknown
}

interface Drawn {
  sheet: Sheet
  api(): GridApi<SheetRow>
  columnOf(id: string): GridColumn | undefined
}

/** A switch is turned by the key that opens it, and several records are picked on a page of their own. */
const opensItself = ({ type, allowMultipleSelection }: FieldDef) => type === 'switch' || (type === 'docpicker' && allowMultipleSelection)
const dates = ['date', 'datetime-local', 'time', 'month', 'week']
const inCell = ['text', 'number', 'tel', 'url', 'email', 'search', 'select', ...dates]

export function openingOf({ field, editor }: GridColumn): 'itself' | 'over' | 'inside' {
  if (editor || !field) return 'over'
  if (opensItself(field)) return 'itself'
  return inCell.includes(typeOf(field)) && !field.allowMultiple && !field.allowNullValue ? 'inside' : 'over'
}

/** Nothing but the keyboard writes into a part of a date, so the digit that opens its box must also reach it. */
export const takesKeyItself = ({ field, editor }: GridColumn, key: string) =>
  !editor && field !== undefined && dates.includes(typeOf(field)) && /^\d$/.test(key)

/** Opens a cell for what is pasted into it. */
export const pasteKey = 'Paste'
export const takesPaste = ({ field, editor }: GridColumn) => !editor && field !== undefined && !opensItself(field)

/** The component draws the open editor as "fieldEditor" or, where the column brings one, as "ownEditor". */
export function useCellEditing({ sheet, api, columnOf }: Drawn) {
  const services = useServices()
  const { dialogs, navigator } = services
  const editor = shallowRef<OpenEditor>()
  const fieldEditor = useTemplateRef<InstanceType<typeof CellEditor>>('fieldEditor')
  const ownEditor = useTemplateRef<{ leave(): unknown; hasChanges?(): boolean }>('ownEditor')
  onScopeDispose(useOpenWork().add({ hasChanges: isTypedOver }))

  /** The library's frame for an editor. It asks for the value only when the edit was accepted. */
  class EditorFrame implements ICellEditorComp<SheetRow> {
    private readonly element = document.createElement('div')

    init({ data, column, eventKey }: ICellEditorParams<SheetRow>) {
      const own = columnOf(column.getColId())!
      this.element.className = openingOf(own) === 'over' ? 'editor over' : 'editor'
      this.element.style.minWidth = `${column.getActualWidth()}px`
      const typed = eventKey === pasteKey ? '' : eventKey?.length === 1 ? eventKey : undefined
      sheet.focused({ row: data, column: own })
      editor.value = { row: data, column: own, element: this.element, typed, ...(!own.editor && editedField(data, own)) }
    }

    getGui = () => this.element

    /** A reader tells what the small form is for. */
    afterGuiAttached() {
      this.element.closest('[role="dialog"]')?.setAttribute('aria-label', editor.value?.column.label ?? '')
    }

    getValue() {
      takeValue()
      return undefined
    }

    destroy() {
      end()
    }
  }

  return { editor, EditorFrame, open, clear, accept: () => editor.value && api().stopEditing() }

  function open(cell: GridCell, key?: string) {
    const { row, column } = cell
    if (openingOf(column) !== 'itself') {
      const rowIndex = api().getRowNode(row.key)?.rowIndex
      if (typeof rowIndex === 'number' && !editor.value) api().startEditingCell({ rowIndex, colKey: column.id, key })
      return
    }
    if (!sheet.canEdit(row, column)) return
    const field = column.field!
    const value = valueOfField(row.record, field)
    if (field.type === 'switch') sheet.accept(row, column, value !== true)
    else pickSeveral(cell, field, value)
  }

  function pickSeveral({ row, column }: GridCell, field: FieldDef, value: unknown) {
    const form = sheet.formOf(row)
    const folder = pickedFolder(services, field, form)
    navigator.push('partials/docpicker.html', {
      field,
      folder,
      filters: pickerFilters(field, form),
      searched: {},
      shown: shownFields(folder, field),
      picked: value ?? [],
      done: (picked: unknown[]) => sheet.accept(row, column, picked),
    })
  }

  function clear({ row, column }: GridCell) {
    if (!column.field || !sheet.canEdit(row, column)) return
    sheet.accept(row, column, Array.isArray(valueOfField(row.record, column.field)) ? [] : null)
  }

  function editedField(row: SheetRow, { field }: GridColumn) {
    const form = sheet.formOf(row)
    const own = form.fields.find((each) => fieldPath(each) === fieldPath(field!)) ?? field!
    return { form, field: own, before: clone(form.value(fieldPath(own))) }
  }

  /** What stands in an open cell is no change of the sheet yet, and would go with the page. */
  function isTypedOver(): boolean {
    return holdsOther(editor.value) || ownEditor.value?.hasChanges?.() === true
  }

  /** Whether the row's form has another value in the cell's field than before. */
  function holdsOther({ form, field, before }: Partial<OpenEditor> = {}): boolean {
    return form !== undefined && field !== undefined && !isEqual(form.value(fieldPath(field)) ?? null, before ?? null)
  }

  function takeValue() {
    const { form, field, before, row, column } = editor.value ?? {}
    if (column?.editor) {
      const value = ownEditor.value?.leave()
      end()
      if (value !== undefined) sheet.accept(row!, column, value)
    }
    if (!form || !field) return
    const unfinished = fieldEditor.value?.leave()
    const value = clone(form.value(fieldPath(field)))
    end()
    if (unfinished?.value) sheet.acceptLater(row!, column!, unfinished.text, unfinished.value)
    else if (unfinished?.text) sheet.notFound(row!, column!, unfinished.text)
    else if (unfinished) dialogs.showNotice(`"${column!.label}" was not complete. It stays as it was.`)
    // Whoever leaves the cell empty has given up the name that was not found.
    else if (column!.accepted || row!.unfound.has(fieldPath(field)) || !isEqual(value ?? null, before ?? null))
      sheet.accept(row!, column!, value)
  }

  /** Only this value is taken back: others of the row may have changed meanwhile. */
  function end() {
    const open = editor.value
    editor.value = undefined
    if (holdsOther(open)) open!.form!.write(fieldPath(open!.field!), open!.before)
  }
}
