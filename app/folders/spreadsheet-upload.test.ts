import { folderRef } from 'app/data/folder-ref'
import { folderService } from 'app/data/folder-service'
import { RequestError } from 'app/data/http'
import { pendingFile } from 'app/data/media-files'
import { startApp } from 'app/testing/start-app'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createSpreadsheetUpload } from './spreadsheet-upload'

/** Some office programs tell the browser a type of their own. */
const workbook = [pendingFile(new File(['x'], 'people.xlsx', { type: 'application/wps-office.xlsx' }))]

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** `answers` are those for the total and then for the lines, one after another; the last one stays. */
async function begin(answers: { total?: unknown[]; lines?: unknown[]; upload?: () => unknown }) {
  const next = (list: unknown[] = [[]]) => (list.length > 1 ? list.shift() : list[0])
  const { services, asked } = await startApp({
    answers: {
      '/upload/getUploadResult': ({ reqId }: { reqId: string }) => next(reqId.endsWith('T') ? answers.total : answers.lines),
      '/upload/uploadData/employees': answers.upload ?? {},
      '/common/deleteProgressMessage': {},
    },
  })
  const upload = createSpreadsheetUpload(folderService(services, folderRef('employees')), () => {})
  await upload.start(workbook)
  const uploads = () => asked.filter(({ route }) => route.startsWith('/upload/uploadData')).length
  return { ...upload, uploads, pass: (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000) }
}

test('the result grows until its end, which counts however long nothing came', async () => {
  const lines = [{ id: 7, msg: 'Row 2: Asha' }, { msg: 'Row 3: no' }, { msg: 'Row 4: imported already' }]
  const silence = Array.from({ length: 9 }, () => lines)
  const { state, pass } = await begin({
    total: [[], [{ total: 4 }]],
    lines: [[], ...silence, [...lines, { EOF: true, error: 'Interrupted.' }]],
  })
  await pass(6)
  expect(state).toMatchObject({ total: 4, successful: 2, failed: 1, remain: 1, isBusy: true })
  await pass(40)
  expect(state.isBusy).toBe(false)
  await pass(5)
  expect(state.lines.map(({ msg }) => msg)).toEqual([...lines.map(({ msg }) => msg), 'Interrupted.'])
  expect(state).toMatchObject({ successful: 2, failed: 1, remain: 1 })
})

test.each([
  ['that runs already', { lines: [[{ msg: 'Row 2: Asha' }]] }, 0, 'Previous upload file still in process try after same time !!', 0],
  ['without lines', { total: [[{ total: 0 }]] }, 3, 'No record found !', 1],
  ['that is never counted', {}, 18, 'Server Error ! Please report to Brixholm team', 1],
  ['that is refused', { upload: () => Promise.reject(new RequestError('Too large.', 413)) }, 0, 'Failed : Too large.', 1],
])('an upload %s says so and leaves the button free', async (_case, answers, seconds, message, count) => {
  const { state, uploads, pass } = await begin(answers)
  await pass(seconds)
  expect(state).toMatchObject({ lines: [{ msg: message }], isBusy: false })
  expect(uploads()).toBe(count)
})

test('an upload begins although a colleague has filled a folder that is not for this person', async () => {
  let isFirst = true
  const upload = () => {
    isFirst = false
    return {}
  }
  const refused = () => Promise.reject(new RequestError('You may not run "Upload Data" in "Employees".', 403))
  const { services, asked } = await startApp({
    answers: {
      '/upload/getUploadResult': () => (isFirst ? refused() : [{ total: 1 }]),
      '/upload/uploadData/partners': upload,
      '/common/deleteProgressMessage': refused,
    },
  })
  const { state, start } = createSpreadsheetUpload(folderService(services, folderRef('partners')), () => {})
  await start(workbook)
  await vi.advanceTimersByTimeAsync(3000)
  expect(asked.filter(({ route }) => route.startsWith('/upload/uploadData'))).toHaveLength(1)
  expect(state.total).toBe(1)
})
