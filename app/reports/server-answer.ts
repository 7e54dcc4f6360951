import { readTimeout } from 'app/data/http'
import type { Services } from 'app/services'
import { onScopeDispose, shallowReactive } from 'vue'

/** What a page shows when it opens: on its way, there, or refused with a reason. */
export interface ServerAnswer<Answer> {
  readonly answer: Answer | undefined
  readonly failure: Error | undefined
  /** Asks, also again after a failure. */
  load(): Promise<void>
}

export function useServerAnswer<Answer>({ http }: Services, path: string, body: object): ServerAnswer<Answer> {
  const leaving = new AbortController()
  onScopeDispose(() => leaving.abort())

  const state = shallowReactive({
    answer: undefined as Answer | undefined,
    failure: undefined as Error | undefined,
    async load() {
      state.failure = undefined
      try {
        state.answer = await http.post<Answer>(path, body, { signal: leaving.signal, timeout: readTimeout })
      } catch (failure) {
        state.failure = failure as Error
      }
    },
  })
  state.load()
  return state
}
