/** The files in which a phone keeps lists: read once, and written after a burst of changes. */
import type { Row, RowsetArgs } from 'app/data/vyx-rowset'
import type { Services } from 'app/services'
import type { Storage } from 'app/shell/device/storage'

interface KeptList {
  /** What the server is asked for all rows. */
  args: RowsetArgs
  data: { result: Row[] }
}

const beginning = 'rowset-'
const writePause = 300

/** Contacts have a list for each type of record. When it is open twice, both have one file. */
export const contactList = /^addressbook(__\d+)?List_(accounts|team)/

/** "rowset-employees.json" */
export function getRowsetCacheFileName(doctypeId: string | undefined, rowsetName: string): string {
  const contacts = doctypeId?.startsWith('addressbook') && contactList.exec(rowsetName)?.[0]
  return `${beginning}${contacts || doctypeId || rowsetName}.json`
}

export function createListFiles({ device, session }: Services) {
  const storage = device.storage!
  const lists = new Map<string, Promise<KeptList | undefined>>()
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  const writes = new Set<Promise<void>>()
  let isCleared = false

  return {
    names: () => storage.names(beginning),
    read,
    keep(name: string, list: KeptList) {
      lists.set(name, Promise.resolve(list))
      writeSoon(name)
    },
    /** Changes take effect one after another, also while the file is still being read. */
    change(name: string, edit: (rows: Row[]) => Row[]) {
      const changed = read(name).then((list) => list && { ...list, data: { result: edit(list.data.result) } })
      lists.set(name, changed)
      writeSoon(name)
    },
    async remove(name: string) {
      clearTimeout(timers.get(name))
      lists.delete(name)
      await Promise.all(writes)
      await storage.remove(name)
    },
    /** Nothing is kept any more until the app starts anew. */
    async clear() {
      isCleared = true
      lists.clear()
      timers.forEach(clearTimeout)
      await Promise.all(writes)
      await removeLists(storage)
    },
  }

  /** Nothing where the server has to be asked. */
  function read(name: string): Promise<KeptList | undefined> {
    const list = lists.get(name) ?? readFile(name)
    lists.set(name, list)
    return list
  }

  /** What is damaged, or was left by somebody else, goes. */
  async function readFile(name: string): Promise<KeptList | undefined> {
    const text = await storage.readText(name).catch(() => undefined)
    if (text === undefined) return undefined
    const { owner, ...list } = readContent(text)
    if (owner === ownerNow() && list.args && Array.isArray(list.data?.result)) return list as KeptList
    await storage.remove(name)
    return undefined
  }

  function writeSoon(name: string) {
    clearTimeout(timers.get(name))
    if (isCleared) return
    const timer = setTimeout(() => {
      const writing = write(name).catch(() => {})
      writes.add(writing)
      writing.then(() => writes.delete(writing))
    }, writePause)
    timers.set(name, timer)
  }

  /** A phone without room starts as a browser does. */
  async function write(name: string) {
    const list = await lists.get(name)
    if (list) await storage.write(name, JSON.stringify({ owner: ownerNow(), ...list }))
  }

  /** Lists belong to a person in a business. */
  function ownerNow() {
    const { employeeId, businessId } = session.getCurrentSession()
    return `${employeeId}@${businessId ?? ''}`
  }
}

/** The app may have ended before it took away the lists of somebody whose session was over. */
export async function removeLists(storage: Storage) {
  await Promise.all((await storage.names(beginning)).map(storage.remove))
}

function readContent(text: string): Partial<KeptList> & { owner?: string } {
  try {
    return JSON.parse(text) ?? {}
  } catch {
    return {}
  }
}
