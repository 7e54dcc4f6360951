import type { LocalStore } from 'app/shell/local-store'

/** When the server was last heard from, by its own clock. */
export const serverTimeKey = 'lastServerTime'

const minute = 60_000
const tolerance = 60 * minute

/** Notes the date of an answer. */
export function noteServerTime(localStore: LocalStore, date: string | null) {
  const time = Date.parse(date ?? '')
  if (Math.abs(time - lastTime(localStore)) > minute) localStore.set(serverTimeKey, time)
}

/** Whether this device shows a time that has long passed, as after an empty battery. */
export const isClockBehind = (localStore: LocalStore) => Date.now() < lastTime(localStore) - tolerance

const lastTime = (localStore: LocalStore) => Number(localStore.get(serverTimeKey) ?? 0)
