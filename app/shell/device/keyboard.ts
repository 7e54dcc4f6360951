import { perApp } from 'app/per-app'
import type { Services } from 'app/services'

/** The keyboard on the screen of a phone. Browsers have none that a page could close. Nothing here calls it yet. */
interface DeviceKeyboard {
  /** The bar with "Done" above the keyboard of an iPhone. */
  hideAccessoryBar(isHidden: boolean): Promise<void>
  close(): Promise<void>
  /** Keeps the phone from moving the page while somebody types. */
  disableScroll(isDisabled: boolean): Promise<void>
  isVisible(): boolean
}

export const useVyxKeyboard = perApp(createVyxKeyboard)

function createVyxKeyboard({ device, events }: Services): DeviceKeyboard {
  let isVisible = false
  /** The module, because a promise of the plugin itself would ask it for `then`. */
  const loading = device.info.isPhoneApp ? import('@capacitor/keyboard') : undefined
  loading?.then(({ Keyboard }) => {
    Keyboard.addListener('keyboardDidShow', ({ keyboardHeight }) => {
      isVisible = true
      events.broadcast('vyxKeyboard:show', keyboardHeight)
    })
    Keyboard.addListener('keyboardDidHide', () => {
      isVisible = false
      events.broadcast('vyxKeyboard:hide', {})
    })
  })
  return {
    hideAccessoryBar: async (isHidden) => (await loading)?.Keyboard.setAccessoryBarVisible({ isVisible: !isHidden }),
    close: async () => (await loading)?.Keyboard.hide(),
    disableScroll: async (isDisabled) => (await loading)?.Keyboard.setScroll({ isDisabled }),
    isVisible: () => isVisible,
  }
}
