import { isClockBehind } from 'app/data/server-time'
import { useEvent } from 'app/data/use-event'
import { useServices } from 'app/services'
import { displayFilters } from 'core/utils/vyx-template'
import { onScopeDispose, type Ref, ref } from 'vue'

/** What to tell whoever begins a record on a phone with a wrong clock. `corrected` follows when it has been set. */
export function useWrongClock(corrected: () => void): Ref<string | undefined> {
  const { device, localStore, vyxShell } = useServices()
  const isWrong = () => device.info.isPhoneApp && isClockBehind(localStore)
  const date = displayFilters(vyxShell.getEnv().timezone).date!
  const message = ref(isWrong() ? `This phone says ${date(new Date(), 'd MMMM yyyy')}. Please set its clock.` : undefined)

  function lookAgain() {
    if (!message.value || isWrong()) return
    message.value = undefined
    corrected()
  }
  // It is set in the phone's own settings, or comes with the network.
  document.addEventListener('visibilitychange', lookAgain)
  onScopeDispose(() => document.removeEventListener('visibilitychange', lookAgain))
  useEvent('vyxNetworkStatusChanged', lookAgain)
  return message
}
