import { createServices } from 'app/services'
import { answering } from 'app/testing/answering'
import { expect, test } from 'vitest'
import { updateFileCache } from './file-cache'

/** A phone whose storage keeps what is written, and its server. */
function phoneWith(answers: Record<string, unknown>) {
  const files = new Map<string, unknown>()
  const storage = { write: async (name: string, content: unknown) => void files.set(name, content) }
  const services = createServices({ http: answering(answers) })
  services.config.webServerBaseUrl = 'https://app.example'
  Object.assign(services.device, { storage })
  return { files, services }
}
const list = 'https://app.example/js/fileCache.json'

test('only files that have changed are fetched, and one that failed is tried again', async () => {
  let isBroken = true
  const answers: Record<string, unknown> = {
    [list]: { 'a.json': '1', 'b c.json': '1' },
    '/js/a.json': 'first',
    '/js/b%20c.json': () => (isBroken ? Promise.reject(new Error('cut off')) : 'second'),
  }
  const { files, services } = phoneWith(answers)
  await expect(updateFileCache(services)).rejects.toThrow('cut off')
  isBroken = false
  answers['/js/a.json'] = 'must not be fetched'
  expect(await updateFileCache(services)).toEqual({ message: 'file cache updated' })
  expect(Object.fromEntries(files)).toEqual({ 'a.json': 'first', 'b c.json': 'second' })
  expect(await updateFileCache(services)).toEqual({ message: 'file cache update skipped' })
})

test('a browser keeps no files and asks for none', async () => {
  expect(await updateFileCache(createServices({ http: answering({}) }))).toEqual({ message: 'updateFileCache not required' })
})
