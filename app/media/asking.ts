import type { Services } from 'app/services'
import { shallowReactive } from 'vue'
import { failureText } from './print'

/** What a page around printing needs before it can show anything. */
export interface Asking {
  readonly hasFailed: boolean
  /** Asks again. */
  retry(): Promise<void>
}

export function useAsking({ dialogs, loader }: Services, fetch: () => Promise<unknown>): Asking {
  const asking = shallowReactive({
    hasFailed: false,
    async retry() {
      asking.hasFailed = false
      try {
        await loader.during(fetch())
      } catch (failure) {
        asking.hasFailed = true
        await dialogs.showAlert(failureText('Unable to generate print preview', failure))
      }
    },
  })
  asking.retry()
  return asking
}
