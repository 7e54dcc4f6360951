/** A phone for tests: its files lie in memory, and it can lose its connection, its battery and its room. */
import type { Storage } from 'app/shell/device/storage'
import { startApp } from './start-app'

type PhoneFiles = Map<string, Blob>

interface Given extends NonNullable<Parameters<typeof startApp>[0]> {
  /** What an earlier start has left. */
  files?: PhoneFiles
  employeeId?: number
}

export async function startPhone({ files = new Map(), employeeId = 5, ...given }: Given = {}) {
  const phone = { isOnline: true, isFull: false, battery: Number.POSITIVE_INFINITY, onDeath() {} }
  const { services, asked } = await startApp(given)
  const { businessId } = services.vyxShell.getEnv()
  services.session.createSession({ employeeId, businessId })
  Object.assign(services.device, { isOnline: () => phone.isOnline, storage: storageIn(files, phone) })
  return { phone, files, services, asked }
}

/** Each reading and writing takes one from the battery. Without one nothing more happens on a phone. */
function storageIn(files: PhoneFiles, phone: { isFull: boolean; battery: number; onDeath(): void }): Storage {
  const working = async () => {
    await new Promise((resolve) => setTimeout(resolve))
    if (phone.battery-- > 0) return
    phone.onDeath()
    await new Promise(() => {})
  }
  return {
    async names(beginning) {
      await working()
      return [...files.keys()].filter((name) => name.startsWith(beginning))
    },
    async read(name) {
      await working()
      return files.get(name)
    },
    async readText(name) {
      await working()
      return files.get(name)?.text()
    },
    async write(name, content) {
      await working()
      if (phone.isFull) throw new Error('No space left on device')
      files.set(name, new Blob([content]))
    },
    async remove(name) {
      await working()
      files.delete(name)
    },
  }
}
