import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import { startApp } from 'app/testing/start-app'
import type { FieldDef } from 'core/lib/vyx-doctypes'
import { frozen } from 'core/utils/vyx-utility/frozen'
import { expect, test } from 'vitest'
import { valueTexts } from './grid-columns'

test('a cell shows whose the picked record is that has nothing but a number, also where several rows share it', async () => {
  const { services } = await startApp()
  const folder = folderService(services, folderRef('purchase'))
  const field = folder.ask<FieldDef[]>('fields', { selTxn: 'view' })!.find(({ id }) => id === 'purchaseOrder')!
  const values = { purchaseType: { id: 'purchaseOrder' }, supplier: [{ id: 9, name: 'Uniform House' }] }
  const order = frozen({ id: 8, type: 'purchase', attributes: { customFields: values } })
  expect(valueTexts(folder, field)([order])).toBe('8 Uniform House')
})
