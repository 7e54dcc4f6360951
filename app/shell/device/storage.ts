import { Directory, Filesystem } from '@capacitor/filesystem'
import { fromBase64, readInPieces, writeInPieces } from './file-pieces'

/** Files that the app keeps on a phone, in a folder that no other app reads and no backup takes along. */
export interface Storage {
  /** The names of all files that begin like this. */
  names(beginning: string): Promise<string[]>
  /** Nothing when there is no such file. */
  read(name: string): Promise<Blob | undefined>
  /** The same for a text. Making a thousand files of a thousand texts takes long. */
  readText(name: string): Promise<string | undefined>
  /** Whole or not at all: a phone may switch off in the middle. */
  write(name: string, content: string | Blob): Promise<void>
  /** A missing file counts as removed. */
  remove(name: string): Promise<void>
}

const directory = Directory.LibraryNoCloud
/** A file is called so until all of it is written. */
const unfinished = 'writing-'

export function createStorage(): Storage {
  /** The last write of each file: two of them end in the order in which they began. */
  const writes = new Map<string, Promise<void>>()
  const tidied = finishWrites().catch(() => {})

  return {
    async names(beginning) {
      await tidied
      return names(beginning)
    },
    async read(name) {
      await tidied
      if (await isThere(name)) return readInPieces({ path: name, directory })
    },
    async readText(name) {
      await tidied
      return textOf(name)
    },
    write(name, content) {
      const before = writes.get(name)?.catch(() => {}) ?? tidied
      const written = before.then(() => writeWhole(name, typeof content === 'string' ? new Blob([content]) : content))
      writes.set(name, written)
      const forget = () => writes.get(name) === written && writes.delete(name)
      written.then(forget, forget)
      return written
    },
    remove,
  }
}

async function names(beginning: string): Promise<string[]> {
  // Some phones make the folder with its first file.
  const { files } = await Filesystem.readdir({ path: '', directory }).catch(async (failure) => {
    if (await isThere('')) throw failure
    return { files: [] }
  })
  return files.map(({ name }) => name).filter((name) => name.startsWith(beginning))
}

async function remove(name: string) {
  await Filesystem.deleteFile({ path: name, directory }).catch(async (failure) => {
    if (await isThere(name)) throw failure
  })
}

/** The app may have ended in the middle of a write, or when the old file was gone and the new one not yet in its place. */
async function finishWrites() {
  const all = new Set(await names(''))
  for (const path of all) {
    if (!path.startsWith(unfinished)) continue
    const name = path.slice(unfinished.length)
    if (!all.has(name) && (await isWhole(path))) await rename(path, name)
    else await remove(path)
  }
}

/** Only records and lists are ever written anew, and these are JSON. */
async function isWhole(path: string): Promise<boolean> {
  if (!/\.(json|txt)$/.test(path)) return false
  try {
    JSON.parse((await textOf(path)) ?? '')
    return true
  } catch {
    return false
  }
}

async function textOf(name: string): Promise<string | undefined> {
  const file = await Filesystem.readFile({ path: name, directory }).catch(() => undefined)
  return typeof file?.data === 'string' ? new TextDecoder().decode(fromBase64(file.data)) : file?.data.text()
}

const rename = (from: string, to: string) => Filesystem.rename({ from, to, directory, toDirectory: directory })

async function writeWhole(name: string, content: Blob) {
  const path = unfinished + name
  try {
    await writeInPieces({ path, directory }, content)
    await rename(path, name)
  } catch (failure) {
    // On a full phone every piece counts.
    await Filesystem.deleteFile({ path, directory }).catch(() => {})
    throw failure
  }
}

function isThere(name: string): Promise<boolean> {
  return Filesystem.stat({ path: name, directory }).then(
    () => true,
    () => false,
  )
}
