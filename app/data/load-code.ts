/** The page itself has just come from the server, so nobody asks whether it answers. */
const freshTime = 5000
const patience = 10_000

/** True once the code of all pages lies in the browser. On a phone it lies beside the app. */
let isAtHand = false
export const codeIsAtHand = () => void (isAtHand = true)
/** What has come, by the function that loads it. */
const loaded = new WeakMap<() => Promise<unknown>, unknown>()

/**
 * Loads a part of the app when it is needed: `loadCode(() => import('./business-doctypes'))`. Some browsers keep the failure
 * of an `import()` until the page is loaded anew, so nothing is imported while the server is away.
 * What the same function has loaded once is given at once.
 */
export async function loadCode<Code>(load: () => Promise<Code>): Promise<Code> {
  if (loaded.has(load)) return loaded.get(load) as Code
  if (globalThis.location && !isAtHand && performance.now() > freshTime) await reachServer()
  const code = await load().catch((cause) => {
    throw new Error('This part of the app could not be loaded. Please try again. If that does not help, reload the page.', { cause })
  })
  loaded.set(load, code)
  return code
}

async function reachServer() {
  await fetch('/health', { signal: AbortSignal.timeout?.(patience) }).catch((cause) => {
    throw new Error('No network connection', { cause })
  })
}

const pause = 3000
const pauseAfterFailure = 30_000

/**
 * Fetches the code of all pages, one file after another, while somebody reads the first one. The build writes the names of
 * the files into the page. Nothing is run yet: an import finds the files in the browser's own store.
 */
export function fetchCodeAhead(after = pause) {
  const names: string[] = JSON.parse(document.getElementById('code-ahead')?.textContent ?? '[]')
  setTimeout(async () => {
    try {
      for (const name of names) await (await fetch(name, { priority: 'low' })).arrayBuffer()
      isAtHand = names.length > 0
    } catch {
      fetchCodeAhead(pauseAfterFailure)
    }
  }, after)
}
