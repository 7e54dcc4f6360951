import { useServices } from 'app/services'
import { type ShallowRef, watch } from 'vue'
import { useEarlyKeys } from './early-keys'

/** Puts the cursor where one begins, once the page has come to rest. On a phone the keyboard would cover half of it. */
export function useFirstFocus(find: () => HTMLElement | null | undefined) {
  const { navigator } = useServices()
  const earlyKeys = useEarlyKeys()
  if (!matchMedia('(hover: hover)').matches) return
  const stop = watch(
    () => navigator.isMoving,
    (isMoving) => {
      if (isMoving) return
      stop()
      // Who types already is not interrupted.
      if (document.activeElement?.matches('input, textarea, select')) return
      const first = find()
      first?.focus({ preventScroll: true })
      if (first) earlyKeys.typeInto(first)
    },
  )
}

/** Wherever one arrives, the page is read aloud from its heading on, unless a control of it has the focus. */
export function useHeadingFocus(heading: Readonly<ShallowRef<HTMLElement | null>>) {
  const { navigator } = useServices()
  watch(() => navigator.isMoving, arrived, { flush: 'post' })

  function arrived(isMoving: boolean) {
    const focused = document.activeElement
    const hasFocus = focused && focused !== document.body && focused.checkVisibility()
    // The pages below keep their headings.
    if (!isMoving && !hasFocus && heading.value?.checkVisibility()) heading.value.focus({ preventScroll: true })
  }
}

/** The first field without a value. */
export function firstEmptyBox(form: HTMLElement | null): HTMLElement | undefined {
  const boxes = form?.querySelectorAll<HTMLInputElement>(':is(input, select, textarea).box:enabled') ?? []
  return [...boxes].find(({ value }) => value === '')
}
