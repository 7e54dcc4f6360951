/** Positions that the server does not have yet. They outlive the app, and each belongs to whoever was tracked. */
import type { TrackedLocation } from './background-location'

const table = 'fixes'
/** So many are sent at once, however long the phone was away. */
const most = 2000

export async function keepFix(fix: Omit<TrackedLocation, 'locationId'>, owner: number): Promise<TrackedLocation> {
  const locationId = await within('readwrite', (fixes) => fixes.add({ ...fix, owner }))
  return { ...fix, locationId: Number(locationId) }
}

/** The oldest ones. */
export function fixesOf(owner: number): Promise<TrackedLocation[]> {
  return within('readonly', (fixes) => fixes.index('owner').getAll(owner, most))
}

export async function forgetFix(key: number): Promise<void> {
  await within('readwrite', (fixes) => fixes.delete(key))
}

/** Opened each time: phones cut the connection of an app in the background. */
async function within<Result>(mode: IDBTransactionMode, work: (fixes: IDBObjectStore) => IDBRequest<Result>): Promise<Result> {
  const opening = indexedDB.open('brixholm-positions', 1)
  opening.onupgradeneeded = () =>
    opening.result.createObjectStore(table, { keyPath: 'locationId', autoIncrement: true }).createIndex('owner', 'owner')
  const database = await answerOf(opening)
  try {
    return await answerOf(work(database.transaction(table, mode).objectStore(table)))
  } finally {
    database.close()
  }
}

const answerOf = <Result>(request: IDBRequest<Result>) =>
  new Promise<Result>((resolve, reject) => {
    request.onsuccess = () => resolve(request.result)
    request.onerror = () => reject(request.error)
  })
