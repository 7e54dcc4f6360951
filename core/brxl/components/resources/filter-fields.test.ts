import type { FieldDef } from 'core/lib/vyx-doctypes'
import { expect, it } from 'vitest'
import { ask, settings } from '../../testing/business'

const items = {
  type: 'recordset',
  label: 'Items',
  displayOrder: 1,
  recordDef: [
    { id: 'qty', label: 'Qty', type: 'number', visibleExpr: 'no' },
    { id: 'site', label: 'Site', type: 'docpicker' },
    { id: 'secret', label: 'Secret', type: 'text', includeInFilters: false },
  ],
}
const bsettings = settings({
  folders: {
    folder: {
      visits: {
        templateId: 'tracking',
        customField: {
          items,
          area: { type: 'map-marker', label: 'Area', includeInFilters: true, displayOrder: 2 },
          shift: { type: 'select', label: 'Shift', notnull: true, displayOrder: 3 },
          pin: { type: 'password', label: 'Pin', includeInFilters: true, displayOrder: 4 },
        },
      },
    },
  },
})

it('offers the columns of a record list one by one, and nothing by which no record can be found', () => {
  const own = ask({ bsettings })('visits', 'filterFields').filter(({ path }) => path?.startsWith('attributes.'))
  const place = 'attributes.customFields.items'
  expect(own).toMatchObject([
    { id: `${place}.qty`, path: `${place}.qty`, label: 'Items / Qty', recordsetId: 'items', visibleExpr: null },
    { id: `${place}.site`, label: 'Items / Site', allowMultipleSelection: true },
    { id: 'shift', notnull: false, readonly: false },
  ])
})

const gridColumns = (values?: Record<string, unknown>) => {
  const fields = ask({ bsettings })('visits', 'filterEditorFields', { values })
  const sheet = fields.find(({ id }) => id === 'gridTemplate')?.data as FieldDef[]
  return sheet[0]
}

it('remembers the order of the columns and which are hidden or frozen; new fields stand behind', () => {
  const chosen = [{ id: 'shift' }, { id: 'gone' }, { id: 'name', visible: false, cellFreeze: true }]
  const rows = gridColumns({ gridCols: chosen }).data as FieldDef[]
  expect(rows.slice(0, 2)).toMatchObject([
    { id: 'shift', visible: true, cellFreeze: false },
    { id: 'name', visible: false, cellFreeze: true },
  ])
  expect(rows.length).toBeGreaterThan(4)
  expect(rows.map(({ id }) => id)).not.toContain('gone')
})
