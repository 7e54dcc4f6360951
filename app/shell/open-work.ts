import { perApp } from 'app/per-app'
import type { LeftPage } from './left-pages'

/** What somebody has entered and not saved yet. */
interface OpenWork {
  hasChanges(): boolean
  /** The save that is under way, also after its page has closed. */
  saving?(): Promise<unknown> | undefined
  /** Puts it among what waits on the phone. False where that cannot be. */
  letWait?(): Promise<boolean>
  /** Its page as it is now, for a phone that may end the app. Nothing where the page cannot open again. */
  asLeft?(): LeftPage | undefined
}

/** Everything that would be lost if the app started anew. The browser asks before it does that. */
export const useOpenWork = perApp(({ vyxTxnQueueService }) => {
  const all = new Set<OpenWork>()
  let isGivenUp = false
  globalThis.addEventListener?.('beforeunload', (event) => !isGivenUp && isThere() && event.preventDefault())

  return {
    /** Returns the function that takes it out again. */
    add(work: OpenWork) {
      all.add(work)
      return () => void all.delete(work)
    },
    isThere,
    /** What may wait does so from now on. */
    async letWait() {
      for (const work of changed()) await work.letWait?.().catch(() => false)
    },
    /** The pages of all that can open again. */
    asLeft: () => changed().flatMap((work) => work.asLeft?.() ?? []),
    /** Resolves when no save is under way any more. False when one has failed. */
    async settled(): Promise<boolean> {
      const saves = await Promise.allSettled([...all].map(({ saving }) => saving?.()))
      return saves.every(({ status }) => status === 'fulfilled')
    },
    /** From now on the app may start anew without a question. */
    giveUp() {
      isGivenUp = true
      vyxTxnQueueService.clearTxnQueue()
    },
  }

  function isThere(): boolean {
    return !vyxTxnQueueService.isEmpty() || changed().length > 0
  }

  function changed(): OpenWork[] {
    return [...all].filter((work) => work.hasChanges())
  }
})
