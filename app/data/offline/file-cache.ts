import type { Services } from 'app/services'

/** What each copy on this phone was when it was fetched. */
const marksKey = 'fileCache'

/**
 * Fetches the files that the server offers to phones, as far as they have changed. The storage of a phone is handed in; browsers
 * have none. What could not be fetched is tried again the next time.
 */
export async function updateFileCache({ config, device, http, localStore }: Services): Promise<{ message: string }> {
  const { storage } = device
  if (!storage) return { message: 'updateFileCache not required' }
  const marks = () => JSON.parse(localStore.get(marksKey) ?? '{}')
  const offered = await http.get<Record<string, string>>(`${config.webServerBaseUrl}/js/fileCache.json`)
  const changed = Object.entries(offered).filter(([name, mark]) => marks()[name] !== mark)
  await Promise.all(
    changed.map(async ([name, mark]) => {
      await storage.write(name, await http.getFile(`/js/${encodeURIComponent(name)}`))
      localStore.set(marksKey, { ...marks(), [name]: mark })
    }),
  )
  return { message: changed.length > 0 ? 'file cache updated' : 'file cache update skipped' }
}
