import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { describe, expect, it } from 'vitest'
import { noteOpenedAt, openDocument, overridesOf, overridesWithoutLine, storeOverride } from './document-overrides'
import { createRecordForm, type RecordForm, type Row } from './record-form'
import { testFolder } from './testing'

const customFields = (fields: Row, overrides?: Row) => ({ attributes: { customFields: fields, ...(overrides && { overrides }) } })

const mill = { id: 5, name: 'Mill', ...customFields({ city: 'Pune', locationItems: [{ city: 'Pune' }, { city: 'Goa' }] }) }
const contract = {
  id: 12,
  name: 'Yearly',
  ...customFields({ rate: 100, customerId: [mill] }, { 'attributes.customFields.customerId[0]:5': customFields({ city: 'Nashik' }) }),
}
const rosterFields = { contractId: { type: 'docpicker', datasource: 'contractId' } }

const contractPath = 'attributes.customFields.contractId'
const customerPath = 'attributes.customFields.customerId'
const ofContract = `${contractPath}[0]:12`
const ofCustomer = `${contractPath}[0].${customerPath}[0]:5`

function openRoster() {
  const roster = createRecordForm({
    folder: testFolder('blank', rosterFields),
    row: { id: 1, ...customFields({ contractId: [contract] }) },
  })
  return { roster, open: () => openIn(roster, contractPath) }
}

/** As the override page does: the document in a form of its own, and what its save stores. */
function openIn(form: RecordForm, path: string) {
  const opened = openDocument(form, path, 0)
  const shown = createRecordForm({ folder: testFolder('contracts'), row: opened.values })
  noteOpenedAt(shown, opened.point)
  return { shown, opened, save: () => storeOverride([], opened, shown.record) }
}

describe('values that differ for one record', () => {
  it('stores exactly the present differences, and a null once there are none', () => {
    const { roster, open } = openRoster()
    const first = open()
    first.shown.write('attributes.customFields.rate', 120)
    first.save()
    expect(overridesOf(roster.record)).toEqual({ [ofContract]: customFields({ rate: 120 }) })
    expect(valuesOf((valuesOf(roster.record).contractId as Row[])[0]!).rate).toBe(100)

    const second = open()
    expect(valuesOf(second.shown.record).rate).toBe(120)
    second.shown.write('attributes.customFields.rate', 100)
    second.save()
    expect(roster.changes()).toEqual({})
    expect(overridesOf(roster.record)).toEqual({ [ofContract]: null })
  })

  it('leaves a record alone in which nothing was changed', () => {
    const { roster, open } = openRoster()
    open().save()
    expect(overridesOf(roster.record)).toEqual({})
  })

  it('keeps the lines around a changed one when it is merged over the document', () => {
    const opened = { base: mill, values: mill, point: { form: openRoster().roster, place: 'x[0]', inherited: {} } }
    storeOverride([], opened, { ...mill, ...customFields({ city: 'Pune', locationItems: [{ city: 'Pune' }, { city: 'Panaji' }] }) })
    expect(overridesOf(opened.point.form.record)).toEqual({ 'x[0]:5': customFields({ locationItems: [{}, { city: 'Panaji' }] }) })
  })

  it('reaches a document inside the picked one: stored in the outer record under the whole way, and found again', () => {
    const { roster, open } = openRoster()
    const inner = () => openIn(open().shown, customerPath)
    const first = inner()
    expect(valuesOf(first.shown.record).city).toBe('Nashik')
    first.shown.write('attributes.customFields.city', 'Thane')
    first.save()
    expect(overridesOf(roster.record)).toEqual({ [ofCustomer]: customFields({ city: 'Thane' }) })
    expect(valuesOf(inner().shown.record).city).toBe('Thane')
    const last = inner()
    last.shown.write('attributes.customFields.city', 'Nashik')
    last.save()
    expect(overridesOf(roster.record)[ofCustomer]).toBeNull()
  })
})

it('moves with the lines of a list', () => {
  const overrides = {
    'items[0].site[0]:1': { a: 0 },
    'items[1].site[0]:1': { a: 1 },
    'items[12].site[0]:1': { a: 12 },
    'itemsOld[2]:3': { a: 2 },
  }
  expect(overridesWithoutLine(overrides, 'items', 1)).toEqual({
    'items[0].site[0]:1': { a: 0 },
    'items[11].site[0]:1': { a: 12 },
    'itemsOld[2]:3': { a: 2 },
  })
})
