/** New records that wait on a phone: one file for each record, and beside it those that it names. */
import type { Storage } from 'app/shell/device/storage'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import { filesIn, isPending, type PendingMediaFile, pendingFile, replaceFiles, type Upload, uploadOf } from '../media-files'
import { uniqueTime } from '../request-number'

export interface WaitingRecord {
  /** What the server shall get, with a `KeptFile` in the place of each file. */
  userInput: Record<string, unknown>
  reqId: number
  savedBy: { employeeId?: number; businessId?: number }
  folderLabel: string
  /** The business that shares the folder. */
  targetBusinessId?: number
  /** Why the server did not take it. */
  refused?: string
}

/** A photo or another file on the phone, with its number when the server has it already. */
export interface KeptFile extends Partial<Upload> {
  type: 'fileUrl'
  /** Its name on the phone. */
  url: string
  name: string
  mimeType: string
}

export const isKept = (value: unknown): value is KeptFile =>
  isPlainObject(value) && value.type === 'fileUrl' && String(value.url).startsWith(fileStart)

const recordStart = 'PendingTxn.'
const fileStart = 'PendingFile.'

/** "PendingTxn.SVR.create.1798700000000.txt" */
export function partsOf(name: string): { doctypeId: string; txnId: string; time: number } {
  const [, doctypeId = '', txnId = '', time] = name.split('.')
  return { doctypeId, txnId, time: Number(time) }
}

/** The files of a record carry its name. */
const fileStartOf = (recordName: string) => recordName.replace(recordStart, fileStart).replace(/txt$/, '')

export function createRecordFiles(storage: Storage) {
  /** Files that were made here from those on the phone. */
  const copies = new WeakMap<File, KeptFile>()
  /** Names of records, those of earlier starts included: the clock may have been set back. */
  const taken = new Set<string>()
  /** What a full phone cannot note, for as long as the app lives. */
  const unwritten = new Map<string, WaitingRecord>()
  const tidied = tidy().catch(() => {})

  return {
    /** The names of all records, oldest first. */
    async names(): Promise<string[]> {
      await tidied
      const names = await storage.names(recordStart)
      return names.sort((one, other) => partsOf(one).time - partsOf(other).time)
    },
    async newName(doctypeId: string): Promise<string> {
      await tidied
      let name: string
      do name = `${recordStart}${doctypeId}.create.${uniqueTime()}.txt`
      while (taken.has(name))
      taken.add(name)
      return name
    },
    /** Nothing when it has gone meanwhile. */
    async read(name: string): Promise<WaitingRecord | 'damaged' | undefined> {
      const noted = unwritten.get(name)
      if (noted) return noted
      const text = await storage.readText(name)
      return text === undefined ? undefined : readRecord(text)
    },
    /** Notes what has become of a record. Nothing waits for the room that this takes. */
    async note(name: string, record: WaitingRecord) {
      unwritten.set(name, record)
      await write(name, record).catch(() => {})
    },
    writeWithFiles,
    async remove(name: string, record?: WaitingRecord) {
      unwritten.delete(name)
      await storage.remove(name)
      const files = record ? filesIn(record.userInput, isKept).map(({ url }) => url) : await storage.names(fileStartOf(name))
      for (const file of files) await storage.remove(file)
    },
    /** The file itself, for a form or the server. */
    async open(kept: KeptFile): Promise<PendingMediaFile | undefined> {
      const content = await storage.read(kept.url)
      if (!content) return undefined
      const file = new File([content], kept.name, { type: kept.mimeType })
      copies.set(file, kept)
      return pendingFile(file)
    },
  }

  async function write(name: string, { userInput, ...about }: WaitingRecord) {
    await storage.write(name, JSON.stringify({ ...userInput, ...about }))
    unwritten.delete(name)
  }

  /** First the files, then the record that names them. Those that only its former version named go last. */
  async function writeWithFiles(name: string, record: WaitingRecord, before?: WaitingRecord): Promise<WaitingRecord> {
    const kept = new Map<File, KeptFile>()
    const added: KeptFile[] = []
    const written = { ...record }
    try {
      for (const { obj } of filesIn(record.userInput, isPending)) {
        let copy = copies.get(obj)
        if (!copy) {
          copy = copyOf(obj, `${fileStartOf(name)}${uniqueTime()}`)
          added.push(copy)
          await storage.write(copy.url, obj)
        }
        kept.set(obj, copy)
      }
      written.userInput = replaceFiles(record.userInput, isPending, ({ obj }) => kept.get(obj)) as WaitingRecord['userInput']
      await write(name, written)
    } catch (cause) {
      for (const { url } of added) await storage.remove(url).catch(() => {})
      throw new Error('This phone has no room left for this record. Please make some room and save again.', { cause })
    }
    const named = new Set(filesIn(written.userInput, isKept).map(({ url }) => url))
    for (const { url } of filesIn(before?.userInput, isKept)) if (!named.has(url)) await storage.remove(url)
    return written
  }

  /** Files of records that were never finished, or that have been sent. */
  async function tidy() {
    const names = await storage.names('')
    const records = names.filter((name) => name.startsWith(recordStart))
    for (const name of records) taken.add(name)
    const starts = new Set(records.map(fileStartOf))
    const ownerOf = (file: string) => file.slice(0, file.lastIndexOf('.') + 1)
    for (const name of names) {
      if (name.startsWith(fileStart) && !starts.has(ownerOf(name))) await storage.remove(name)
    }
  }
}

/** It may have its number already. */
const copyOf = (file: File, url: string): KeptFile => ({
  type: 'fileUrl',
  url,
  name: file.name,
  mimeType: file.type,
  ...uploadOf(file),
})

function readRecord(text: string): WaitingRecord | 'damaged' {
  try {
    const { reqId, savedBy, folderLabel, targetBusinessId, refused, ...userInput } = JSON.parse(text)
    if (!reqId || !savedBy) return 'damaged'
    return { userInput, reqId, savedBy, folderLabel, targetBusinessId, refused }
  } catch {
    return 'damaged'
  }
}
