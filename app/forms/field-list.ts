/** The definitions of a form's fields: what is missing in them, and how the shown ones follow those that were evaluated. */

import type { FieldDef } from 'core/lib/vyx-doctypes'
import { isEqual, isObject } from 'core/utils/vyx-utility/objects'
import { fieldPath, typeOf } from 'core/utils/vyx-utility/records'
import { shallowReactive } from 'vue'

export { typeOf }

export const isSection = (field: FieldDef) => typeOf(field).startsWith('propertysheet')

export const isShown = (field: FieldDef) => typeOf(field) !== 'hidden' && field.visible !== false

/** The fields that hold a value of their own, also those in sections. */
export function valueFields(fields: FieldDef[]): FieldDef[] {
  return fields.flatMap((field) => (isSection(field) ? valueFields(sectionFields(field)) : typeOf(field) === 'link' ? [] : [field]))
}

/** The same without what is locked, itself or with its section. */
export const openFields = (fields: FieldDef[]): FieldDef[] =>
  fields
    .filter(({ readonly }) => !readonly)
    .flatMap((field) => (isSection(field) ? openFields(sectionFields(field)) : typeOf(field) === 'link' ? [] : [field]))

/** With the fields of single sections in place of these. A group of sections stays: only the chosen one counts. */
export const withSections = (fields: FieldDef[]): FieldDef[] =>
  fields.flatMap((field) => (typeOf(field) === 'propertysheet' ? withSections(sectionFields(field)) : [field]))

export const sectionFields = ({ data }: FieldDef) => (Array.isArray(data) ? (data as FieldDef[]) : [])

/** Fills in missing types and paths in place. What lies in a section lives under the section's path, unless it names a place of its own. */
export function completeFields(fields: FieldDef[], parentPath = ''): FieldDef[] {
  for (const field of fields) {
    field.type ||= 'text'
    field.path ||= parentPath ? `${parentPath}.${field.id}` : field.id
    if (!isSection(field)) continue
    // The choices of a group of sections are sections, whether they say so or not.
    if (field.type !== 'propertysheet') for (const choice of sectionFields(field)) choice.type ||= 'propertysheet'
    completeFields(sectionFields(field), field.path)
  }
  return fields
}

/** Links lead elsewhere, so they stand first. */
export const linksFirst = (fields: FieldDef[]) => [
  ...fields.filter((field) => typeOf(field) === 'link'),
  ...fields.filter((field) => typeOf(field) !== 'link'),
]

/** Brings the shown definitions in line with the latest ones. Their objects stay, so only what changed is drawn again. */
export function followFields(shown: FieldDef[], latest: FieldDef[]): void {
  const known = new Map(shown.map((field) => [keyOf(field), field]))
  const next = latest.map((field) => {
    const before = known.get(keyOf(field))
    if (!before) return shownField(field)
    for (const key of new Set([...Object.keys(before), ...Object.keys(field)])) followMember(before, field, key)
    return before
  })
  if (next.length !== shown.length || next.some((field, at) => field !== shown[at])) shown.splice(0, shown.length, ...next)
}

/** The same for definitions that were shown before and have only been evaluated again. */
export function followStates(shown: FieldDef[], latest: FieldDef[]): void {
  for (const [at, field] of latest.entries()) {
    const before = shown[at]!
    for (const state of ['visible', 'readonly', 'valid'] as const) if (before[state] !== field[state]) before[state] = field[state]
    if (field.dataExpr) followMember(before, field, 'source')
    if (field.recordDef) followStates(before.recordDef!, field.recordDef)
  }
}

const keyOf = (field: FieldDef) => `${field.id} ${fieldPath(field)}`

function shownField(field: FieldDef): FieldDef {
  const copy = { ...field }
  for (const key of Object.keys(field)) copy[key] = shownMember(field, key)
  return shallowReactive(copy)
}

function followMember(shown: FieldDef, latest: FieldDef, key: string) {
  if (holdsFields(latest, key) && Array.isArray(shown[key])) followFields(shown[key] as FieldDef[], latest[key] as FieldDef[])
  else if (!isSame(shown[key], latest[key])) shown[key] = shownMember(latest, key)
}

function shownMember(field: FieldDef, key: string): unknown {
  if (holdsFields(field, key)) return shallowReactive((field[key] as FieldDef[]).map(shownField))
  // Computed options are refilled in place; only a copy shows that they changed.
  if (key === 'source' && field.dataExpr && Array.isArray(field.source?.data)) return { ...field.source, data: [...field.source.data] }
  return field[key]
}

function holdsFields(field: FieldDef, key: string): boolean {
  return Array.isArray(field[key]) && (key === 'recordDef' || key === 'ctrls' || (key === 'data' && isSection(field)))
}

function isSame(one: unknown, other: unknown): boolean {
  if (one === other) return true
  return isObject(one) && isObject(other) && isEqual(one, other)
}
