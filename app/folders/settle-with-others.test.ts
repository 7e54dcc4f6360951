import { folderRef } from 'app/data/folder-ref'
import type { Folder } from 'app/data/folder-service'
import { createRecordForm } from 'app/forms/record-form'
import { testFolder } from 'app/forms/testing'
import { idOf, valuesOf } from 'core/utils/vyx-utility/record-values'
import { expect, it } from 'vitest'
import { settleWithOthers } from './settle-with-others'

const customer = (id: number, name: string, state: string) => ({
  id,
  name,
  attributes: { customFields: { gstInItems: [{ gstIn: `GST ${name}`, state: { id: state } }] } },
})
const billed = ({ id, name, attributes }: ReturnType<typeof customer>) => {
  const [{ gstIn, state }] = attributes.customFields.gstInItems
  const customerId = [{ id, name, attributes }]
  return { id: 5, name, attributes: { customFields: { customerId, cgstIn: { id: gstIn }, cBillingState: state } } }
}
const [port, mill, bank] = [customer(1, 'Port', 'Kerala'), customer(2, 'Mill', 'Goa'), customer(3, 'Bank', 'Kerala')]

it.each([
  // The state is that of the first customer again, so the form alone would leave it out.
  ['Mine', port, bank, mill, { name: 'Bank', cgstIn: 'GST Bank', cBillingState: 'Kerala' }],
  ['Theirs', port, mill, bank, { name: undefined, cgstIn: undefined, cBillingState: undefined }],
])('of two who bill another customer "%s" decides his state and GSTIN as well', async (choice, before, ours, theirs, expected) => {
  const form = createRecordForm({ folder: testFolder('invoices'), context: 'edit', row: billed(before) })
  form.write('attributes.customFields.customerId', [ours])
  form.recalculate()
  const changes = form.changes()
  const folder = {
    ref: folderRef('invoices'),
    getRow: async () => billed(theirs),
    services: { dialogs: { showChoice: async () => choice === 'Mine' }, vyxShell: { getEnv: () => ({}) } },
  } as unknown as Folder
  const settled = (await settleWithOthers(folder, form, { ...changes, before: form.valuesBefore(changes) }))!
  const { cgstIn, cBillingState } = valuesOf<Record<string, unknown>>(settled)
  expect({ name: settled.name, cgstIn: idOf(cgstIn), cBillingState: idOf(cBillingState) }).toEqual(expected)
})
