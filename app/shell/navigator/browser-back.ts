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
    const wentBack = depthIn(state) < reached
    reached = depthIn(state)
    if (isStepping) isStepping = false
    else if (reached < depth()) await leave()
    // Entries that an earlier visit left behind lead nowhere.
    else if (wentBack) return history.go(depth() - reached - 1)
    follow()
  })

  /** Also brings the two together after a page that stayed, and after the browser's Forward. */
  function follow() {
    if (isStepping) return
    while (reached < depth()) history.pushState({ depth: ++reached }, '')
    if (reached === depth()) return
    isStepping = true
    history.go(depth() - reached)
  }
}

const depthIn = (state: { depth?: number } | null) => state?.depth ?? 0
