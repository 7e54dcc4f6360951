import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import { startApp } from 'app/testing/start-app'
import { expect, test } from 'vitest'
import { linkTarget } from './link-target'
import { createRecordForm } from './record-form'

test('a link to the records of this one waits until it is stored', async () => {
  const { services } = await startApp()
  const folder = folderService(services, folderRef('contracts'))
  const targetOf = (row: Record<string, unknown>) => {
    const form = createRecordForm({ folder, context: 'edit', row })
    const field = form.fields.find(({ type, filters }) => type === 'link' && filters)!
    return linkTarget(services, field, form)
  }
  expect(targetOf({ id: 7 })?.options.filterParams).toEqual({ attributes: { customFields: { contractId: [7] } } })
  expect(targetOf({})).toBeUndefined()
  const opensPayroll = (context: 'create' | 'edit') => {
    const form = createRecordForm({ folder, context, row: context === 'edit' ? { id: 7 } : {} })
    return linkTarget(services, form.fields.find(({ id }) => id === 'contractPayroll')!, form) !== undefined
  }
  expect([opensPayroll('create'), opensPayroll('edit')]).toEqual([false, true])
})
