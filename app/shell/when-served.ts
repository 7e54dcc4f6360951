import type { RequestError } from 'app/data/http'

const longestWait = 30_000
const busy = 503

/** Asks again for half a minute while the server has no room: the guards of a shift all sign in at the same moment. */
export async function whenServed<Reply>(ask: () => Promise<Reply>): Promise<Reply> {
  const end = Date.now() + longestWait
  for (;;) {
    try {
      return await ask()
    } catch (failure) {
      if ((failure as RequestError).status !== busy || Date.now() > end) throw failure
    }
    // Not all of them together.
    await new Promise((done) => setTimeout(done, 500 + 1000 * Math.random()))
  }
}
