import type { FieldDef } from 'core/lib/vyx-doctypes'
import { displayText } from 'core/utils/vyx-template/display-text'
import { vyxUtility } from 'core/utils/vyx-utility'
import { valuesOf } from 'core/utils/vyx-utility/record-values'
import { fieldPath } from 'core/utils/vyx-utility/records'
import { bench, describe } from 'vitest'
import { computed, watchSyncEffect } from 'vue'
import { createRecordForm, type Row } from './record-form'
import { testFolder } from './testing'

const listPath = 'attributes.customFields.invoiceItems'
const product = {
  id: 7,
  name: 'Security Guard',
  attributes: { customFields: { price: 13000, gst: { id: 18, label: '18%' }, uom: { id: 'Head', label: 'Head' } } },
}
const line = (at: number) => ({ productId: [{ ...product, id: at }], qty: at, rate: 100 + at, attendance: 26, amount: at * 100 })
const invoice = {
  id: 1,
  name: 'July',
  attributes: {
    customFields: {
      month: { id: 7, label: 'Jul' },
      year: { id: 2026, label: '2026' },
      invoiceItems: Array.from({ length: 200 }, (_each, at) => line(at + 1)),
    },
  },
}

describe('one edit in an invoice with 200 lines', () => {
  const folder = testFolder('invoices')
  const form = createRecordForm({ folder, context: 'edit', row: invoice })
  const columns = form.fields.find((field) => fieldPath(field) === listPath)!.recordDef!
  // What the screen does: one text for each field, and those of a line together.
  for (const field of form.fields.filter(({ type }) => type !== 'recordset'))
    watchSyncEffect(() => displayText(field, form.value(fieldPath(field))))
  valuesOf(invoice).invoiceItems.forEach((_each, at) => {
    const cells = computed(() => columns.map((column) => displayText(column, form.value<Row>(`${listPath}[${at}]`)?.[column.id!])))
    watchSyncEffect(() => cells.value)
  })
  let qty = 0
  bench('from the control to the last text', () => {
    form.write(`${listPath}[100].qty`, ++qty)
    form.recalculate()
  })

  const { doctypeId } = folder.ref
  const fields = folder.doctypes.ask<FieldDef[]>(doctypeId, 'fields', { selTxn: 'edit' })!
  const inputs = {
    row: vyxUtility.clone(form.record),
    lookup: {},
    selTxn: 'edit',
    transpiledFns: folder.doctypes.compiledFolder(doctypeId, 'edit').customField,
  }
  bench('the expressions alone', () => {
    folder.doctypes.evaluateFields(doctypeId, fields, inputs)
  })
})

describe('opening a form', () => {
  const texts = (count: number) =>
    Object.fromEntries(Array.from({ length: count }, (_each, at) => [`text${at}`, { type: 'text', label: `Text ${at}` }]))
  const [large, small] = [56, 2].map((count) => testFolder('blank', texts(count))) as [
    ReturnType<typeof testFolder>,
    ReturnType<typeof testFolder>,
  ]
  const row = { id: 1, attributes: { customFields: {} } }
  bench('with 60 fields', () => {
    createRecordForm({ folder: large, row })
  })
  bench('with 6 fields', () => {
    createRecordForm({ folder: small, row })
  })
})
