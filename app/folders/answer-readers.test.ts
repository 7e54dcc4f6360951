import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import { startApp } from 'app/testing/start-app'
import { expect, test, vi } from 'vitest'
import { runTransaction } from './run-transaction'

test.each([
  ['quotations', 7, ['Its contract stands in "Contracts".']],
  ['quotations', [7, 8], ['"Approve Quotation" is done for 2 Quotations.', 'Their contracts stand in "Contracts".']],
  ['payslips', 7, []],
])('who approves %s %j reads what has come of it', async (doctypeId, id, notices) => {
  const { services } = await startApp({ answers: { '/txn/apply': [id].flat().map((each) => ({ id: each })) } })
  const notice = vi.spyOn(services.dialogs, 'showNotice')
  expect(await runTransaction(folderService(services, folderRef(doctypeId)), { id: 'approve' }, { id })).toBe(true)
  expect(notice.mock.calls.flat()).toEqual(notices)
})
