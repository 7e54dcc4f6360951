import { RequestError } from 'app/data/http'
import { createServices } from 'app/services'
import { answering } from 'app/testing/answering'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('questions wait in line, and each answer reaches its asker', async () => {
  const { dialogs } = createServices()
  const answers: unknown[] = []
  dialogs.showConfirm({ message: 'First' }).then(async (answer) => {
    answers.push(['first', answer])
    await dialogs.showAlert({ message: 'After the first' })
    answers.push('alert closed')
  })
  dialogs.showPrompt({ message: 'Second' }).then((answer) => answers.push(['second', answer]))

  const first = dialogs.open!
  expect(first).toMatchObject({ kind: 'confirm', title: 'Confirm', message: 'First' })
  first.answer(true)
  expect(dialogs.open).toBeUndefined()
  await vi.runOnlyPendingTimersAsync()
  expect(dialogs.open).toMatchObject({ kind: 'prompt', message: 'Second' })
  first.answer(false) // a late tap on the closed dialog
  dialogs.open!.cancel()
  await vi.runOnlyPendingTimersAsync()
  expect(dialogs.open).toMatchObject({ kind: 'alert', message: 'After the first' })
  dialogs.open!.answer()
  await vi.runOnlyPendingTimersAsync()
  expect(answers).toEqual([['first', true], ['second', ''], 'alert closed'])
  expect(dialogs.open).toBeUndefined()
})

test.each([
  [new RequestError('Wrong password.', 400, { message: 'Wrong password.' }), 'Wrong password.'],
  [{ data: { message: 'Invalid input' } }, 'Invalid input'],
  [{ message: 'Plain', title: 'Note' }, 'Plain'],
])('an alert takes %o', (given, message) => {
  const { dialogs } = createServices()
  dialogs.showAlert(given as Error)
  expect(dialogs.open?.message).toBe(message)
})

test.each(['bare text', { message: 'a', title: null }, { message: 'a', notes: 'b' }, { title: 'a' }, undefined])(
  'an alert refuses %o and keeps nobody waiting',
  async (given) => {
    const log = vi.spyOn(console, 'error').mockImplementation(() => {})
    const { dialogs } = createServices()
    await dialogs.showAlert(given as never)
    expect(dialogs.open).toBeUndefined()
    expect(log).toHaveBeenCalledWith('ERROR - missing "message" key : ', given)
    log.mockRestore()
  },
)

test('the loader covers slow work until its last user is done', async () => {
  const { loader } = createServices()
  const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time))
  loader.during(wait(100))
  await vi.advanceTimersByTimeAsync(150)
  expect(loader.shown).toBe(false)

  loader.during(wait(1000))
  const failure = loader.during(() => wait(500).then(() => Promise.reject(new Error('no'))), 'Saving.....').catch((error) => error.message)
  await vi.advanceTimersByTimeAsync(300)
  expect([loader.shown, loader.text]).toEqual([true, 'Saving.....'])
  await vi.advanceTimersByTimeAsync(300)
  expect([loader.shown, loader.text, await failure]).toEqual([true, 'Loading...', 'no'])
  await vi.advanceTimersByTimeAsync(500)
  expect(loader.shown).toBe(false)
})

test('a remote bar creeps without news, never goes back, and hides when it is done', async () => {
  const replies = [...Array(12).fill({ status: 'none' }), { status: 'progress', message: '60' }, { status: 'progress', message: '40' }]
  const http = answering({ '/common/getProgressMessage': () => replies.shift() ?? { status: 'progress', message: '100' } })
  const { progress } = createServices({ http })
  progress.show({ reqId: 'r1', value: 0, source: 'remote' })
  const values: number[] = []
  for (let poll = 0; poll < 14; poll++) {
    values.push(progress.value)
    await vi.advanceTimersByTimeAsync(2000)
  }
  expect(values).toEqual([1, 3, 5, 7, 9, 11, 13, 15, 17, 19, 21, 21, 21, 60])
  expect(progress.value).toBe(60)
  expect(http.asked[0]!.body).toEqual({ reqId: 'r1' })
  await vi.advanceTimersByTimeAsync(2300)
  expect(progress.shown).toBe(false)

  progress.show({ message: 'Payslips ', value: 100 })
  await vi.advanceTimersByTimeAsync(5000)
  expect(progress.shown).toBe(true)
})

test.each([undefined, { fields: [] }, { result: {} }, { fields: {}, result: {} }])('a modal form refuses %o', async (given) => {
  const log = vi.spyOn(console, 'error').mockImplementation(() => {})
  const { dialogs } = createServices()
  expect(await dialogs.showModalForm(given as never)).toBe(false)
  expect(log).toHaveBeenCalledWith('ERROR - modal form called with invalid params', given)
  log.mockRestore()
})

test('the progress bar takes the place of the loader, which comes back for other work only', async () => {
  const { loader, progress } = createServices({ http: answering({}) })
  const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time))
  loader.during(wait(1000))
  await vi.advanceTimersByTimeAsync(300)
  expect(loader.shown).toBe(true)
  progress.show()
  expect(loader.shown).toBe(false)
  loader.during(wait(2000))
  await vi.advanceTimersByTimeAsync(1000)
  expect(loader.shown).toBe(true)
  await vi.advanceTimersByTimeAsync(1000)
  expect(loader.shown).toBe(false)
})
