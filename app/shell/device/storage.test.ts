import { expect, test, vi } from 'vitest'
import { createStorage } from './storage'

const files = new Set<string>()

vi.mock('@capacitor/filesystem', () => ({
  Directory: {},
  Filesystem: {
    readdir: async () => ({ files: [...files].map((name) => ({ name })) }),
    deleteFile: async ({ path }: { path: string }) => void files.delete(path),
    async rename({ from, to }: { from: string; to: string }) {
      if (!files.delete(from)) throw new Error(`There is no ${from}.`)
      files.add(to)
    },
  },
}))
vi.mock('./write-in-pieces', () => ({ writeInPieces: async ({ path }: { path: string }) => void files.add(path) }))

test('what was not finished when the app ended goes at the next start, and new files stay', async () => {
  files.add('writing-a.json').add('writing-b.json').add('c.json')
  const storage = createStorage()
  await storage.write('b.json', 'new')
  expect([...files].sort()).toEqual(['b.json', 'c.json'])
})
