import type { BrowserContext } from 'playwright-core'
import { Refusal } from 'server/refusal'

/** Works with pages of the browser, which are closed when the time of their document is up. */
export async function inTime<Result>(context: BrowserContext, end: AbortSignal, work: () => Promise<Result>): Promise<Result> {
  const close = () => void context.close().catch(() => {})
  end.addEventListener('abort', close, { once: true })
  try {
    end.throwIfAborted()
    return await work()
  } catch (failure) {
    throw end.aborted ? new Refusal(422, 'This document takes too long to print.') : failure
  } finally {
    end.removeEventListener('abort', close)
  }
}
