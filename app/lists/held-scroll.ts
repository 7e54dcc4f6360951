import { onScopeDispose, type ShallowRef } from 'vue'

const step = 2 // pixels in a millisecond

/** Scrolls for as long as a button is held. */
export function useHeldScroll(scroller: Readonly<ShallowRef<HTMLElement | null>>) {
  let held: number | undefined
  onScopeDispose(letGo)
  return { hold, letGo }

  function hold(direction: -1 | 1) {
    let before = performance.now()
    const move = (now: number) => {
      scroller.value?.scrollBy(0, direction * step * (now - before))
      before = now
      held = requestAnimationFrame(move)
    }
    letGo()
    held = requestAnimationFrame(move)
  }

  function letGo() {
    if (held !== undefined) cancelAnimationFrame(held)
    held = undefined
  }
}
