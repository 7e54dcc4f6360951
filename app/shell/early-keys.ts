import { perApp } from 'app/per-app'
import { watch } from 'vue'

/** Who works by keys does not wait until a page has arrived: what is pressed meanwhile is for the page that comes. */
export const useEarlyKeys = perApp(({ dialogs, navigator }) => {
  let early: EarlyKey[] = []
  /** The last key before the pages began to move. */
  let last = ''
  /** How many boxes are about to open over the page. */
  let opening = 0

  return {
    /** `isLeft` says whether a control stands on a page that closes: nothing counts there any more. */
    follow(isLeft: (control: Node) => boolean) {
      watch(() => navigator.isMoving, forgetOnDeparture, { flush: 'sync' })
      // After the letters, which have their control by then.
      watch(() => navigator.isMoving, saveOnArrival, { flush: 'post' })
      addEventListener('keydown', (event) => hold(event, isLeft), true)
    },
    /** Keys wait for a box that opens over the page, until it is there and the returned function is called. */
    waitForBox(): () => void {
      early = []
      opening++
      return () => void opening--
    },
    /** For a control that has just opened a page for the letter that was typed on it. */
    add(letter: string) {
      early.push({ key: letter })
    },
    /** Gives a control what was typed on the way to it, and the keys that followed. */
    typeInto(control: HTMLElement) {
      const first = early.findIndex((each) => isWritten(each) || each.key === 'Escape')
      if (first < 0) return
      const keys = early.splice(first)
      const isChoice = control instanceof HTMLSelectElement
      if (isChoice) choose(control, keys.map((each) => (isLetter(each) ? each.key : '')).join(''))
      for (const each of keys) {
        if (isLetter(each) && control.matches(textBoxes)) write(control as HTMLInputElement, each.key)
        // Such as a picker, which opens its search.
        else if (!isLetter(each) || !isChoice) pressOn(control, each)
      }
    },
    /**
     * Enter that was pressed while a page closed is for the button that has the focus now, and letters are for what it opens. A
     * second Enter where the first one closed the page was a slip.
     */
    press(control: HTMLElement) {
      if (early[0]?.key !== 'Enter' || last === 'Enter' || !control.matches('button')) return
      early.shift()
      control.click()
    },
  }

  function forgetOnDeparture(isMoving: boolean) {
    if (isMoving) early = []
  }

  /** A form would be saved before it has its letters. */
  function saveOnArrival(isMoving: boolean) {
    const save = early.find((each) => isWritten(each) || isSave(each))
    if (isMoving || !save || !isSave(save)) return
    early = []
    pressOn(document.activeElement ?? document.body, save)
  }

  function hold(event: KeyboardEvent, isLeft: (control: Node) => boolean) {
    const { key, ctrlKey, metaKey, target } = event
    // A question may have to be answered before the page moves on.
    if (!navigator.isMoving) last = key
    const isAwaited = navigator.isMoving || opening > 0
    if (!isAwaited || dialogs.open || (isBox(target) && !isLeft(target) && !isSave(event))) return
    const isKept = isLetter(event) || key === 'Enter' || isSave(event)
    if (key === 'Backspace') early.pop()
    else if (key === 'Escape' && opening > 0) early = [{ key }]
    else if (isKept && !event.repeat) early.push({ key, ctrlKey, metaKey })
    // The button that opened the page would open it once more, and a sheet below the box would empty its cell.
    if (isKept || opening > 0) {
      event.preventDefault()
      event.stopPropagation()
    }
  }
})

type EarlyKey = Pick<KeyboardEvent, 'key'> & Partial<Pick<KeyboardEvent, 'ctrlKey' | 'metaKey' | 'altKey' | 'shiftKey'>>

const pressOn = (control: Element, key: EarlyKey) =>
  control.dispatchEvent(new KeyboardEvent('keydown', { ...key, bubbles: true, cancelable: true }))

/** A letter is no tick, and nothing but the keyboard writes into a part of a date. */
const textBoxes = 'textarea, input:not([type=checkbox], [type=radio], [type=date], [type=datetime-local], [type=time], [type=month])'

function choose(box: HTMLSelectElement, text: string) {
  const option = [...box.options].find(({ label }) => label.toLowerCase().startsWith(text.toLowerCase()))
  if (!option) return
  box.value = option.value
  box.dispatchEvent(new Event('change', { bubbles: true }))
}

function write(box: HTMLInputElement, letter: string) {
  box.value += letter
  box.dispatchEvent(new Event('input', { bubbles: true }))
}

/** What would be written into a box. */
export const isLetter = ({ key, ctrlKey, metaKey, altKey }: EarlyKey) => key.length === 1 && !ctrlKey && !metaKey && !altKey

/** A space before all letters was meant for a button. */
const isWritten = (early: EarlyKey) => isLetter(early) && early.key !== ' '

/** With Shift it is a key of sheets. */
export const isSave = ({ key, ctrlKey, metaKey, shiftKey }: EarlyKey) =>
  key.toLowerCase() === 's' && Boolean(ctrlKey || metaKey) && !shiftKey

const isBox = (target: EventTarget | null): target is Element =>
  target instanceof Element && target.matches('input, textarea, select, [contenteditable]')
