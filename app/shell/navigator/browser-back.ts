import { watch } from 'vue'

/**
 * Makes the browser's Back press the page's own back control. The browser's history is kept as deep as the way back
 * inside the app, so that one more Back on the home screen leaves the app.
 */
export function followBrowserBack({ depth, leave }: { depth: () => number; leave: () => Promise<unknown> }) {
  let reached = depthIn(history.state)
  let isStepping = false

  watch(depth, follow)
  addEventListener('popstate', async ({ state }) => {
    reached = depthIn(state)
    if (!isStepping && reached < depth()) await leave()
    isStepping = false
    follow()
  })

  /** After a page that stayed, or a step forward again, the two are brought together as well. */
  function follow() {
    if (isStepping) return
    while (reached < depth()) history.pushState({ depth: ++reached }, '')
    if (reached === depth()) return
    isStepping = true
    history.go(depth() - reached)
  }
}

const depthIn = (state: { depth?: number } | null) => state?.depth ?? 0
