/**
 * A phone ends an app that nobody looks at, also while it asks for a password. Pages with what was entered on them then lie in
 * files, and open again when the same person is back.
 */
import { App } from '@capacitor/app'
import { filesIn, isPending, pendingFile, replaceFiles } from 'app/data/media-files'
import { perApp } from 'app/per-app'
import { isPlainObject } from 'core/utils/vyx-utility/members'
import type { PageOptions } from './navigator'
import { useOpenWork } from './open-work'

/** With which a page opens again as it was left. */
export interface LeftPage {
  address: string
  options: PageOptions
}

/** Stands in the place of a file that is not uploaded yet. */
interface LeftFile {
  type: 'leftFile'
  /** Its name on the phone. */
  url: string
  name: string
  mimeType: string
}

const isLeft = (value: unknown): value is LeftFile => isPlainObject(value) && value.type === 'leftFile'

export const useLeftPages = perApp((services) => {
  const { device, localStore, navigator, session } = services
  const storage = device.storage!
  const openWork = useOpenWork(services)
  let lastWork: Promise<unknown> = Promise.resolve()
  let isAway = false
  let written: string | undefined
  const keep = () => inTurn(write)
  const forget = () => inTurn(remove)

  return {
    async follow() {
      await App.addListener('pause', async () => {
        isAway = true
        keep()
        // A copy that is older than a save would bring the record once more.
        await openWork.settled()
        if (isAway) keep()
      })
      await App.addListener('resume', () => {
        isAway = false
        // Whose session is over has still to come back.
        if (localStore.get('employeeId') !== undefined) forget()
      })
    },
    keep,
    forget,
    open: () => inTurn(open),
  }

  /** Nobody waits for it. What does not fit on the phone is as safe as it was. */
  function inTurn(work: () => Promise<void>): Promise<void> {
    const done = lastWork.then(work).catch((failure) => console.warn('Open pages:', (failure as Error).message))
    lastWork = done
    return done
  }

  /** First the files, then the pages that name them. */
  async function write() {
    const pages = openWork.asLeft()
    const copies = new Map<File, LeftFile>()
    for (const { obj } of filesIn(pages, isPending))
      copies.set(obj, { type: 'leftFile', url: `${beginning()}${copies.size}`, name: obj.name, mimeType: obj.type })
    const text = JSON.stringify(replaceFiles(pages, isPending, ({ obj }) => copies.get(obj)))
    if (text === written) return
    if (pages.length === 0) return remove()
    for (const [file, { url }] of copies) await storage.write(url, file)
    await storage.write(`${beginning()}json`, text)
    written = text
  }

  async function remove() {
    written = undefined
    await Promise.all((await storage.names(beginning())).map(storage.remove))
  }

  async function open() {
    const text = await storage.readText(`${beginning()}json`)
    if (text === undefined) return
    const pages = JSON.parse(text) as LeftPage[]
    const files = new Map<string, unknown>()
    for (const { url, name, mimeType } of filesIn(pages, isLeft)) {
      const content = await storage.read(url)
      if (content) files.set(url, pendingFile(new File([content], name, { type: mimeType })))
    }
    for (const { address, options } of replaceFiles(pages, isLeft, ({ url }) => files.get(url)) as LeftPage[])
      await navigator.push(address, options)
    await remove()
  }

  /** Nobody else who signs in on this phone finds them. */
  function beginning(): string {
    const { businessId, employeeId } = session.getCurrentSession()
    return `LeftPage.${employeeId}@${businessId}.`
  }
})
