import { beforeEach, expect, test, vi } from 'vitest'
import { createStorage } from './storage'

const files = new Map<string, string>()
const wholeReads: string[] = []
const textOf = (name: string) => {
  const text = files.get(name)
  if (text === undefined) throw new Error(`There is no ${name}.`)
  return text
}

vi.mock('@capacitor/filesystem', () => ({
  Directory: {},
  Filesystem: {
    readdir: async () => ({ files: [...files.keys()].map((name) => ({ name })) }),
    stat: async ({ path }: { path: string }) => ({ size: textOf(path).length }),
    deleteFile: async ({ path }: { path: string }) => void files.delete(path),
    async readFile({ path }: { path: string }) {
      wholeReads.push(path)
      return { data: btoa(textOf(path)) }
    },
    async readFileInChunks({ path, chunkSize }: { path: string; chunkSize: number }, tell: (piece: { data: string }) => void) {
      const text = textOf(path)
      for (let start = 0; start < text.length; start += chunkSize) tell({ data: btoa(text.slice(start, start + chunkSize)) })
      tell({ data: '' })
    },
    async rename({ from, to }: { from: string; to: string }) {
      files.set(to, textOf(from))
      files.delete(from)
    },
  },
}))
vi.mock('./file-pieces', async (importOriginal) => ({
  ...(await importOriginal<object>()),
  writeInPieces: async ({ path }: { path: string }, content: Blob) => void files.set(path, await content.text()),
}))

beforeEach(() => {
  files.clear()
  wholeReads.length = 0
})

test('what was not finished when the app ended goes at the next start, unless it is whole and nothing else is left', async () => {
  files.set('c.json', 'old').set('writing-c.json', '{"new":1}')
  files.set('writing-cut.txt', '{"name":"Ga').set('writing-film', '0101').set('writing-whole.txt', '{"name":"Gate"}')
  const storage = createStorage()
  expect(await storage.names('')).toEqual(['c.json', 'whole.txt'])
  expect(await storage.readText('whole.txt')).toBe('{"name":"Gate"}')
  await storage.write('c.json', 'newer')
  expect(Object.fromEntries(files)).toEqual({ 'c.json': 'newer', 'whole.txt': '{"name":"Gate"}' })
})

test('a film is read in pieces', async () => {
  const film = 'frame '.repeat(400_000)
  files.set('film', film).set('photo', 'pixels')
  const storage = createStorage()
  expect(await (await storage.read('film'))!.text()).toBe(film)
  expect(wholeReads).toEqual([])
  expect(await (await storage.read('photo'))!.text()).toBe('pixels')
  expect(await storage.read('gone')).toBeUndefined()
})
