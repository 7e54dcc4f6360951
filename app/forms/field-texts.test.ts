import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import { startApp } from 'app/testing/start-app'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { expect, test } from 'vitest'
import { fieldTexts } from './field-texts'

test('a contract that its picker shows by its number alone is named, as far as the server has told its name', async () => {
  const { services } = await startApp()
  const folder = folderService(services, folderRef('invoices'))
  const field = folder.ask<FieldDef[]>('fields')!.find(({ id }) => id === 'contractId')!
  const ofCustomer = { id: 738, name: null, attributes: { customFields: { customerId: [{ id: 9, name: 'Tara Mills' }] } } }
  const textOf = fieldTexts(services, field, { folder, record: {} })
  expect(textOf([{ id: 812, name: 'Yearly 27' }, ofCustomer, { id: 740 }, 741, { id: 742, name: '742' }])).toBe(
    '812 Yearly 27, 738 Tara Mills, 740, 741, 742',
  )
})
