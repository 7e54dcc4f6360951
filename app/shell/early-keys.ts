import { perApp } from 'app/per-app'
import { watch } from 'vue'

/** Who works by keys does not wait until a page has arrived: what is pressed meanwhile is for the page that comes. */
export const useEarlyKeys = perApp(({ dialogs, navigator }) => {
  let letters = ''

  return {
    follow() {
      watch(() => navigator.isMoving, forgetOnDeparture, { flush: 'sync' })
      addEventListener('keydown', hold, true)
    },
    /** For a control that has just opened a page for the letter that was typed on it. */
    add(letter: string) {
      letters += letter
    },
    /** Gives a control what was typed on the way to it. */
    typeInto(control: HTMLElement) {
      const typed = letters
      letters = ''
      if (!typed) return
      if (!control.matches('input, textarea')) return pressOn(control, typed)
      ;(control as HTMLInputElement).value += typed
      control.dispatchEvent(new Event('input', { bubbles: true }))
    },
  }

  function forgetOnDeparture(isMoving: boolean) {
    if (isMoving) letters = ''
  }

  function hold(event: KeyboardEvent) {
    const { key, target } = event
    // A question may have to be answered before the page moves on.
    if (!navigator.isMoving || dialogs.open || isBox(target)) return
    if (key === 'Backspace') letters = letters.slice(0, -1)
    else if (isLetter(event)) letters += key
    // The button that opened the page would open it once more.
    if (key === 'Enter' || key === ' ') event.preventDefault()
  }
})

/** Such as a picker, which opens its search. */
function pressOn(control: HTMLElement, typed: string) {
  for (const key of typed) control.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
}

/** What would be written into a box. */
export const isLetter = ({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) => key.length === 1 && !ctrlKey && !metaKey && !altKey

const isBox = (target: EventTarget | null) => target instanceof Element && target.matches('input, textarea, select, [contenteditable]')
