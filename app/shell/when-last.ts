import type { Directive } from 'vue'

/** `v-when-last="position === rows.length - 1 && measure"`: calls the function when the last element of a list is laid out. */
export const vWhenLast: Directive<HTMLElement, (() => void) | false> = {
  mounted(_element, { value }) {
    if (value) setTimeout(value, 1)
  },
}
