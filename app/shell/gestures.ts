import type { ObjectDirective } from 'vue'

interface Gestures {
  tap?: (event: Event) => void
  hold?: (event: Event) => void
  doubletap?: (event: Event) => void
}

const holdTime = 500
const doubleTapTime = 300
/** Pixels that a finger may wander while it rests. */
const restRadius = 10

/** `v-gestures="{ tap: open, hold: showActions }"`. What a link or button inside answers itself never arrives here. */
export const vGestures: ObjectDirective<HTMLElement, Gestures> = {
  mounted(element, { value }) {
    stops.set(element, listenForGestures(element, value))
  },
  updated(element, { value, oldValue }) {
    if (value === oldValue) return
    stops.get(element)?.()
    stops.set(element, listenForGestures(element, value))
  },
  unmounted: (element) => stops.get(element)?.(),
}

/** A link leads somewhere itself, unless it has an action of the row's layout. */
const isLink = (target: Element) => target.closest('a[href]:not([data-tap])') !== null

const stops = new WeakMap<HTMLElement, () => void>()

/** Returns the function that stops listening. A hold does not end as a tap; Enter taps the focused element. */
function listenForGestures(element: HTMLElement, { tap, hold, doubletap }: Gestures): () => void {
  const listening = new AbortController()
  let start: PointerEvent | undefined
  let timer: ReturnType<typeof setTimeout>
  let wasHeld = false
  let lastTap = -doubleTapTime

  const listen = <Name extends keyof HTMLElementEventMap>(name: Name, listener: (event: HTMLElementEventMap[Name]) => void) =>
    element.addEventListener(name, listener, { signal: listening.signal })
  const letGo = () => clearTimeout(timer)

  listen('click', (event) => {
    // The click that ends a hold is none; one that Enter makes comes from no pointer.
    const endsHold = wasHeld && event.detail > 0
    wasHeld = false
    if (endsHold || isLink(event.target as Element)) return
    tap?.(event)
    if (event.timeStamp - lastTap < doubleTapTime) doubletap?.(event)
    lastTap = event.timeStamp
  })
  listen('keydown', (event) => {
    if (event.key === 'Enter' && event.target === element) tap?.(event)
  })
  listen('pointerdown', (event) => {
    wasHeld = false
    if (!hold || !event.isPrimary || event.button !== 0) return
    start = event
    timer = setTimeout(() => {
      wasHeld = true
      hold(event)
    }, holdTime)
  })
  listen('pointermove', (event) => {
    if (start && Math.hypot(event.clientX - start.clientX, event.clientY - start.clientY) > restRadius) letGo()
  })
  for (const name of ['pointerup', 'pointercancel', 'pointerleave'] as const) listen(name, letGo)
  // The right mouse button does the same. A phone would open its own menu on top of what the hold shows.
  if (hold)
    listen('contextmenu', (event) => {
      if (isLink(event.target as Element)) return
      event.preventDefault()
      letGo()
      if (!wasHeld) hold(event)
      wasHeld = true
    })

  return () => {
    letGo()
    listening.abort()
  }
}
