import { createDoctypes, type FieldDef } from 'core/lib/vyx-doctypes'
import { expect, it } from 'vitest'
import { settings } from '../../testing/business'
import { getProjectionFields } from './projection-fields'

const bsettings = settings({
  folders: {
    folder: {
      sites: {
        templateId: 'tracking',
        customField: { rent: { type: 'number', label: 'Rent' }, map: { type: 'map-marker', label: 'Map' } },
      },
    },
  },
})

const fields: FieldDef[] = [
  { id: 'total', label: 'Total', type: 'number', path: 'attributes.customFields.total' },
  { id: 'paid', label: 'Paid', type: 'switch' },
  { id: 'lines', label: 'Lines', type: 'recordset', recordDef: [{ id: 'qty', label: 'Qty', type: 'number' }] },
  { id: 'site', label: 'Site', type: 'docpicker', doctypeId: 'sites', path: 'attributes.customFields.site' },
]

const [projections] = getProjectionFields(createDoctypes())({ businessId: 42, bsettings })({ doctypeId: 'invoices', fields })
const sheetOf = (parent: FieldDef, id: string) => (parent.data as FieldDef[]).find((each) => each.id === id) as FieldDef
const keys = (sheet: FieldDef) => (sheet.data as FieldDef[]).map(({ id }) => id)

it('offers totals for numbers and groups for what can be grouped', () => {
  const plain = ['visible', 'label', 'order']
  expect(keys(sheetOf(projections, 'total'))).toEqual([...plain, 'includeInSubTotal', 'includeInTotal', 'groupBy'])
  expect(keys(sheetOf(projections, 'paid'))).toEqual(plain)
  expect(keys(sheetOf(sheetOf(projections, 'lines'), 'qty'))).toEqual(plain)
})

it('groups by a field of the picked record, addressed from the record that picks it', () => {
  const site = sheetOf(projections, 'site')
  expect(keys(site)).not.toContain('map')
  expect(sheetOf(sheetOf(site, 'rent'), 'groupBy').data).toEqual({
    trueValue: 'attributes.customFields.site.attributes.customFields.rent',
    falseValue: null,
  })
})
