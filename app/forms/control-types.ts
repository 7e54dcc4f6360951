import type { FieldDef } from 'core/lib/vyx-doctypes'
import type { Component } from 'vue'
import { isSection, sectionFields, typeOf } from './field-list'
import LockedValue from './locked-value.vue'

const files = import.meta.glob<Component>('./controls/*.vue', { eager: true, import: 'default' })

/** By type of field: the name of the file is the type. */
const controls = new Map(Object.entries(files).map(([file, control]) => [file.slice('./controls/'.length, -'.vue'.length), control]))

/** Types that another control shows as well. */
const sharedControls: Record<string, string> = {
  number: 'text',
  search: 'text',
  tel: 'text',
  url: 'text',
  email: 'text',
  password: 'text',
  'datetime-local': 'date',
  time: 'date',
  month: 'date',
  week: 'date',
  mapRoute: 'map-route',
}

/** These have something to show or to open when their value is locked. All others give way to the plain value. */
const showsWhenLocked = new Set([
  'select',
  'docpicker',
  'media',
  'location',
  'map-marker',
  'map-route',
  'recordset',
  'link',
  'label',
  'controlset',
  'propertysheet',
  'propertysheet-radio',
  'propertysheet-checkboxgroup',
])

/** Texts that hold whole pages of markup, whatever their type says. */
const layouts = ['printPreviewTemplate', 'rowTemplate', 'previewTemplate', 'headerTemplate', 'bodyTemplate']

export const holdsLayout = (field: FieldDef) => ['text', 'textarea'].includes(typeOf(field)) && layouts.includes(field.id ?? '')

/** The control of a field. What has none yet shows its value as text. */
export function controlOf(field: FieldDef, isLocked: boolean): Component {
  const type = controlType(field)
  const control = controls.get(type)
  return control && (!isLocked || showsWhenLocked.has(type)) ? control : LockedValue
}

/** Whether there is more to see than text. A section is as good as its fields. */
export function hasControl(field: FieldDef): boolean {
  return isSection(field) ? sectionFields(field).some(hasControl) : controls.has(controlType(field))
}

/** A definition may name its control: "vyx-select" is `select.vue`. A text that is an expression says what it is for. */
function controlType(field: FieldDef): string {
  if (field.domain && ['text', 'textarea'].includes(typeOf(field))) return 'lexpr'
  if (holdsLayout(field)) return 'textarea'
  const named = typeof field.ctrlType === 'string' ? field.ctrlType.replace(/^vyx-/, '') : typeOf(field)
  return controls.has(named) ? named : (sharedControls[named] ?? named)
}
