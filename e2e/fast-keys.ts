import type { Page } from '@playwright/test'

const codes: Record<string, number> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Escape: 27,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Delete: 46,
}
const modifiers: Record<string, number> = { Alt: 1, Control: 2, Shift: 8 }

/** Presses keys such as "ArrowDown", "Alt+R" and "7" without any pause: none waits until the page has dealt with the one before. */
export async function pressAtOnce(page: Page, ...keys: string[]) {
  const session = await page.context().newCDPSession(page)
  const sent = keys.flatMap((name) => {
    const parts = name.split('+')
    const key = parts.pop()!
    const held = parts.reduce((sum, part) => sum + modifiers[part]!, 0)
    const isLetter = key.length === 1
    const event = {
      key,
      code: !isLetter ? key : /\d/.test(key) ? `Digit${key}` : /[a-z]/i.test(key) ? `Key${key.toUpperCase()}` : '',
      modifiers: held,
      windowsVirtualKeyCode: codes[key] ?? (/\w/.test(key) ? key.toUpperCase().charCodeAt(0) : 0),
      text: held & 3 ? undefined : key === 'Enter' ? '\r' : isLetter ? key : undefined,
    }
    return [
      session.send('Input.dispatchKeyEvent', { type: event.text ? 'keyDown' : 'rawKeyDown', ...event }),
      session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...event, text: undefined }),
    ]
  })
  await Promise.all(sent)
  await session.detach()
}
