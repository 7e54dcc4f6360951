import type { FieldDef } from 'core/lib/vyx-doctypes'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { computed, customRef, type InjectionKey, inject } from 'vue'
import type { RecordForm } from './record-form'

export interface ControlProps {
  field: FieldDef
  form: RecordForm
}

/** What the row around a control lends it, so that label and message belong to its input. */
interface RowIds {
  input: string
  label: string
  message: string
}

export const rowIdsKey: InjectionKey<RowIds> = Symbol('row ids')

/** What a cell lends the control that edits it. */
export interface CellAround {
  /** The value is complete: the editor closes. */
  accept(): void
  /** What the control says about a text that is no value yet: it may still be looked for when the cell has been left. */
  unfinished?(): { text: string; value?: Promise<unknown> } | undefined
}

export const cellKey: InjectionKey<CellAround> = Symbol('cell')

/** The value of a control's field, and the attributes of the element that takes it. */
export function useControl<Value = unknown>(props: ControlProps) {
  const ids = inject(rowIdsKey, undefined)
  const path = computed(() => fieldPath(props.field))
  return {
    path,
    // Not computed: a text may change a record in place, which is then still the same for whoever compares.
    value: customRef<Value | null | undefined>(() => ({
      get: () => props.form.value<Value>(path.value),
      set: (value) => props.form.write(path.value, value),
    })),
    isLocked: computed(() => props.form.isLocked(props.field)),
    attributes: computed(() => ({
      id: ids?.input,
      name: props.field.id,
      'aria-invalid': props.field.valid === false || undefined,
      'aria-describedby': props.field.valid === false ? ids?.message : undefined,
    })),
    /** For a group of inputs in place of a single one. */
    groupAttributes: computed(() => ({
      id: ids?.input,
      role: 'group',
      'aria-labelledby': ids?.label,
      'aria-describedby': props.field.valid === false ? ids?.message : undefined,
    })),
  }
}
