import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import { RequestError } from 'app/data/http'
import { startApp } from 'app/testing/start-app'
import { expect, test, vi } from 'vitest'
import { applyStep } from './run-transaction'

test.each([
  ['works for each of them after all', undefined, 'showNotice'],
  ['is refused for one', 'This leave is over.', 'showStatusDetail'],
] as const)('a step on several records that %s is told in fitting words', async (_name, err, told) => {
  const apply = (body: object | object[]) => {
    if (!Array.isArray(body)) throw new RequestError('A colleague may have been faster.', 422)
    return [{ id: 1 }, err ? null : { id: 2 }, { status: err ? 'error' : 'ok', message: err ? [{ err }] : [] }]
  }
  const { services } = await startApp({ answers: { '/txn/apply': apply } })
  const words = { showNotice: vi.spyOn(services.dialogs, 'showNotice'), showStatusDetail: vi.spyOn(services.dialogs, 'showStatusDetail') }
  await applyStep(folderService(services, folderRef('leaves')), { txnId: 'approve', id: [1, 2], userInput: {} })
  expect(Object.entries(words).flatMap(([name, { mock }]) => (mock.calls.length > 0 ? name : []))).toEqual([told])
})
