import { folderRef } from 'app/data/folder-ref'
import type { Folder } from 'app/data/folder-service'
import { RequestError } from 'app/data/http'
import { createServices } from 'app/services'
import { answering } from 'app/testing/answering'
import { expect, test, vi } from 'vitest'
import { BatchFailure, runBatch } from './run-batch'

const done = [{ title: 'A', status: 'done' }]
const elements = [{ index: '2' }, { id: 1, name: 'x","index":"999', index: '1' }, { id: 2, index: '2' }, { status: 'ok', message: done }]

/** Runs a batch against a server that answers like this. */
async function run(answer: unknown, origDoctypeId: string | false = false) {
  const services = createServices({ http: answering({ '/txn/apply': answer }) })
  const show = vi.spyOn(services.progress, 'show')
  const updateRowset = vi.fn(async () => {})
  const folder = {
    ref: folderRef('payslips'),
    services: { ...services, http: services.http, progress: services.progress, vyxRowset: { updateRowset } },
  }
  const settled = await runBatch(folder as unknown as Folder, {
    txnId: 'generatePayroll',
    userInput: {},
    title: 'Payslips',
    origDoctypeId,
  }).catch((failure: BatchFailure) => failure)
  expect(services.progress.shown).toBe(false)
  return { settled, bar: show.mock.calls.map(([options]) => options!.value), lists: updateRowset.mock.calls as unknown[][] }
}

test('a run moves the bar by its counts and brings its records into the list that it was started from', async () => {
  const { settled, bar, lists } = await run(elements)
  expect(settled).toEqual(done)
  expect(bar).toEqual([undefined, 50, 100])
  expect(lists).toEqual([
    ['payslipsList', 'upsert', elements.slice(1, 3)],
    ['payslipsList', 'reload'],
  ])
  expect((await run(elements, 'contracts')).lists).toEqual([])
})

const table = (err: string) => [
  { title: 'Name', status: 'Status', err: 'Error' },
  { title: 'Error', status: 'Error', err },
]
const refusing = (status: number, data: unknown) => () => {
  throw new RequestError('A sentence', status, data)
}

test.each([
  ['what the server could not do', [{ index: '1' }, { status: 'error', message: done }], done],
  ['a refusal', refusing(422, { message: 'Payslips are being made already.' }), table('Payslips are being made already.')],
  ['a page of a proxy', refusing(502, undefined), table('Http Request Error')],
  ['an answer without an end', [{ index: '1' }], table('Http Request Error')],
])('%s becomes the table of errors', async (_name, answer, rows) => {
  const { settled } = await run(answer)
  expect(settled).toBeInstanceOf(BatchFailure)
  expect((settled as BatchFailure).rows).toEqual(rows)
})
