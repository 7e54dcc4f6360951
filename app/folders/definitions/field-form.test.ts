import { createBusinessDoctypes } from 'app/data/business-doctypes'
import { folderRef } from 'app/data/folder-ref'
import { isSection, sectionFields } from 'app/forms/field-list'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { sampleBusiness } from 'core/lib/vyx-doctypes/testing/business'
import { expect, test } from 'vitest'
import { fieldForm } from './field-form'

const resources = { ref: folderRef('resources'), doctypes: createBusinessDoctypes()(sampleBusiness({ folders: { visits: {} } })) }

const controls = (fields: FieldDef[]): FieldDef[] =>
  fields.flatMap((field) => (isSection(field) ? controls(sectionFields(field)) : [field]))

function locked(type: unknown, isColumn?: boolean) {
  const inputs = { selTxn: 'create', values: { type }, containerDoctypeId: 'visits' }
  const form = fieldForm(resources, 'visits', isColumn).doctypes.ask<FieldDef[]>('resources', 'fields', inputs)!
  return controls(form).flatMap(({ path, readonly }) => (readonly === true ? [path] : []))
}

test.each([
  ['text', ['placeholder']],
  [{ value: 'textarea', text: 'Textarea' }, ['placeholder']],
  ['media', ['allowMultiple', 'datasource']],
  ['number', []],
  ['recordset', []],
  ['link', []],
  ['picker', ['pickertype', 'pickertype', 'pickertype', 'targetBusinessId']],
])('of a field of type %j what is not kept cannot be entered: %j', (type, paths) => {
  expect(locked(type)).toEqual(paths)
})

test('a column keeps all of its options', () => {
  expect(locked('media', true)).toEqual([])
})
