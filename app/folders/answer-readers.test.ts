import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import { showAttendanceSummary } from 'app/rosters'
import { startApp } from 'app/testing/start-app'
import { expect, test, vi } from 'vitest'
import { runTransaction } from './run-transaction'

vi.mock('app/rosters', () => ({ showAttendanceSummary: vi.fn() }))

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

test('the attendance of a contract is shown', async () => {
  const { services } = await startApp({ answers: { '/txn/apply': [{ id: 7 }] } })
  const contracts = folderService(services, folderRef('contracts'))
  await runTransaction(contracts, { id: 'attendanceSummary' }, { id: 7 })
  expect(showAttendanceSummary).toHaveBeenCalledWith([expect.objectContaining({ id: 7 })], contracts)
})
