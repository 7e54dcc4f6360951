const controls = 'a[href], button, input, select, textarea, [tabindex]'

/**
 * Follows which control of a page is used. The returned function gives the last one the focus, when nothing else has it:
 * Tab goes on from there after another page has closed. When the control has gone, what stands in its place steps in. It answers
 * the control. The same happens by itself when a key has pressed what then goes, such as the button that removes a line.
 */
export function followFocus(page: HTMLElement): () => HTMLElement | undefined {
  /** The control, and what lies around it. */
  let used: HTMLElement[] = []

  // Safari and boxes that keep the focus give none to a clicked button.
  for (const event of ['focusin', 'click']) page.addEventListener(event, note, true)
  page.addEventListener('click', followKey, true)
  return giveBack

  /** A click without a press of the mouse. */
  function followKey({ detail: presses }: MouseEvent) {
    if (presses === 0) setTimeout(() => used[0]?.isConnected === false && giveBack())
  }

  function note({ target }: Event) {
    const control = (target as HTMLElement).closest<HTMLElement>(controls)
    // What is chosen in a menu has gone by then; the button that opened the menu is still there.
    if (control && !control.closest('dialog')) used = [...upTo(page, control)]
  }

  function giveBack() {
    if (document.activeElement && document.activeElement !== document.body) return undefined
    for (const each of used.filter(({ isConnected }) => isConnected)) {
      const control = each.matches(controls) ? each : each.querySelector<HTMLElement>(controls)
      control?.focus({ preventScroll: true })
      if (control && document.activeElement === control) return control
    }
    return undefined
  }
}

function* upTo(end: HTMLElement, element: HTMLElement) {
  for (let each: HTMLElement | null = element; each && each !== end; each = each.parentElement) yield each
}
