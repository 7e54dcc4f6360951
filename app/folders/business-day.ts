import { perApp } from 'app/per-app'
import { type Ref, shallowRef } from 'vue'
import { getCurrentDateTimeInBusinessTimezone } from './business-now'

const minute = 60_000

/** The beginning of the present day, as ISO text. Pages stay open over midnight, and laptops sleep over weekends. */
export const useBusinessDay = perApp(({ vyxShell }): Readonly<Ref<string>> => {
  const today = () => getCurrentDateTimeInBusinessTimezone(vyxShell.getEnv().timezone, true)
  const day = shallowRef(today())
  const look = () => (day.value = today())
  setInterval(look, minute)
  globalThis.document?.addEventListener('visibilitychange', look)
  return day
})
