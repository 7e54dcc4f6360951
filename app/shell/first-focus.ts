import { useServices } from 'app/services'
import { watch } from 'vue'

/** Puts the cursor where one begins, once the page has come to rest. On a phone the keyboard would cover half of it. */
export function useFirstFocus(find: () => HTMLElement | null | undefined) {
  const { navigator } = useServices()
  if (!matchMedia('(hover: hover)').matches) return
  const stop = watch(
    () => navigator.isMoving,
    (isMoving) => {
      if (isMoving) return
      stop()
      // Who types already is not interrupted.
      if (!document.activeElement?.matches('input, textarea, select')) find()?.focus({ preventScroll: true })
    },
  )
}

/** The first field without a value. */
export function firstEmptyBox(form: HTMLElement | null): HTMLElement | undefined {
  const boxes = form?.querySelectorAll<HTMLInputElement>(':is(input, select, textarea).box:enabled') ?? []
  return [...boxes].find(({ value }) => value === '')
}
