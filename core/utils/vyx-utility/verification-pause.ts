const minute = 60_000
/** A guard verifies his attendance at most once in this time. */
const pauseMinutes = 30

/** Why the next verification has to wait. `last` is the server's time of the one before. */
export function pauseRefusal(last: string | undefined, now: number): string | undefined {
  const elapsed = now - new Date(/^\d+$/.test(last ?? '') ? Number(last) : (last ?? '')).getTime()
  if (elapsed < 0) return 'Please correct date or time in your phone!'
  const wait = Math.round(pauseMinutes - elapsed / minute)
  return wait >= 1 ? ` Next AV can be submitted after ${wait} minutes !` : undefined
}
