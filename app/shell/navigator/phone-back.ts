import { App } from '@capacitor/app'

/** The phone's Back closes what lies over the page, else it presses the page's own back control: one press does one thing. */
export async function followPhoneBack(leave: () => Promise<unknown>) {
  document.addEventListener('backbutton', () => {
    const above = [...document.querySelectorAll<HTMLDialogElement>('dialog[open]')].at(-1)
    if (above) above.close()
    else leave()
  })
  // The shell tells of its Back only where somebody listens; else it would go back in the web view's history.
  await App.addListener('backButton', () => {})
}
