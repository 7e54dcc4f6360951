/** What the app keeps in the browser or on the phone between two starts. */
export interface LocalStore {
  /** The stored text; callers read JSON themselves. */
  get(key: string): string | undefined
  /** Records and lists are stored as JSON, everything else as its text. */
  set(key: string, value: unknown): void
  remove(key: string): void
  removeAll(): void
}

export function createLocalStore(): LocalStore {
  const storage = globalThis.localStorage ?? memoryStorage()

  return {
    get(key) {
      const text = storage.getItem(key)
      return text === null || text === 'undefined' ? undefined : text
    },
    set: (key, value) => storage.setItem(key, typeof value === 'object' && value !== null ? JSON.stringify(value) : String(value)),
    remove: (key) => storage.removeItem(key),
    removeAll: () => storage.clear(),
  }
}

/** Where there is no browser, things are kept for as long as the store lives. */
function memoryStorage(): Pick<Storage, 'getItem' | 'setItem' | 'removeItem' | 'clear'> {
  const values = new Map<string, string>()
  return {
    getItem: (key) => values.get(key) ?? null,
    setItem: (key, value) => void values.set(key, value),
    removeItem: (key) => void values.delete(key),
    clear: () => values.clear(),
  }
}
